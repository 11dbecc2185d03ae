import { render as draw, html } from "lit-html";
import { closeSmallMenus } from "../../chrome/menus/small-menus.ts";
import { showComingSoon } from "../../chrome/navigation.ts";
import { copyToClipboard } from "../../dom.ts";
import { el } from "../../elements.ts";
import { showToast } from "../../notices.ts";
import type { ThreadAction } from "../../places/thread-menu.ts";
import { render } from "../../render.ts";
import { findSessionSummary } from "../../selectors.ts";
import { state } from "../../state.ts";
import { t } from "../../texts.ts";
import { projectMeta, threadMeta, updateProjectMeta, updateThreadMeta } from "../marks-store.ts";
import { openRenameDialog } from "./dialogs.ts";

export type ProjectAction = "pin" | "reveal" | "archive" | "remove";

/** The room that a menu needs inside the window. */
const threadMenu = { width: 196, height: 260 };
const projectMenu = { width: 238, height: 248 };
const margin = 16;

const threadActions: Record<ThreadAction, (sessionId: string) => unknown> = {
  pin: (id) => updateThreadMeta(id, { pinned: !threadMeta(id).pinned }),
  archive: (id) => updateThreadMeta(id, { archived: !threadMeta(id).archived }),
  unread: (id) => updateThreadMeta(id, { unread: !threadMeta(id).unread }),
  rename: openRenameDialog,
  delete(id) {
    state.threadDeleteTargetId = id;
  },
  reveal: (id) => reveal(threadFolder(id)),
  "copy-workdir": (id) => copy(threadFolder(id)),
  "copy-session-id": copy,
};

const projectActions: Record<ProjectAction, (path: string) => unknown> = {
  pin: toggleProjectPin,
  reveal,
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

function insideWindow({ width, height }: { width: number; height: number }, x: number, y: number) {
  return { x: Math.min(x, innerWidth - width - margin), y: Math.min(y, innerHeight - height - margin) };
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

/** A thread has the same menu in the sidebar and in the title bar. */
export function listenToContextMenus(): void {
  listen(el.threadContextMenu, ({ threadAction }) => {
    const { sessionId } = state.threadContextMenu;
    if (threadAction && sessionId) handleThreadMenuAction(threadAction as ThreadAction, sessionId);
  });
  listen(el.topbarMenu, ({ threadAction }) => {
    const { activeSessionId } = state;
    if (threadAction && activeSessionId) handleThreadMenuAction(threadAction as ThreadAction, activeSessionId);
  });
  listen(el.projectContextMenu, ({ projectAction }) => {
    if (projectAction) handleProjectMenuAction(projectAction as ProjectAction, state.projectContextMenu.path);
  });
}

function listen(menu: HTMLElement, choose: (item: DOMStringMap) => void): void {
  menu.addEventListener("click", ({ target }) => {
    const item = target instanceof Element ? target.closest<HTMLElement>("[role=menuitem]") : null;
    if (item) choose(item.dataset);
  });
}

export function drawProjectMenu(): void {
  const { open, path } = state.projectContextMenu;
  if (!open) return;
  const isPinned = projectMeta(path).pinned;
  draw(
    html`${entry("pin", isPinned ? "ti-pinned-off" : "ti-pin", isPinned ? "project.unpin" : "project.pin")}
      ${entry("reveal", "ti-folder-open")} ${entry("archive", "ti-archive")}
      <div role="separator"></div>
      ${entry("remove", "ti-trash")}`,
    el.projectContextMenu,
  );
}

const entry = (action: ProjectAction, icon: string, text = `project.${action}`) =>
  html`<button
    type="button"
    role="menuitem"
    class=${action === "remove" ? "danger" : ""}
    data-project-action=${action}
  >
    <i class="ti ${icon}" aria-hidden="true"></i>${t(text)}
  </button>`;

const threadFolder = (sessionId: string): string => findSessionSummary(sessionId)?.workspacePath ?? "";

async function reveal(path: string): Promise<void> {
  if (path === "") return;
  const isShown = await corvantaApi.revealWorkspaceInExplorer(path).catch(() => false);
  if (!isShown) showToast(t("failedRevealWorkspace"), "danger");
}

async function copy(text: string): Promise<void> {
  if (await copyToClipboard(text)) showToast(t("thread.copied"), "positive");
  else showToast(t("thread.copyFailed"), "danger");
}
