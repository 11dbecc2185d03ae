import { html, type TemplateResult } from "lit-html";
import { closeLlmWikiMobileDetail } from "./library/detail-sheet.ts";
import { t } from "./texts.ts";
import type { Workspace, WorkspaceTab } from "./workspace.ts";

const tabs = ["ask", "library"] as const;

export function setLlmWikiWorkspaceTab(workspace: Workspace, tab: WorkspaceTab): void {
  workspace.tab = tab;
  closeLlmWikiMobileDetail(workspace);
  workspace.draw();
  workspace.focus(`#knowledge-tab-${tab}`);
}

export function tabList(workspace: Workspace): TemplateResult {
  function chooseByKey(event: KeyboardEvent): void {
    const other = workspace.tab === "ask" ? "library" : "ask";
    const tab = ({ ArrowLeft: other, ArrowRight: other, Home: "ask", End: "library" } as const)[event.key];
    if (!tab || event.isComposing) return;
    event.preventDefault();
    setLlmWikiWorkspaceTab(workspace, tab);
  }
  return html`<div role="tablist" aria-label=${t("tabs")} @keydown=${chooseByKey}>
    ${tabs.map(
      (tab) =>
        html`<button
          type="button"
          role="tab"
          id="knowledge-tab-${tab}"
          aria-controls="knowledge-${tab}"
          aria-selected=${tab === workspace.tab}
          tabindex=${tab === workspace.tab ? 0 : -1}
          @click=${() => setLlmWikiWorkspaceTab(workspace, tab)}
        >
          ${t(tab)}
        </button>`,
    )}
  </div>`;
}

export function tabView(workspace: Workspace, tab: WorkspaceTab, content: unknown): TemplateResult {
  return html`<div role="tabpanel" id="knowledge-${tab}" aria-labelledby="knowledge-tab-${tab}" ?hidden=${tab !== workspace.tab}>
    ${content}
  </div>`;
}
