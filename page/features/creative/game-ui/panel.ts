/*
 * Mounts the game UI panel and draws its gallery, slicer and board from one shared `GameUi`. That
 * object gets `renderPanel` as its callback, so a change of its state leads to a new drawing of
 * the whole tree, and lit-html touches only what differs. Each drawing, and each click in the
 * root, also reports whether unsaved work exists.
 */
import { html, nothing, render } from "lit-html";
import { PLUGIN_IDS } from "../../../../shared/skills/plugin-ids.ts";
import { documentationForPlugin } from "../../../../shared/window/documentation-pages.ts";
import { closeMenu } from "../../../controls/floating/menu.ts";
import { icon } from "../../../controls/icon.ts";
import { panelHead } from "../../../controls/panels/panel-head.ts";
import type { Panel, PanelServices } from "../../panel.ts";
import { stageHead, studioLayout } from "../../prompt-studio/look/studio-layout.ts";
import { createUnsavedReport } from "../../unsaved-report.ts";
import { filePicker } from "../pictures/drop-zone.ts";
import { slicerView } from "./assets/slicer-view.ts";
import { boardView } from "./board/board-view.ts";
import { GameUi, type GameUiPage } from "./game-ui.ts";
import { controls } from "./generation/controls.ts";
import { referenceDrop, renderGameUiGallery } from "./generation/gallery.ts";
import { showLastOrder } from "./generation/generate.ts";
import { selectReferenceFromFiles } from "./generation/reference.ts";
import { t } from "./texts.ts";
import "../creative.css";
import "./panel.css";

type Services = GameUiPage &
  Pick<PanelServices, "back" | "close" | "open"> & { api: Pick<PanelServices["api"], "reportUnsavedEdits"> };

export function mount(root: HTMLElement, page: Services): Panel {
  // `renderPanel` can be passed before its place in the text because function declarations are
  // hoisted. It reads `gameUi` and `picker`, though, so it must not run until both constants are
  // set.
  const gameUi = new GameUi(page, renderPanel);
  const reportUnsaved = createUnsavedReport(page.api, "game-ui");
  root.id = "game-ui-plugin-panel";
  gameUi.slicerCanvas.ariaLabel = t("slicerTitle");
  gameUi.workbenchCanvas.ariaLabel = t("board");
  const picker = filePicker("game-ui-source-file", "image/png,image/jpeg,image/webp", (files) => {
    // Nothing waits for the promise; failures while the files are read end up in `gameUi.fail`
    // instead of being thrown.
    void selectReferenceFromFiles(gameUi, files);
  });

  function report(): void {
    const { sliceAssets, slicer, workbench } = gameUi;
    // One non-empty list is enough. A slicer or workbench that doesn't exist yet yields undefined
    // and counts as nothing made.
    reportUnsaved([sliceAssets, slicer?.getBoxes(), workbench?.getItems()].some((made) => made?.length));
  }
  // Boxes are drawn without the panel.
  root.addEventListener("click", report);
  // Runs on its own while the panel is already being mounted, so `mount` returns without waiting
  // for it.
  void showLastOrder(gameUi);

  function renderPanel(): void {
    report();
    // The three views are drawn together, whichever is current. `picker` is the same element each
    // time, so it stays in place and the gallery can open it by a click.
    render(
      [head(page), galleryView(gameUi, () => picker.click()), slicerView(gameUi), boardView(gameUi), picker],
      root,
    );
  }

  return {
    render() {
      renderPanel();
      // The theme may have changed.
      gameUi.slicer?.redraw();
      // lit-html updates elements, not the pixels of a canvas, so both canvases are painted again
      // by hand. Either may not exist yet.
      gameUi.workbench?.redraw();
    },
    hide: closeMenu,
  };
}

/** The catalog doesn't list the sprite panel, so this one leads to it. */
function head({ back, close, open }: Services) {
  return panelHead({
    title: t("title"),
    subtitle: t("subtitle"),
    icon: "device-gamepad-2",
    helpPage: documentationForPlugin(PLUGIN_IDS.gameUiPanel),
    tools: html`<button type="button" class="button quiet small" @click=${() => open("plugin-sprite-animate")}>
        ${icon("ghost-2")} ${t("sprites")}
      </button>
      <button type="button" id="game-ui-panel-close" class="button quiet small" @click=${() => back()}>
      ${icon("arrow-left")} ${t("back")}
    </button>`,
    close,
  });
}

/**
 * Gives the gallery its layout: the controls, the place for the reference, the pictures, and
 * buttons to the other views. `pick` opens the file dialog and is passed on to both the controls
 * and the reference area.
 */
function galleryView(gameUi: GameUi, pick: () => void) {
  const { slicer, workbench } = gameUi;
  const isShown = gameUi.currentView === "gallery";
  const goTo = (view: "slicer" | "workbench", glyph: string, label: string) =>
    html`<button type="button" class="button quiet small" @click=${() => gameUi.setPanelView(view)}>
      ${icon(glyph)} ${label}
    </button>`;
  // Its status line has the same id as that of the other views.
  const { prompt, setup, foot } = controls(gameUi, pick);
  // Hidden elements still belong to the document, so hiding alone would leave the id there twice.
  // The foot is therefore taken out while another view is current.
  return html`<div class="gallery-view" ?hidden=${!isShown}>
    ${studioLayout({
      step: "results",
      prompt,
      setup,
      foot: isShown ? foot : nothing,
      stage: html`${stageHead(html`<h3>${t("results")}</h3>`, [
        slicer ? goTo("slicer", "slice", t("slicerTitle")) : nothing,
        workbench ? goTo("workbench", "artboard", t("board")) : nothing,
      ])}
        <div class="stage-body">
          ${referenceDrop(gameUi, pick)}
          <div id="game-ui-gallery">${renderGameUiGallery(gameUi)}</div>
        </div>`,
    })}
  </div>`;
}
