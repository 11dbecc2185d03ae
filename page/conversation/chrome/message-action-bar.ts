/*
 * Builds the footer under a reply and closes its menus from outside. Both copy buttons carry their
 * text in data-copy-text and go through the same copy routine, which reports into one shared
 * feedback text and one timer. The latest result therefore replaces an earlier one.
 */
import { defineTexts } from "../../texts/texts.ts";
import { button, element, icon, labelled } from "../element.ts";

const t = defineTexts({
  copy: { "zh-CN": "复制回复", "en-US": "Copy reply" },
  copied: { "zh-CN": "复制成功", "en-US": "Copied" },
  copyFailed: { "zh-CN": "复制失败，请重试", "en-US": "Copy failed. Try again." },
  more: { "zh-CN": "更多操作", "en-US": "More actions" },
  copyTurn: { "zh-CN": "复制本轮内容", "en-US": "Copy this turn" },
});

export const COPY_FEEDBACK_MS = 1600;

export interface MessageActionBarOptions {
  text: string;
  /** All of the turn; `text` by default. */
  transcript?: string;
  /**
   * Shown as given; the bar doesn't shorten it.
   */
  timestamp: string;
  /** Fails, or resolves to false, when the text wasn't copied. */
  copy(text: string): Promise<unknown>;
}

/** The footer of a reply: copy, more actions and the time. */
export function createMessageActionBar({
  text,
  transcript = text,
  timestamp,
  copy,
}: MessageActionBarOptions): HTMLElement {
  const copyIcon = icon("ri-file-copy-line");
  const copyReply = button(
    { class: "message-copy icon-button small", "data-copy-text": text, ...labelled(t("copy")) },
    copyIcon,
  );
  const copyTurn = button(
    { class: "message-copy-turn", role: "menuitem", "data-copy-turn": true, "data-copy-text": transcript },
    icon("ri-chat-quote-line"),
    t("copyTurn"),
  );
  // The status role lets screen readers announce the text when it changes, so the element stays in
  // place while empty.
  const feedback = element("span", { class: "message-copy-feedback", role: "status" });
  const more = element(
    "details",
    "message-more-actions",
    element("summary", { class: "icon-button small", ...labelled(t("more")) }, icon("ri-more-line")),
    element("div", { class: "message-more-menu menu", role: "menu" }, copyTurn),
  );
  let reset: ReturnType<typeof setTimeout> | undefined;

  function report(copied: boolean): void {
    // Without this, the timer of an earlier copy would wipe the new message too soon.
    clearTimeout(reset);
    // The reply button's icon also shows the result of copying the turn, and a failure takes away
    // a check mark still standing.
    copyIcon.className = copied ? "ri-check-line" : "ri-file-copy-line";
    feedback.textContent = t(copied ? "copied" : "copyFailed");
    reset = setTimeout(() => {
      copyIcon.className = "ri-file-copy-line";
      feedback.textContent = "";
    }, COPY_FEEDBACK_MS);
  }

  async function copyFrom(source: HTMLButtonElement): Promise<void> {
    // A disabled button would lose the keyboard's focus.
    if (source.ariaDisabled) return;
    // Set before the wait, so a second click on the same button during a copy does nothing. The
    // other button stays usable.
    source.ariaDisabled = "true";
    // Only false or a rejection counts as failure; a copy that resolves to undefined has
    // succeeded.
    report((await copy(source.dataset.copyText ?? "").catch(() => false)) !== false);
    source.ariaDisabled = null;
    // The menu closes after a failure too, as the message stands outside it.
    if (source === copyTurn) more.open = false;
  }

  for (const source of [copyReply, copyTurn]) source.addEventListener("click", () => copyFrom(source));
  return element(
    "footer",
    "message-actions",
    copyReply,
    feedback,
    more,
    element("time", "message-action-time", timestamp),
  );
}

/** "10:03" of "2026-01-05 10:03:04"; a label without a clock time stays whole. */
export const clockTimeOf = (label: string): string => /\b(\d{1,2}:\d{2})(?::\d{2})?\b/.exec(label)?.[1] ?? label;

/** Closes the open menus of action bars, except one that holds the given element. */
export function closeMoreActions(root: Element, except?: Element): void {
  for (const menu of root.querySelectorAll<HTMLDetailsElement>(".message-more-actions[open]")) {
    if (except && menu.contains(except)) continue;
    // Focus moves to the summary first, since closing would hide the focused item.
    if (menu.contains(document.activeElement)) menu.querySelector("summary")?.focus();
    menu.open = false;
  }
}
