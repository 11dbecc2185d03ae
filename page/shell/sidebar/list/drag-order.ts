/*
 * Lets rows of the tree be dragged, with `dragged` carrying the row from `dragstart` to `dragend`.
 * While the pointer moves, `targetFor` decides whether the row under it can take the dragged one,
 * and `markDropTarget` shows the place. The drop runs the same check again; `drop` then works out
 * the new order of ids or paths and passes it on to be kept. The rows' datasets tell the kinds
 * apart: one with a thread id is a thread.
 */
import { renderPlace } from "../../render.ts";
import { moveIdBefore, moveIdToDropTarget } from "../arrange/moved-ids.ts";
import { reorderSidebarWorkspaces, sidebarProjects } from "../arrange/projects.ts";
import { reorderSidebarSessions, threadsInDropOrder } from "../arrange/thread-order.ts";

/** Lets the user put the workspaces into another order, and the threads within one workspace. */
export function listenToDragging(tree: HTMLElement): void {
  let dragged: HTMLElement | undefined;

  tree.addEventListener("dragstart", (event) => {
    dragged = rowAt(event);
    if (!dragged || !event.dataTransfer) return;
    const { threadId, projectPath } = dragged.dataset;
    dragged.classList.add("dragging");
    event.dataTransfer.effectAllowed = "move";
    // The drop handler works from `dragged`, not from this text.
    event.dataTransfer.setData("text/plain", threadId ?? `workspace:${projectPath}`);
  });
  tree.addEventListener("dragover", (event) => {
    const target = targetFor(dragged, event);
    markDropTarget(tree, dragged, target);
    if (!target || !event.dataTransfer) return;
    // The browser allows a drop only where `dragover` is prevented, so rows that can't take the
    // dragged one refuse it by themselves.
    event.preventDefault();
    event.dataTransfer.dropEffect = "move";
  });
  tree.addEventListener("drop", (event) => {
    const target = targetFor(dragged, event);
    if (!dragged || !target) return;
    event.preventDefault();
    drop(dragged.dataset, target.dataset);
    renderPlace("sidebar");
  });
  // Follows a drop as well as a cancelled drag, so the cleaning up stands only here.
  tree.addEventListener("dragend", () => {
    dragged?.classList.remove("dragging");
    dragged = undefined;
    markDropTarget(tree);
  });
}

function drop(dragged: DOMStringMap, target: DOMStringMap): void {
  if (dragged.threadId && target.threadId) {
    // `targetFor` has made sure that both threads share a workspace, so the order of the dragged
    // one's workspace holds both ids.
    const order = moveIdBefore(threadsInDropOrder(dragged.workspacePath!), dragged.threadId, target.threadId);
    if (order) reorderSidebarSessions(order);
  } else if (dragged.projectPath && target.projectPath) {
    const paths = sidebarProjects().map(({ path }) => path);
    const order = moveIdToDropTarget(paths, dragged.projectPath, target.projectPath);
    if (order) reorderSidebarWorkspaces(order);
  }
}

const rowAt = ({ target }: Event): HTMLElement | undefined =>
  (target instanceof Element && target.closest<HTMLElement>("[draggable=true]")) || undefined;

/** The row that takes the dragged one: another workspace, or another thread of the same workspace. */
function targetFor(dragged: HTMLElement | undefined, event: Event): HTMLElement | undefined {
  const target = rowAt(event);
  if (!dragged || !target || target === dragged) return;
  // `in` binds tighter than `===`: this compares two answers. Two threads or two workspaces agree,
  // a thread and a workspace don't.
  const isSameKind = "threadId" in dragged.dataset === "threadId" in target.dataset;
  return isSameKind && dragged.dataset.workspacePath === target.dataset.workspacePath ? target : undefined;
}

/** A line shows where the row will come to lie, a workspace with its threads. */
function markDropTarget(tree: HTMLElement, dragged?: HTMLElement, target?: HTMLElement): void {
  const isWorkspace = target?.dataset.projectPath !== undefined;
  const marked = isWorkspace ? target.parentElement : target;
  for (const other of tree.querySelectorAll("[data-drop]")) {
    if (other !== marked) other.removeAttribute("data-drop");
  }
  if (!dragged || !target || !marked) return;
  // A bit mask, not zero when the target comes later in the document. Of workspaces A, B, C,
  // dragging A onto C marks "after" and C onto A marks "before"; a thread gets "before" in both
  // directions.
  const follows = dragged.compareDocumentPosition(target) & Node.DOCUMENT_POSITION_FOLLOWING;
  marked.dataset.drop = isWorkspace && follows ? "after" : "before";
}
