import { render as draw, html } from "lit-html";
import { t } from "../../../texts/texts.ts";
import { el } from "../../elements.ts";
import { state } from "../../state.ts";
import { projectMeta, threadMeta } from "../marks-store.ts";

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
    ${threadEntry("rename", "pencil")} ${threadEntry("pin", pinned ? "pinned-off" : "pin", pinned)}
    ${threadEntry("unread", unread ? "mail-opened" : "mail", unread)} ${threadEntry("archive", "archive", archived)}
    <div role="separator"></div>
    ${threadEntry("reveal", "folder-open")} ${threadEntry("copy-workdir", "copy")}
    ${threadEntry("copy-session-id", "hash")}
    <div role="separator"></div>
    ${threadEntry("delete", "trash")}
  `;
}

function projectMenu(path: string) {
  const { pinned } = projectMeta(path);
  return html`
    ${projectEntry("pin", pinned ? "pinned-off" : "pin", pinned)} ${projectEntry("reveal", "folder-open")}
    ${projectEntry("archive", "archive")}
    <div role="separator"></div>
    ${projectEntry("remove", "trash")}
  `;
}

const threadEntry = (action: ThreadAction, icon: string, isMarked = false) => entry("thread", action, icon, isMarked);
const projectEntry = (action: ProjectAction, icon: string, isMarked = false) =>
  entry("project", action, icon, isMarked);

/** An entry that takes a mark away again has a text of its own. */
function entry(subject: string, action: string, icon: string, isMarked: boolean) {
  return html`<button
    type="button"
    role="menuitem"
    class=${action === "delete" || action === "remove" ? "danger" : ""}
    data-action=${action}
  >
    <i class="ti ti-${icon}" aria-hidden="true"></i>${t(`${subject}.${action}${isMarked ? ".undo" : ""}`)}
  </button>`;
}
