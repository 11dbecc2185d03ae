/*
 * Puts small HTML controls over a canvas and fills them. The bar is inserted right after the
 * canvas and starts hidden; place moves it, while the two draw functions render buttons or a name
 * field into whatever element they are given. They hold no state and report the user's choice
 * through callbacks.
 */
import { html, nothing, render } from "lit-html";
import { icon } from "../../../../controls/icon.ts";
import type { Point } from "../raster/rectangle.ts";
import { t } from "../texts.ts";

/** A small bar that follows something on the board, and stays within its canvas. */
export function createFloatingControls(canvas: HTMLCanvasElement, className: string) {
  const dom = Object.assign(document.createElement("div"), { className: `board-float ${className}`, hidden: true });
  canvas.after(dom);
  return {
    dom,
    /** Undefined hides it. */
    place(at: Point | undefined): void {
      dom.hidden = !at;
      if (!at) return;
      // Measured after the bar is shown, as a hidden element has no width. On a canvas 800 wide, a
      // bar of 200 asked to x = 700 lands at 600; one wider than the canvas starts at 0.
      const x = Math.max(0, Math.min(at.x, canvas.clientWidth - dom.offsetWidth));
      const y = Math.max(0, Math.min(at.y, canvas.clientHeight - dom.offsetHeight));
      dom.style.translate = `${x}px ${y}px`;
    },
  };
}

export function drawCropControls(dom: HTMLElement, confirm: () => void, cancel: () => void): void {
  render(
    html`<button type="button" class="button primary small" @click=${confirm}>${icon("crop")} ${t("crop")}</button>
      <button type="button" class="button small" @click=${cancel}>${t("cancel")}</button>`,
    dom,
  );
}

/** Enter or leaving the field takes the name, Escape gives it up. */
export function drawRenameControls(
  dom: HTMLElement,
  name: string | undefined,
  end: (name: string | null) => void,
): void {
  const pressKey = (event: KeyboardEvent) => {
    // While an input method is composing, Enter accepts its suggestion and must not end the
    // renaming.
    if (event.isComposing) return;
    if (event.key === "Enter") end((event.target as HTMLInputElement).value);
    if (event.key === "Escape") end(null);
    if (event.key === "Enter" || event.key === "Escape") event.stopPropagation();
  };
  render(
    name === undefined
      ? nothing
      : html`<input
          class="input"
          aria-label=${t("newName")}
          .value=${name}
          @keydown=${pressKey}
          @blur=${({ target }: FocusEvent) => end((target as HTMLInputElement).value)}
        />`,
    dom,
  );
}
