/*
 * Draws one row of the list from the session's summary, its stored marks and the thread that is
 * currently marked. It attaches no listeners: `data-control` and `data-thread-id` lead the tree's
 * click handlers to the thread, and `data-workspace-path` lets dragging keep a thread within its
 * workspace. A change shows only when the list is drawn again.
 */
import { html, type TemplateResult } from "lit-html";
import { classMap } from "lit-html/directives/class-map.js";
import type { RecentSessionSummary } from "../../../../shared/session/recent-session.ts";
import { formatSessionTime } from "../../../texts/session-time.ts";
import { listedThreadTitle, orderedInStudio } from "../arrange/thread-labels.ts";
import { threadMeta } from "../marks-store.ts";
import { t } from "../texts.ts";
import { indicatorMark, threadIndicator } from "./indicators.ts";
import { markedThreadId } from "./thread-opening.ts";

/** A thread of the list. The click handler of the list finds its controls by `data-control`. */
export function createSidebarThreadButton(
  session: RecentSessionSummary,
  workspacePath: string,
  showConversationIcon = false,
): TemplateResult {
  // The marks may be missing for a thread, and each then counts as false.
  const { pinned = false, archived = false, unread = false } = threadMeta(session.id);
  const indicator = threadIndicator(session);
  const active = session.id === markedThreadId();
  const running = indicator === "running";
  const warning = indicator === "warning";
  const order = orderedInStudio(session);
  const origin = order ? "ti ti-photo" : showConversationIcon && "ti ti-message-circle";
  // The pin goes before the icon of origin. Unpinned, a thread with an order gets the photo,
  // another one the message icon if the caller asks for it, else none.
  const icon = pinned ? "ri-pushpin-fill" : origin;
  const pinLabel = pinned ? t("sidebar.unpin") : t("sidebar.pin");
  // Two marks can stand side by side: the first is the indicator unless that is "unread", the
  // second the unread dot. A running unread thread shows spinner and dot, a merely unread one a
  // single dot, and a warning leaves the dot out. The title sits in an inner span because its full
  // width is measured on the children of `.row-title`.
  return html`<div
    class=${classMap({ "thread-row": true, active, archived, running, unread, warning })}
    draggable="true"
    data-thread-id=${session.id}
    data-workspace-path=${workspacePath}
  >
    <button type="button" class="row-main" data-control="open-thread" aria-current=${active}>
      ${icon ? html`<i class=${icon} aria-hidden="true"></i>` : null}
      <span class="row-title"
        ><span>${order ? html`<span class="unseen">Corvanta-Vidora · </span>${order}` : listedThreadTitle(session)}</span></span
      >
      ${indicator && indicator !== "unread" ? indicatorMark(indicator) : null}
      ${unread && !warning ? indicatorMark("unread") : null}
      <time class="aside" datetime=${session.updatedAt}>${formatSessionTime(session.updatedAt)}</time>
    </button>
    <button
      type="button"
      class="row-tool ti ti-dots"
      data-control="thread-menu"
      data-thread-menu-trigger
      aria-haspopup="menu"
      aria-label=${t("sidebar.moreActions")}
      data-tooltip=${t("sidebar.moreActions")}
    ></button>
    <button
      type="button"
      class="row-tool ${pinned ? "ri-pushpin-fill" : "ri-pushpin-line"}"
      data-control="pin-thread"
      aria-pressed=${pinned}
      aria-label=${pinLabel}
      data-tooltip=${pinLabel}
    ></button>
  </div>`;
}
