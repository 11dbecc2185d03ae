/*
 * Turns the mouse and keyboard events of the thread tree into changes of `state`, with listeners
 * on the tree itself, so redrawn rows need none of their own. A click goes from the nearest
 * `data-control` to its entry in `controls`, which finds its thread or workspace in the
 * `data-thread-id` or `data-project-path` of an enclosing element. A mouse click opens a thread
 * with a delay, which leaves the double click time to cancel that and open the rename dialog.
 */
import { showToast } from "../../notices.ts";
import { render } from "../../render.ts";
import { findSessionSummary } from "../../selectors.ts";
import { state } from "../../state.ts";
import { openNewThreadModal } from "../../threads/new-thread.ts";
import { handleOpenWorkspace, handleSelectRecentProject } from "../../threads/workspaces.ts";
import { recentSectionKey } from "../arrange/sections.ts";
import { threadMeta, updateThreadMeta } from "../marks-store.ts";
import { openProjectContextMenu, openThreadContextMenu, toggleThreadMenu } from "../menus/context-menus.ts";
import { openRenameDialog } from "../menus/dialogs.ts";
import { t } from "../texts.ts";
import { cancelThreadOpening, openThreadNow, openThreadSoon } from "./thread-opening.ts";

/** What the list's controls do, by their `data-control`. */
const controls: Record<string, (control: HTMLElement, event: MouseEvent) => void> = {
  more: () => showToast(t("sidebar.underDevelopment")),
  "new-thread": () => openNewThreadModal(),
  "new-recent-thread": () => openNewThreadModal(state.bootstrap?.defaultWorkspacePath),
  "new-thread-in-workspace"(control) {
    const path = projectPath(control);
    // Unfolds the workspace, so that the new thread won't lie hidden in a folded one.
    state.collapsedWorkspacePaths.delete(path);
    openNewThreadModal(path);
  },
  "open-folder": () => void handleOpenWorkspace(),
  "select-project": (control) => handleSelectRecentProject(projectPath(control)),

  "fold-projects"() {
    state.workspaceGroupExpanded = !state.workspaceGroupExpanded;
    // The group comes back short: both "more projects" and the lists lengthened by "show more" are
    // undone.
    state.projectsExpanded = false;
    state.expandedSidebarWorkspacePaths.clear();
    render();
  },
  "fold-pinned"() {
    state.pinnedGroupExpanded = !state.pinnedGroupExpanded;
    render();
  },
  "fold-recent"() {
    state.recentGroupExpanded = !state.recentGroupExpanded;
    state.expandedSidebarWorkspacePaths.delete(recentSectionKey());
    render();
  },
  "fold-workspace"(control) {
    const path = projectPath(control);
    // Unfolded again, a workspace shows its first threads only.
    state.expandedSidebarWorkspacePaths.delete(path);
    // `delete` tells whether the path was in the set. A folded workspace is thereby unfolded; one
    // that was not in the set is added, and so folded.
    if (!state.collapsedWorkspacePaths.delete(path)) state.collapsedWorkspacePaths.add(path);
    render();
  },
  "more-projects"() {
    state.projectsExpanded = !state.projectsExpanded;
    render();
  },
  "show-more"(control) {
    state.expandedSidebarWorkspacePaths.add(control.dataset.groupKey!);
    render();
  },

  "thread-menu"(control) {
    toggleThreadMenu(threadId(control), control);
    render();
  },
  "pin-thread"(control) {
    const id = threadId(control);
    // A thread without a stored `pinned` counts as not pinned, so the first press pins it.
    updateThreadMeta(id, { pinned: !threadMeta(id).pinned });
    render();
  },
  "open-thread"(control, event) {
    // The keyboard can't double-click.
    if (event.detail === 0) openThreadNow(threadId(control));
    else openThreadSoon(threadId(control));
  },
};

export function listenToThreadTree(tree: HTMLElement): void {
  tree.addEventListener("keydown", walkRows);
  tree.addEventListener("click", (event) => {
    const control = closest(event, "[data-control]");
    if (control) controls[control.dataset.control!]?.(control, event);
  });
  tree.addEventListener("dblclick", (event) => {
    const row = closest(event, "[data-control=open-thread]");
    // A row without a summary can't be renamed; returning before the cancelling lets its pending
    // opening go ahead.
    if (!row || !findSessionSummary(threadId(row))) return;
    cancelThreadOpening();
    openRenameDialog(threadId(row));
    render();
  });
  tree.addEventListener("contextmenu", (event) => {
    const row = closest(event, "[data-project-path], [data-thread-id]");
    if (!row) return;
    event.preventDefault();
    // A thread's row has an id and gets the thread menu; without one, the row is taken for a
    // workspace.
    const { threadId: id, projectPath: path = "" } = row.dataset;
    if (id) openThreadContextMenu(id, event.clientX, event.clientY);
    else openProjectContextMenu(path, event.clientX, event.clientY);
    render();
  });
}

/** The arrow keys go from row to row, past their small buttons. */
function walkRows(event: KeyboardEvent): void {
  // Any other key gives undefined here and keeps its usual effect, as `preventDefault` comes
  // later.
  const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
  if (!step) return;
  event.preventDefault();
  const rows = [...(event.currentTarget as Element).querySelectorAll<HTMLElement>(".row-main, button.quiet-row")];
  const focused = document.activeElement as HTMLElement;
  // From a small button the way leads over the parent to the main button of the same row. A quiet
  // row has no such neighbour and stands for itself.
  const row = focused.parentElement?.querySelector<HTMLElement>(":scope > .row-main") ?? focused;
  // At both ends the index falls outside the list and the focus stays. If the focused element is
  // not among the rows, `indexOf` gives -1, so the down arrow goes to row 0 and the up arrow does
  // nothing.
  rows[rows.indexOf(row) + step]?.focus();
}

function closest(event: Event, selector: string): HTMLElement | null {
  return event.target instanceof Element ? event.target.closest<HTMLElement>(selector) : null;
}

/**
 * Works only for a control inside an element with a thread id; elsewhere `closest` gives null and
 * this throws.
 */
const threadId = (control: HTMLElement): string => control.closest<HTMLElement>("[data-thread-id]")!.dataset.threadId!;

const projectPath = (control: HTMLElement): string =>
  control.closest<HTMLElement>("[data-project-path]")!.dataset.projectPath!;
