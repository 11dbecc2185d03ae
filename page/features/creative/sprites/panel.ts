/*
 * Mounts the sprite panel and joins its parts. One `Sprites` holds the state and gets two
 * callbacks: one draws the whole panel, the other only the row of frame buttons, which changes far
 * more often while a sheet plays. Once mounted, the panel looks for the last order and takes it up
 * again.
 */
import { html, render } from "lit-html";
import { documentationForPlugin } from "../../../../shared/window/documentation-pages.ts";
import { icon } from "../../../controls/icon.ts";
import { panelHead } from "../../../controls/panels/panel-head.ts";
import type { Panel, PanelServices } from "../../panel.ts";
import { studioLayout } from "../../prompt-studio/look/studio-layout.ts";
import { filePicker } from "../pictures/drop-zone.ts";
import { controls } from "./controls.ts";
import { renderGallery } from "./gallery.ts";
import { showLastOrder } from "./generate.ts";
import { previewView, renderFrameMask } from "./preview-view.ts";
import { Sprites, type SpritesPage } from "./sprites.ts";
import { t } from "./texts.ts";
import "../creative.css";
import "./panel.css";

type Services = SpritesPage & Pick<PanelServices, "back" | "close">;

const PICTURES = "image/png,image/jpeg,image/webp,image/gif,image/bmp";

export function mount(root: HTMLElement, page: Services): Panel {
  // Made once and put into each drawing as the same element, because its contents are drawn
  // separately by `renderFrameMask`.
  const mask = Object.assign(document.createElement("div"), { id: "sprite-animate-frame-mask", role: "group" });
  // Both callbacks use `sprites`, and `renderPanel` also uses `picker`. Neither may therefore be
  // called before these two constants are set, so not from within the constructor.
  const sprites = new Sprites(page, renderPanel, () => renderFrameMask(mask, sprites));
  const picker = filePicker("sprite-animate-source-file", PICTURES, (files) => {
    void sprites.selectReferenceFromFiles(files);
  });

  function renderPanel(): void {
    const column = controls(sprites, () => picker.click());
    const stage = html`<div class="sprite-column">${previewView(sprites, mask)} ${renderGallery(sprites)}</div>`;
    render([head(sprites, page), studioLayout({ step: "results", ...column, stage }), picker], root);
  }
  // Not awaited, so the panel can be used while the host is asked.
  void showLastOrder(sprites);

  return {
    // Waits for the next animation frame, when the caller has finished its own changes to the
    // page.
    show: () => requestAnimationFrame(() => sprites.showFrame()),
    render: renderPanel,
    // A preview out of sight has no need to go on asking for animation frames.
    hide: () => sprites.setPlaying(false),
  };
}

/**
 * Reset is disabled during a run, whose outcome would otherwise fill the gallery again after it
 * was emptied.
 */
function head(sprites: Sprites, { back, close }: Services) {
  return panelHead({
    title: t("title"),
    subtitle: t("subtitle"),
    icon: "ghost-2",
    helpPage: documentationForPlugin("plugin-sprite-animate"),
    tools: html`<button
        type="button"
        id="sprite-animate-reset"
        class="button quiet small"
        ?disabled=${sprites.isGenerating}
        @click=${() => sprites.reset()}
      >
        ${icon("refresh")} ${t("reset")}
      </button>
      <button type="button" id="sprite-animate-panel-close" class="button quiet small" @click=${() => back()}>
        ${icon("arrow-left")} ${t("back")}
      </button>`,
    close,
  });
}
