import type { TaskAttentionSnapshot } from "../../../../shared/attention/records.ts";
import { countLabel } from "../../../../shared/attention/wording.ts";
import { t } from "../texts.ts";

const dots = [
  ["image", "imageUnreadCount"],
  ["image-result", "imageUnreadCount"],
  ["video", "videoUnreadCount"],
  ["video-result", "videoUnreadCount"],
] as const;

/** The unread dots on the prompt studio's tabs, which exist once the studio has been opened. */
export function renderStudioDots(snapshot: TaskAttentionSnapshot): void {
  for (const [name, count] of dots) {
    const dot = document.getElementById(`prompt-corvanta-${name}-attention-count`);
    if (!dot) continue;
    const unread = snapshot[count];
    dot.hidden = unread === 0;
    // Without results to tell of, its own text names the tab.
    const tab = dot.closest("button");
    const label = tab?.textContent?.trim() ?? "";
    if (unread === 0) tab?.removeAttribute("aria-label");
    else tab?.setAttribute("aria-label", t("unreadTab", { label, count: countLabel(unread) }));
  }
}
