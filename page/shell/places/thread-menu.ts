import { render as draw, html } from "lit-html";
import { el } from "../elements.ts";
import { findSessionSummary } from "../selectors.ts";
import { threadMeta } from "../sidebar/marks-store.ts";
import { state } from "../state.ts";
import { t } from "../texts.ts";

export type ThreadAction =
  "pin" | "archive" | "unread" | "rename" | "delete" | "reveal" | "copy-workdir" | "copy-session-id";

/** Fills the two menus of a thread, in the title bar and in the sidebar; their buttons carry `data-thread-action`. */
export function drawThreadMenus(): void {
  el.threadClearSearch.disabled = !findSessionSummary(state.activeSessionId);
  if (state.topbarMenuOpen) draw(threadMenu(state.activeSessionId), el.topbarMenu);
  if (state.threadContextMenu.open) draw(threadMenu(state.threadContextMenu.sessionId), el.threadContextMenu);
}

function threadMenu(sessionId: string | null) {
  const { pinned, archived, unread } = threadMeta(sessionId ?? "");
  return html`
    ${entry("rename", "ti-pencil")} ${entry("pin", pinned ? "ti-pinned-off" : "ti-pin", pinned)}
    ${entry("unread", unread ? "ti-mail-opened" : "ti-mail", unread)} ${entry("archive", "ti-archive", archived)}
    <div role="separator"></div>
    ${entry("reveal", "ti-folder-open")} ${entry("copy-workdir", "ti-copy")} ${entry("copy-session-id", "ti-hash")}
    <div role="separator"></div>
    ${entry("delete", "ti-trash")}
  `;
}

/** An entry that takes a mark away again has a text of its own. */
function entry(action: ThreadAction, icon: string, isMarked = false) {
  return html`<button
    type="button"
    role="menuitem"
    class=${action === "delete" ? "danger" : ""}
    data-thread-action=${action}
  >
    <i class="ti ${icon}" aria-hidden="true"></i>${t(`thread.${action}${isMarked ? ".undo" : ""}`)}
  </button>`;
}
