/*
 * Draws the board's canvas with its heading, its zoom button and a button that downloads every
 * item. The workbench may be absent, so each use of it has a fallback.
 */
import { html, type TemplateResult } from "lit-html";
import { icon } from "../../../../controls/icon.ts";
import { statusLine } from "../../pictures/creative-foot.ts";
import { downloadWorkbenchItem } from "../assets/download-asset.ts";
import type { GameUi } from "../game-ui.ts";
import { t } from "../texts.ts";

export function boardView(gameUi: GameUi): TemplateResult {
  const { workbench, currentView } = gameUi;
  const isShown = currentView === "workbench";
  const downloadAll = () => {
    // The workbench comes first because it holds the current names; moves and renames on the board
    // make new item objects that workbenchItems doesn't receive here.
    const items = workbench?.getItems() ?? gameUi.workbenchItems;
    items.forEach(downloadWorkbenchItem);
    if (items.length === 0) gameUi.fail("boardEmpty");
    else gameUi.say("downloadedAll", { count: items.length });
  };
  // The empty notice needs a workbench without items, and stays hidden while there is no workbench
  // at all. The zoom is shown as a whole percentage: 1.1 reads 110 %, and a missing workbench
  // reads 100 %.
  return html`<section id="game-ui-workbench" class="board-view" ?hidden=${!isShown}>
    <header class="view-head">
      <button type="button" id="game-ui-workbench-back" class="button quiet small" @click=${() => gameUi.leaveWorkbench()}>
        ${icon("arrow-left")} ${t("backToGallery")}
      </button>
      <h3>${t("board")}</h3>
      ${isShown ? statusLine({ name: "game-ui", status: gameUi.status(), hasFailed: gameUi.hasFailed }) : ""}
      <button type="button" id="game-ui-workbench-download-all" class="button primary small" @click=${downloadAll}>
        ${icon("download")} ${t("downloadAll")}
      </button>
    </header>
    <div class="board-frame">
      ${gameUi.workbenchCanvas}
      <p class="board-empty" ?hidden=${!workbench || workbench.getItems().length > 0}>${t("boardEmpty")}</p>
      <button type="button" class="board-zoom" data-tooltip=${t("showAll")} @click=${() => workbench?.showAll()}>
        ${icon("maximize")} ${Math.round(100 * (workbench?.zoom ?? 1))} %
      </button>
    </div>
    <p class="canvas-hint">${t("boardHint")}</p>
  </section>`;
}
