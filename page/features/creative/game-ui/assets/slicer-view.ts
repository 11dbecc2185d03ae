/*
 * Draws the cutting view from the GameUi: the canvas and its buttons on one side, the asset tabs,
 * list and footer on the other. It keeps no state of its own; clicks go to the GameUi or to a
 * helper. While another view is open the section stays in the page and is only hidden.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../../../controls/icon.ts";
import { statusLine } from "../../pictures/creative-foot.ts";
import type { GameUi } from "../game-ui.ts";
import { t } from "../texts.ts";
import { assetsOfTab, assetTabBar, renderAssetList } from "./asset-list.ts";
import { downloadAsset } from "./download-asset.ts";
import { importToWorkbench } from "./hand-over.ts";

/** The picture that is cut up, and beside it what was cut out of it. */
export function slicerView(gameUi: GameUi): TemplateResult {
  // Also decides whether the status line is drawn. The board's view draws one under the same name,
  // and since both go by currentView, the two don't appear together.
  const isShown = gameUi.currentView === "slicer";
  // Only ticks on the open tab count. The import follows the same rule, but filters again when it
  // is clicked.
  const ticked = assetsOfTab(gameUi).filter(({ selected }) => selected);
  // The emphasis follows the work: cutting is the primary button while there are no assets,
  // importing once there are some. The cutting button is disabled while isCutting holds, so it
  // can't start a second run.
  return html`<section id="game-ui-slice-panel" class="slice-view ${isShown ? "is-active" : ""}" ?hidden=${!isShown}>
    <div class="slice-table">
      <header class="view-head">
        <button type="button" id="game-ui-slicer-back-gallery" class="button quiet small" @click=${() => gameUi.setPanelView("gallery")}>
          ${icon("arrow-left")} ${t("backToGallery")}
        </button>
        <h3 id="game-ui-slicer-title">${t("slicerTitle")}</h3>
        <p id="game-ui-slicer-subtitle">${gameUi.slicerSubtitle()}</p>
        <button type="button" id="game-ui-slicer-add-box" class="button small" data-once @click=${() => gameUi.slicer?.addBox()}>
          ${icon("square-plus")} ${t("addBox")}
        </button>
        <button
          type="button"
          id="game-ui-slicer-export-all"
          class="button small ${gameUi.sliceAssets.length === 0 ? "primary" : ""}"
          aria-busy=${gameUi.isCutting ? "true" : nothing}
          ?disabled=${gameUi.isCutting}
          @click=${() => void gameUi.cutAll()}
        >
          ${icon("slice")} ${t("exportAll")}
        </button>
      </header>
      <div class="slice-frame">${gameUi.slicerCanvas}</div>
      <p id="game-ui-slicer-hint" class="canvas-hint" role="status">${gameUi.slicerHint()}</p>
    </div>
    <aside class="slice-assets">
      ${assetTabBar(gameUi)} ${renderAssetList(gameUi)}
      <footer>
        ${isShown ? statusLine({ name: "game-ui", status: gameUi.status(), hasFailed: gameUi.hasFailed }) : ""}
        <button type="button" id="game-ui-asset-download-selected" class="button" @click=${() => ticked.forEach(downloadAsset)}>
          ${t("downloadTicked")}
        </button>
        <button
          type="button"
          id="game-ui-slicer-import-workbench"
          class="button ${gameUi.sliceAssets.length > 0 ? "primary" : ""}"
          @click=${() => importToWorkbench(gameUi)}
        >
          ${t("importWorkbench")}
        </button>
      </footer>
    </aside>
  </section>`;
}
