/*
 * Describes the panel's two tabs for the shared tab control and carries out the switch between
 * them. The description is built anew from `workspace.tab` at each call, so the control holds no
 * selection of its own here. A choice goes back through `setLlmWikiWorkspaceTab`, which changes
 * the state first and then draws.
 */
import type { Tabs } from "../../controls/panels/tabs.ts";
import { closeLlmWikiMobileDetail } from "./library/detail-sheet.ts";
import { t } from "./texts.ts";
import type { Workspace, WorkspaceTab } from "./workspace.ts";

/**
 * In the order shown. Each value is also the key of its label in `t` and the end of the id that
 * gets the focus, as in `#knowledge-tab-ask`.
 */
const tabs = ["ask", "library"] as const;

export function setLlmWikiWorkspaceTab(workspace: Workspace, tab: WorkspaceTab): void {
  workspace.tab = tab;
  // Before the draw, so that the new tab and the closed detail appear in one step.
  closeLlmWikiMobileDetail(workspace);
  workspace.draw();
  // After the draw, so that the tab is looked up in the updated page. If no element matches, the
  // focus stays where it is.
  workspace.focus(`#knowledge-tab-${tab}`);
}

export const workspaceTabs = (workspace: Workspace): Tabs<WorkspaceTab> => ({
  name: "knowledge",
  label: t("tabs"),
  value: workspace.tab,
  options: tabs.map((value) => ({ value, label: t(value) })),
  choose: (tab) => setLlmWikiWorkspaceTab(workspace, tab),
});
