import { closeSmallMenus, insideWindow } from "../../chrome/menus/small-menus.ts";
import { showComingSoon } from "../../chrome/navigation.ts";
import { el } from "../../elements.ts";
import { render } from "../../render.ts";
import { findSessionSummary } from "../../selectors.ts";
import { state } from "../../state.ts";
import { copyWithNotice, revealFolder } from "../../system.ts";
import { projectMeta, threadMeta, updateProjectMeta, updateThreadMeta } from "../marks-store.ts";
import { openRenameDialog } from "./dialogs.ts";
import type { ProjectAction, ThreadAction } from "./menu-entries.ts";

/** The room that a menu needs inside the window. */
const threadMenu = { width: 196, height: 260 };
const projectMenu = { width: 238, height: 248 };

const threadActions: Record<ThreadAction, (sessionId: string) => unknown> = {
  pin: (id) => updateThreadMeta(id, { pinned: !threadMeta(id).pinned }),
  archive: (id) => updateThreadMeta(id, { archived: !threadMeta(id).archived }),
  unread: (id) => updateThreadMeta(id, { unread: !threadMeta(id).unread }),
  rename: openRenameDialog,
  delete(id) {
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

/** The caller renders, as with the next one. */
export function openThreadContextMenu(sessionId: string, x: number, y: number): void {
  closeSmallMenus();
  state.threadContextMenu = { open: true, sessionId, ...insideWindow(threadMenu, x, y) };
}

export function openProjectContextMenu(path: string, name: string, x: number, y: number): void {
  closeSmallMenus();
  state.projectContextMenu = { open: true, path, name, ...insideWindow(projectMenu, x, y) };
}

export function handleThreadMenuAction(action: ThreadAction, sessionId: string): void {
  closeSmallMenus();
  threadActions[action](sessionId);
  render();
}

export function handleProjectMenuAction(action: ProjectAction, path: string): void {
  closeSmallMenus();
  projectActions[action](path);
  render();
}

/** A removed project that is pinned comes back. */
export function toggleProjectPin(path: string): void {
  updateProjectMeta(path, { pinned: !projectMeta(path).pinned, removed: false });
}

export function listenToContextMenus(): void {
  listen(el.threadContextMenu, (action) => {
    const { sessionId } = state.threadContextMenu;
    if (sessionId) handleThreadMenuAction(action as ThreadAction, sessionId);
  });
  listen(el.topbarMenu, (action) => {
    const { activeSessionId } = state;
    if (activeSessionId) handleThreadMenuAction(action as ThreadAction, activeSessionId);
  });
  listen(el.projectContextMenu, (action) => {
    handleProjectMenuAction(action as ProjectAction, state.projectContextMenu.path);
  });
}

function listen(menu: HTMLElement, choose: (action: string) => void): void {
  menu.addEventListener("click", ({ target }) => {
    const entry = target instanceof Element ? target.closest<HTMLElement>("[data-action]") : null;
    if (entry) choose(entry.dataset.action!);
  });
}

const threadFolder = (sessionId: string): string => findSessionSummary(sessionId)?.workspacePath ?? "";
