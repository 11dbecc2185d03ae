/*
 * Draws the preview frame at the size of the chosen device, shrunk to the room there is, with a
 * loading sign, a message or the floating replace button over it. Each update renders from the
 * studio's state first and measures afterwards, since the scale and the button's place depend on
 * elements that the render has put there. A change of the stage's size runs the same update.
 */
import { html, nothing, render } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import { namesOf } from "./editing.ts";
import { buildPage, pickSource, reloadPreview } from "./preview.ts";
import { positionHtmlStudioContextReplace, previewScale, previewSizes } from "./scale.ts";
import type { Studio } from "./studio.ts";
import { t } from "./texts.ts";

export interface Stage {
  dom: HTMLElement;
  update(): void;
}

/** The preview at its device's size, with whatever lies over it. */
export function createStage(studio: Studio, choosePicture: () => void): Stage {
  const dom = Object.assign(document.createElement("div"), { className: "html-studio-stage" });
  studio.frame.dom.id = "html-studio-preview-frame";
  // The button's place was worked out for the old size, so it is dropped. The observer also
  // reports when the stage first gets a size, which sets the scale that a hidden stage could not
  // have.
  new ResizeObserver(() => {
    studio.contextPoint = null;
    update();
  }).observe(dom);

  function update(): void {
    const { previewState, canReplace, contextPoint } = studio;
    // The same frame element goes into each render, so lit-html leaves it where it is. The box is
    // hidden rather than left out, because a frame that is taken out of the document loses its
    // page.
    render(
      html`<div id="html-studio-preview-scale-box" ?hidden=${previewState !== "loading" && previewState !== "ready"}>
          ${studio.frame.dom}
          ${previewState === "loading" ? html`<div id="html-studio-preview-loading"><i></i><i></i><i></i></div>` : nothing}
        </div>
        ${overlay(studio)}
        <button type="button" id="html-studio-context-replace" class="button primary small" ?hidden=${!canReplace || !contextPoint} @click=${choosePicture}>
          ${icon("photo")} ${t("replace")}
        </button>`,
      dom,
    );
    updatePreviewScale();
  }

  // A stage of 752 × 932 leaves 720 × 900 for the desktop's 1440 × 900, so the factor is 0.5. The
  // frame keeps its 1440 × 900, and the page in it lays itself out as on a desktop.
  function updatePreviewScale(): void {
    const stage = dom.getBoundingClientRect();
    // A stage that isn't displayed measures zero, and nothing useful can be worked out from that.
    if (stage.width === 0) return;
    const preset = previewSizes[studio.previewDevice];
    const factor = previewScale(stage, preset);
    const box = studio.frame.dom.parentElement!;
    // The CSS scale doesn't change the room an element takes in the layout, so the box gets the
    // shrunk size itself, here 720 × 450.
    Object.assign(box.style, { width: pixels(preset.width * factor), height: pixels(preset.height * factor) });
    Object.assign(studio.frame.dom.style, {
      width: pixels(preset.width),
      height: pixels(preset.height),
      scale: factor,
    });

    const button = dom.querySelector<HTMLElement>("#html-studio-context-replace")!;
    if (button.hidden || !studio.contextPoint) return;
    // From the frame's own pixels to those of the stage: at factor 0.5, x 200 in a box that starts
    // at 16 becomes 116.
    const point = {
      x: box.offsetLeft + studio.contextPoint.x * factor,
      y: box.offsetTop + studio.contextPoint.y * factor,
    };
    // The button is measured here, after the render, as a hidden one would have no size.
    const { x, y } = positionHtmlStudioContextReplace(point, button.getBoundingClientRect(), stage);
    button.style.translate = `${x}px ${y}px`;
  }

  return { dom, update };
}

const pixels = (length: number) => `${Math.round(length)}px`;

/**
 * Loading and ready have no overlay. The unbuilt state counts on studio.project being set, since
 * its text names the project.
 */
function overlay(studio: Studio) {
  const choose = (kind: string) =>
    html`<button type="button" class="button ${kind}" data-html-studio-pick @click=${() => pickSource(studio)}>
      ${t(studio.isValid ? "chooseOther" : "choose")}
    </button>`;
  if (studio.previewState === "empty") {
    return html`<div id="html-studio-preview-empty" class="empty">${icon("browser")}<p>${t("emptyOverlay")}</p>${choose("primary")}</div>`;
  }
  if (studio.previewState === "unbuilt") {
    return html`<div id="html-studio-preview-unbuilt" class="empty">
      ${icon("browser")}
      <p>${t("unbuilt", namesOf(studio.project!))}</p>
      <button type="button" class="button primary" ?disabled=${studio.isBuilding} @click=${() => buildPage(studio)}>${t("build")}</button>
    </div>`;
  }
  if (studio.previewState !== "error") return nothing;
  return html`<div id="html-studio-preview-error" class="empty">
    ${icon("alert-triangle")}
    <p>${t("errorOverlay")}</p>
    <div>
      ${choose("")}
      <button type="button" id="html-studio-preview-retry" class="button primary" @click=${() => reloadPreview(studio)}>${t("retry")}</button>
    </div>
  </div>`;
}
