/*
 * Brings a workspace into view in the sidebar, even if it lies in a folded group or a search hides
 * it. The path is settled first, and a removed project ends with a toast. Then `state` is changed
 * so that the row will be drawn, and only after the drawing is the row looked up, scrolled to and
 * outlined. The default workspace is found in the recent section instead of among the projects.
 */
import { isDefaultWorkspacePath, sameWorkspacePath } from "../../../../shared/paths.ts";
import { motionReduced } from "../../../conversation/text/streaming/reduced-motion.ts";
import { el } from "../../elements.ts";
import { showToast } from "../../notices.ts";
import { render } from "../../render.ts";
import { state } from "../../state.ts";
import { projectSummaryForPath } from "../arrange/projects.ts";
import { projectMeta } from "../marks-store.ts";
import { t } from "../texts.ts";

/** Unfolds what holds a workspace, scrolls to it and marks it for a moment. */
export function locateSidebarWorkspace(workspacePath: string): void {
  const path = projectSummaryForPath(workspacePath)?.path ?? workspacePath;
  const isDefault = isDefaultWorkspacePath(path, state.bootstrap?.defaultWorkspacePath ?? "");
  if (!isDefault && projectMeta(path).removed) {
    showToast(t("sidebar.removedProject"));
    return;
  }

  // Search results leave out workspaces without matches, so a query could keep the row from being
  // drawn.
  state.threadSearchQuery = "";
  if (isDefault) state.recentGroupExpanded = true;
  else unfoldProject(path);
  render();

  const row = isDefault ? el.workspaceThreadTree.querySelector(".recent-workspace") : findWorkspaceRow(path);
  row?.scrollIntoView({ block: "center", behavior: motionReduced() ? "instant" : "smooth" });
  if (row) highlight(row);
  else showToast(t("sidebar.missingProject"));
}

function unfoldProject(path: string): void {
  if (projectMeta(path).pinned) {
    state.pinnedGroupExpanded = true;
  } else {
    state.workspaceGroupExpanded = true;
    // The project may lie beyond the first few that the short list shows.
    state.projectsExpanded = true;
  }
  // Compares each entry, since the same folder may be stored in another spelling that
  // `delete(path)` would miss.
  for (const folded of state.collapsedWorkspacePaths) {
    if (sameWorkspacePath(folded, path)) state.collapsedWorkspacePaths.delete(folded);
  }
}

function findWorkspaceRow(path: string): HTMLElement | undefined {
  const rows = el.workspaceThreadTree.querySelectorAll<HTMLElement>(".workspace-row");
  return [...rows].find((row) => sameWorkspacePath(row.dataset.projectPath ?? "", path));
}

function highlight(row: Element): void {
  const outlined = {
    outline: "var(--focus-width) solid var(--accent)",
    outlineOffset: "calc(var(--focus-width) * -1)",
  };
  // The outline holds until 65% of the progress and then fades. The easing bends the whole run, so
  // the fading begins earlier than 1,040 ms.
  row.animate([outlined, { ...outlined, offset: 0.65 }, { ...outlined, outlineColor: "transparent" }], {
    duration: 1_600,
    easing: "ease-out",
  });
}
