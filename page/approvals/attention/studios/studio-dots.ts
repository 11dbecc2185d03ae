import type { TaskAttentionSnapshot } from "../../../../shared/attention/records.ts";
import { countLabel } from "../../../../shared/attention/wording.ts";
import { t } from "../texts.ts";

const dots = [
  { name: "image", label: "imageTab", count: "imageUnreadCount" },
  { name: "image-result", label: "resultTab", count: "imageUnreadCount" },
  { name: "video", label: "videoTab", count: "videoUnreadCount" },
  { name: "video-result", label: "resultTab", count: "videoUnreadCount" },
] as const;

/** The unread dots on the prompt studio's tabs, which exist once the studio has been opened. */
export function renderStudioDots(snapshot: TaskAttentionSnapshot): void {
  for (const { name, label, count } of dots) {
    const dot = document.getElementById(`prompt-corvanta-${name}-attention-count`);
    if (!dot) continue;
    const unread = snapshot[count];
    dot.hidden = unread === 0;
    const text = unread === 0 ? t(label) : t("unreadTab", { label: t(label), count: countLabel(unread) });
    dot.closest("button")?.setAttribute("aria-label", text);
  }
}
