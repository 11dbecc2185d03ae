import { render as draw, html } from "lit-html";
import { el } from "../../elements.ts";
import { state } from "../../state.ts";
import { projectMeta, threadMeta } from "../marks-store.ts";
import { t } from "../texts.ts";

export type ThreadAction =
  "pin" | "archive" | "unread" | "rename" | "delete" | "reveal" | "copy-workdir" | "copy-session-id";
export type ProjectAction = "pin" | "reveal" | "archive" | "remove";

/** Fills the menus that are open. A thread has the same one in the sidebar and in the title bar. */
export function drawContextMenus(): void {
  const { topbarMenuOpen, threadContextMenu, projectContextMenu } = state;
  if (topbarMenuOpen) draw(threadMenu(state.activeSessionId), el.topbarMenu);
  if (threadContextMenu.open) draw(threadMenu(threadContextMenu.sessionId), el.threadContextMenu);
  if (projectContextMenu.open) draw(projectMenu(projectContextMenu.path), el.projectContextMenu);
}

function threadMenu(sessionId: string | null) {
  const { pinned, archived, unread } = threadMeta(sessionId ?? "");
  return html`
    ${entry("thread.rename", "pencil")} ${entry(pinned ? "thread.pin.undo" : "thread.pin", pinned ? "pinned-off" : "pin")}
    ${entry(unread ? "thread.unread.undo" : "thread.unread", unread ? "mail-opened" : "mail")} ${entry(archived ? "thread.archive.undo" : "thread.archive", "archive")}
    <div role="separator"></div>
    ${entry("thread.reveal", "folder-open")} ${entry("thread.copy-workdir", "copy")}
    ${entry("thread.copy-session-id", "hash")}
    <div role="separator"></div>
    ${entry("thread.delete", "trash")}
  `;
}

function projectMenu(path: string) {
  const { pinned } = projectMeta(path);
  return html`
    ${entry(pinned ? "project.pin.undo" : "project.pin", pinned ? "pinned-off" : "pin")} ${entry("project.reveal", "folder-open")}
    ${entry("project.archive", "archive")}
    <div role="separator"></div>
    ${entry("project.remove", "trash")}
  `;
}

/** `key` names the entry's text: "thread.pin", or "thread.pin.undo" for the entry that takes the mark away again. */
function entry(key: Parameters<typeof t>[0], icon: string) {
  const action = key.split(".")[1];
  return html`<button
    type="button"
    role="menuitem"
    class=${action === "delete" || action === "remove" ? "danger" : ""}
    data-action=${action}
  >
    <i class="ti ti-${icon}" aria-hidden="true"></i>${t(key)}
  </button>`;
}
