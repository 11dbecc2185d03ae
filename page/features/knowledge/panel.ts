/*
 * Puts the knowledge panel together from its head, its two tabs and the memory cards. The state
 * lives in one `Workspace`, and `draw` renders all of it into the root, so the parts change the
 * workspace and then ask for a draw. The subscriptions are made once when the panel is mounted and
 * go on while it is hidden, which is why their handlers check `isOpen` before they draw. Showing
 * the panel starts a read of the vault; hiding it cancels questions.
 */
import { html, render } from "lit-html";
import { PLUGIN_IDS } from "../../../shared/skills/plugin-ids.ts";
import { documentationForPlugin } from "../../../shared/window/documentation-pages.ts";
import { icon } from "../../controls/icon.ts";
import { panelHead } from "../../controls/panels/panel-head.ts";
import { tabList, tabView } from "../../controls/panels/tabs.ts";
import type { Panel, PanelServices } from "../panel.ts";
import { askColumn } from "./ask/ask-column.ts";
import { runLlmWikiHealthCheck } from "./ask/health-check.ts";
import { createQuestions } from "./ask/questions.ts";
import { createMemoryCards } from "./cards/memory-cards.ts";
import { closeLlmWikiMobileDetail } from "./library/detail-sheet.ts";
import { libraryTab } from "./library/library-tab.ts";
import { followPromotion } from "./library/promotion.ts";
import { followSourceProgress } from "./library/source-progress.ts";
import { narrowWindow } from "./narrow-window.ts";
import { workspaceTabs } from "./tabs.ts";
import { t } from "./texts.ts";
import { refreshLlmWikiPanel, unreadVault, vaultStatus } from "./vault-status.ts";
import { Workspace } from "./workspace.ts";
import "./panel.css";

/**
 * One shared list, so that the cards get the same reference from draw to draw while nothing was
 * read.
 */
const none = [] as const;

export function mount(root: HTMLElement, page: PanelServices): Panel {
  // `draw` uses `questions` and `cards`, so it must not be called before both are set below.
  const workspace = new Workspace(page, root, draw);
  const questions = createQuestions(workspace);
  const cards = createMemoryCards(page.reveal);
  page.approvals.decided.on((decided) => followPromotion(workspace, decided));
  page.api.onLlmWikiSourceProgress((progress) => followSourceProgress(workspace, progress));
  // Only put aside here. `followPromotion` takes it when the decision arrives.
  page.api.onLlmWikiPromotionEnd((report) => {
    workspace.library.report = report;
  });
  narrowWindow.addEventListener("change", () => closeLlmWikiMobileDetail(workspace));

  function draw(): void {
    const { snapshot, sourceSnapshot, isOpen, tab } = workspace;
    // Stands in for the cards and the library until a snapshot is there. The column for questions
    // is drawn regardless.
    const unread = snapshot ? null : unreadVault(workspace);
    const tabs = workspaceTabs(workspace);
    render(
      html`${head(workspace)}
        <div class="knowledge-bar">${tabList(tabs)} ${vaultStatus(workspace)}</div>
        ${tabView(tabs, "ask", [askColumn(workspace, questions.search), unread ?? cards.dom])}
        ${tabView(tabs, "library", unread ?? libraryTab(workspace))}`,
      root,
    );
    // Comes after the render, which has put the cards' element in its place.
    const showsCards = snapshot !== null && isOpen && tab === "ask";
    cards.update(snapshot?.articles ?? none, sourceSnapshot?.sources ?? none, showsCards);
  }

  return {
    render: draw,
    show() {
      workspace.isOpen = true;
      void refreshLlmWikiPanel(workspace);
    },
    hide() {
      // Set before the last draw, so that the cards are told they are no longer shown.
      workspace.isOpen = false;
      questions.cancel();
      closeLlmWikiMobileDetail(workspace);
      draw();
    },
  };
}

function head(workspace: Workspace) {
  const isChecking = workspace.ask.health === "checking";
  return panelHead({
    title: t("title"),
    subtitle: t("subtitle"),
    icon: "brain",
    helpPage: documentationForPlugin(PLUGIN_IDS.llmWiki),
    tools: html`<button type="button" class="button quiet small" ?disabled=${isChecking} @click=${() => runLlmWikiHealthCheck(workspace)}>
        ${icon("stethoscope")} ${t(isChecking ? "checkingHealth" : "checkHealth")}
      </button>
      <button type="button" class="button quiet small" @click=${workspace.page.back}>${icon("arrow-left")} ${t("back")}</button>`,
    close: workspace.page.close,
  });
}
