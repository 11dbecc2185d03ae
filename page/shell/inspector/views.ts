import { render as draw } from "lit-html";
import { el } from "../elements.ts";
import { joinRender } from "../render.ts";
import { isFileTreeShown } from "../selectors.ts";
import { threadLeft, workspaceTreeOutdated } from "../signals.ts";
import { state } from "../state.ts";
import { forgetCommittedDraft } from "./commit-helper.ts";
import { renderEditorView } from "./files/editor-view.ts";
import { renderWorkspaceTree } from "./files/file-tree.ts";
import { followViewedWorkspace, refreshWorkspaceTree, takeNewFiles } from "./files/tree-loading.ts";
import { refreshRepository, renderRepositoryView } from "./repository-view.ts";

/** Another program may write while the user only looks at this window. */
const OTHERS_WRITE_MS = 5_000;

/** The file tree, the repository view and the editor view: each is loaded and drawn only while it is shown. */
export function joinInspectorViews(): void {
  let shownView: typeof state.activeView | undefined;
  joinRender("inspector", () => {
    if (state.activeView === "repository" && shownView !== "repository") void refreshRepository();
    shownView = state.activeView;
    forgetCommittedDraft();
    if (state.activeView === "repository") draw(renderRepositoryView(), el.viewRepository);
    if (state.activeView === "editor") draw(renderEditorView(), el.viewEditor);
    if (!isFileTreeShown()) return;
    followViewedWorkspace();
    renderWorkspaceTree();
  });
  workspaceTreeOutdated.on(() => {
    if (isFileTreeShown()) void refreshWorkspaceTree();
  });
  // The user comes back from another program, in which they may have changed files.
  addEventListener("focus", () => {
    if (state.activeView === "repository") void refreshRepository();
    else workspaceTreeOutdated.emit();
  });
  void lookForNewFiles();
  threadLeft.on(() => {
    state.selectedAuditKey = null;
  });
}

async function lookForNewFiles(): Promise<never> {
  for (;;) {
    await new Promise((resolve) => setTimeout(resolve, OTHERS_WRITE_MS));
    if (isFileTreeShown() && !document.hidden) await takeNewFiles();
  }
}
