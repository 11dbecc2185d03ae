/*
 * Opens the context menus of threads and projects and carries out what is chosen in them. A chosen
 * entry comes back through `handleThreadMenuAction` or `handleProjectMenuAction`, which looks the
 * action up in a table, runs it and renders. The actions themselves therefore only change marks or
 * state, or call the system, and leave the drawing to these two handlers.
 */
import { openMenu, toggleMenu } from "../../../controls/floating/menu.ts";
import { showComingSoon } from "../../chrome/navigation.ts";
import { render } from "../../render.ts";
import { findSessionSummary } from "../../selectors.ts";
import { state } from "../../state.ts";
import { copyWithNotice, revealFolder } from "../../system.ts";
import { projectMeta, threadMeta, updateProjectMeta, updateThreadMeta } from "../marks-store.ts";
import { openRenameDialog } from "./dialogs.ts";
import { type ProjectAction, projectMenu, type ThreadAction, threadMenu } from "./menu-entries.ts";

/**
 * The `Record` type demands an entry for each `ThreadAction`, so a new action doesn't compile
 * until it is handled here.
 */
const threadActions: Record<ThreadAction, (sessionId: string) => unknown> = {
  // A mark that was never set reads as undefined and turns into true. Other marks stay: `{
  // archived: true }` becomes `{ archived: true, pinned: true }`.
  pin: (id) => updateThreadMeta(id, { pinned: !threadMeta(id).pinned }),
  archive: (id) => updateThreadMeta(id, { archived: !threadMeta(id).archived }),
  unread: (id) => updateThreadMeta(id, { unread: !threadMeta(id).unread }),
  rename: openRenameDialog,
  delete(id) {
    // Nothing is deleted yet. The render that follows opens the dialog for this thread, and only
    // its button starts the deletion.
    state.threadDeleteTargetId = id;
  },
  reveal: (id) => revealFolder(threadFolder(id)),
  "copy-workdir": (id) => copyWithNotice(threadFolder(id)),
  "copy-session-id": copyWithNotice,
};

const projectActions: Record<ProjectAction, (path: string) => unknown> = {
  pin: toggleProjectPin,
  reveal: revealFolder,
  archive: showComingSoon,
  remove(path) {
    state.projectRemoveTargetPath = path;
  },
};

export function openThreadContextMenu(sessionId: string, x: number, y: number): void {
  openMenu({ x, y }, threadEntries(sessionId));
}

/** A thread has the same menu behind the button of its row and that of the title bar. */
export function toggleThreadMenu(sessionId: string, button: Element): void {
  toggleMenu(button, threadEntries(sessionId));
}

export function openProjectContextMenu(path: string, x: number, y: number): void {
  openMenu(
    { x, y },
    projectMenu(path, (action) => handleProjectMenuAction(action, path)),
  );
}

const threadEntries = (sessionId: string) =>
  threadMenu(sessionId, (action) => handleThreadMenuAction(action, sessionId));

/**
 * The result of the action isn't awaited, so this render shows only what the action changed
 * synchronously.
 */
export function handleThreadMenuAction(action: ThreadAction, sessionId: string): void {
  threadActions[action](sessionId);
  render();
}

export function handleProjectMenuAction(action: ProjectAction, path: string): void {
  projectActions[action](path);
  render();
}

/** A removed project that is pinned comes back. */
export function toggleProjectPin(path: string): void {
  // Removing a project stores `pinned: false` and `removed: true`. The next toggle thus yields
  // `pinned: true` and `removed: false` in a single write.
  updateProjectMeta(path, { pinned: !projectMeta(path).pinned, removed: false });
}

/**
 * Yields a string also when the list doesn't hold the session.
 */
const threadFolder = (sessionId: string): string => findSessionSummary(sessionId)?.workspacePath ?? "";
