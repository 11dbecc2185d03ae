// A style's recipe in a drawer, and its preview in a dialog.
import { html, nothing, render } from "lit-html";
import type { Workbench } from "../panel-state.ts";
import { type VideoReelmarkPanelStyle, worded } from "../panel-styles.ts";
import { loadVideoReelmarkPreview, preview, stopPreviews } from "../previews.ts";
import { iconButton, smallButton } from "../small-button.ts";
import { t } from "../texts.ts";

export function openRecipe({ elements: { recipeDrawer }, callbacks }: Workbench, style: VideoReelmarkPanelStyle): void {
  // Taken before the drawer moves the focus, so that closing can give it back.
  const restoreFocus = document.activeElement as HTMLElement | null;
  function close(): void {
    recipeDrawer.hidden = true;
    restoreFocus?.focus();
  }
  recipeDrawer.onkeydown = (event) => {
    // While text is being composed, Escape belongs to the input method.
    if (event.key !== "Escape" || event.isComposing) return;
    // Keeps the key from also reaching handlers further out, which might close more than the
    // drawer.
    event.stopPropagation();
    close();
  };
  render(
    html`<header>
        <h3>${worded(style, "name")}</h3>
        ${iconButton("x", t("closeRecipe"), close)}
      </header>
      <p>${worded(style, "fit")}</p>
      <p class="reelmark-note">${worded(style, "limitation")}</p>
      <pre>${style.recipe}</pre>
      <ul>${style.evidence.map((line) => html`<li>${line}</li>`)}</ul>
      ${smallButton(t("copyRecipe"), () => callbacks.onCopy?.(style.recipe))}`,
    recipeDrawer,
  );
  recipeDrawer.hidden = false;
  // Comes after the drawer is shown, since a hidden element can't take the focus. The first button
  // is the one that closes.
  recipeDrawer.querySelector("button")!.focus();
}

/** The dialog itself returns the focus to where it came from. */
export function openFullscreen(
  { elements: { panel, previewDialog } }: Workbench,
  style: VideoReelmarkPanelStyle,
): void {
  // Otherwise a film in the panel would go on playing behind the dialog.
  stopPreviews(panel);
  render(
    html`<header>
        <h3>${worded(style, "name")}</h3>
        ${iconButton("x", t("closePreview"), () => previewDialog.close(), t("close"))}
      </header>
      ${preview(style, "eager")}`,
    previewDialog,
  );
  // The close event arrives a little after closing. If the dialog has been opened again by then,
  // its new content must stay; otherwise emptying it removes the film.
  previewDialog.onclose = () => previewDialog.open || render(nothing, previewDialog);
  previewDialog.showModal();
  // A style without a preview film has no video element, and the dialog then shows a notice
  // instead.
  const video = previewDialog.querySelector("video");
  if (video) loadVideoReelmarkPreview(video, true);
}
