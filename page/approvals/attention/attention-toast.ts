/*
 * Shows one message at a time in `root` and hides it again after a timeout. Every `show` redraws
 * the element and restarts the full countdown. Pointer and focus events fill or empty `holds`, and
 * after each of them the countdown is stopped and started again only if nothing holds it. The time
 * left is kept in `remainingMs` between runs, so a pause doesn't lose or add time.
 */
import { render as draw, html } from "lit-html";
import type { TaskAttentionNavigation, TaskAttentionRecord } from "../../../shared/attention/records.ts";
import { icon } from "../../controls/icon.ts";
import { actionLabel, attentionIcon, displayCopy } from "./display-copy.ts";
import { t } from "./texts.ts";

export const TOAST_TIMEOUT_MS = 8000;

export interface ToastContent {
  navigation: TaskAttentionNavigation;
  /** Absent when the page holds no record of that id. */
  record: TaskAttentionRecord | undefined;
  place: string;
  /** Takes the place of the record's message. */
  message?: string;
  /** The target is gone, so the toast leads nowhere. */
  isFinal?: boolean;
}

/** One toast at a time. Its countdown rests while the pointer or the focus is in it. */
export function createAttentionToast(root: HTMLElement, open: (id: string) => void, signal: AbortSignal) {
  let navigation: TaskAttentionNavigation | null = null;
  let version = 0;
  // What was left when the countdown last stopped; while one runs, the time since `startedAt` is
  // not yet taken off.
  let remainingMs = 0;
  let countdown: { startedAt: number; timer: ReturnType<typeof setTimeout> } | null = null;
  const holds = new Set<"pointer" | "focus">();

  function stopCountdown(): void {
    if (!countdown) return;
    clearTimeout(countdown.timer);
    remainingMs = Math.max(0, remainingMs - (Date.now() - countdown.startedAt));
    countdown = null;
  }

  // Stopping first means there is never more than one timer, however often this is called. Stopped
  // after 7900 of 8000 ms, the next run gets 100.
  function syncCountdown(): void {
    stopCountdown();
    if (!root.hidden && holds.size === 0) countdown = { startedAt: Date.now(), timer: setTimeout(hide, remainingMs) };
  }

  function show(content: ToastContent): void {
    version++;
    // Has to come before the reset: it takes the old toast's elapsed time off `remainingMs`, which
    // would otherwise shorten the new toast.
    stopCountdown();
    remainingMs = TOAST_TIMEOUT_MS;
    // A final toast leaves this null, so `hideFor` doesn't match its record.
    navigation = content.isFinal ? null : content.navigation;
    drawContent(content);
    root.hidden = false;
    syncCountdown();
  }

  function drawContent({ navigation: { id, target }, record, place, message, isFinal }: ToastContent): void {
    const isApproval = target.kind === "thread-approval";
    const status = record?.status ?? (isApproval ? "approval-required" : "succeeded");
    const copy = record
      ? displayCopy(record)
      : { title: t(isApproval ? "approvalTitle" : "taskEnded"), message: t("seeDetails") };
    Object.assign(root.dataset, { status, brand: isApproval ? "approval" : "media" });
    draw(
      html`<i class=${attentionIcon(target, status)} aria-hidden="true"></i>
        <p class="attention-words"><strong>${copy.title}</strong><span>${message ?? copy.message}</span><small>${place}</small></p>
        <button type="button" class="button small" ?hidden=${isFinal} @click=${() => open(id)}>${actionLabel(target)}</button>
        <button type="button" class="icon-button small" aria-label=${t("closeToast")} data-tooltip=${t("closeToast")} @click=${hide}>
          ${icon("x")}
        </button>`,
      root,
    );
  }

  function hide(): void {
    version++;
    navigation = null;
    // Blurring sends `focusout` at once, while `root` is still shown, and that can start the
    // countdown again. This is why `stopCountdown` comes last here.
    if (root.contains(document.activeElement)) (document.activeElement as HTMLElement).blur();
    root.hidden = true;
    // A hold left over from this toast would keep the next one from timing out.
    holds.clear();
    stopCountdown();
  }

  const holdBetween = (reason: "pointer" | "focus", begin: string, end: string) => {
    const follow = ({ type }: Event) => {
      if (type === begin) holds.add(reason);
      else holds.delete(reason);
      syncCountdown();
    };
    for (const type of [begin, end]) root.addEventListener(type, follow, { signal });
  };
  holdBetween("pointer", "pointerenter", "pointerleave");
  holdBetween("focus", "focusin", "focusout");

  return {
    show,
    hide,
    /** Hides the toast if it leads to this record. */
    hideFor(id: string): void {
      if (navigation?.id === id) hide();
    },
    navigation: () => navigation,
    /** Rises whenever the toast is shown or hidden. */
    version: () => version,
  };
}
