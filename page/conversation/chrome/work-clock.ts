// The row that says what a turn is doing, and for how long.
import { defineTexts } from "../../texts/texts.ts";
import { element, setAttribute, setText } from "../element.ts";
import { createGlyphs } from "./activity-text.ts";

/**
 * Each key doubles as a WorkStatus value and as the name of its text, so adding a status here
 * widens the type and supplies its words in one step.
 */
const words = {
  running: { "zh-CN": "正在工作", "en-US": "Working" },
  settling: { "zh-CN": "正在整理回复", "en-US": "Finishing reply" },
  authorization: { "zh-CN": "等待用户授权", "en-US": "Waiting for authorization" },
  browser: { "zh-CN": "等待你在浏览器中授权", "en-US": "Waiting for you in the browser" },
  retrying: { "zh-CN": "模型服务暂时不可用，稍后自动重试", "en-US": "The model isn't available. Trying again soon" },
  approval: { "zh-CN": "等待确认", "en-US": "Waiting for confirmation" },
  paused: { "zh-CN": "已暂停", "en-US": "Paused" },
  stopped: { "zh-CN": "已停止", "en-US": "Stopped" },
  completed: { "zh-CN": "已工作", "en-US": "Worked for" },
  failed: { "zh-CN": "执行失败", "en-US": "Failed" },
  cancelled: { "zh-CN": "已取消", "en-US": "Cancelled" },
};

const t = defineTexts({
  ...words,
  minutes: { "zh-CN": "分", "en-US": "m" },
  seconds: { "zh-CN": "秒", "en-US": "s" },
});

export type WorkStatus = keyof typeof words;

/**
 * The names serve twice, as text keys for the unit and as the data-work-unit value that finds the
 * number. Minutes don't roll over into hours: 3725 seconds give 62 minutes and 5 seconds.
 */
const units = [
  ["minutes", (seconds: number) => Math.floor(seconds / 60)],
  ["seconds", (seconds: number) => seconds % 60],
] as const;

/** Changes the row in place: a tick touches only the digits that differ. */
export function updateTurnWorkStatus(row: HTMLElement, status: WorkStatus, elapsedMs: number): void {
  row.classList.toggle("turn-work-status", true);
  setAttribute(row, "data-work-state", status);
  setAttribute(row, "role", "status");
  // The status role would by itself announce changes politely; turning live announcements off
  // keeps a screen reader from speaking at every tick.
  setAttribute(row, "aria-live", "off");

  // The label may have moved into the button that folds the turn's work.
  const label = row.querySelector(".turn-work-label") ?? row.appendChild(createLabel());
  const word = label.querySelector(".turn-work-word")!;
  // Comparing the text first lets an unchanged word keep its glyph elements from one tick to the
  // next.
  if (word.textContent !== t(status)) word.replaceChildren(...createGlyphs(t(status), "turn-work-glyph"));

  // Part seconds are dropped and a negative elapsed time counts as zero, so 12,900 ms shows as 12.
  const seconds = Math.max(0, Math.floor(elapsedMs / 1000));
  const flips = status === "running" || status === "settling";
  // The time must stay the label's last element, because it is found by position here. At zero
  // seconds it shows for a running, settling or completed turn and is hidden for the others.
  setAttribute(label.lastElementChild!, "hidden", seconds === 0 && status !== "completed" && !flips);
  label.lastElementChild!.classList.toggle("under-a-minute", seconds < 60);
  for (const [unit, valueAt] of units) {
    const number = label.querySelector(`[data-work-unit="${unit}"]`)!;
    setText(number.nextElementSibling!, t(unit));
    // The second value is what the number read one second earlier. At 60 seconds the minutes go
    // from 0 to 1 and the seconds from 59 to 0; at zero both values are equal, so nothing flips.
    showNumber(number, valueAt(seconds), valueAt(Math.max(0, seconds - 1)), flips);
  }
}

function createLabel(): HTMLElement {
  const number = (unit: string) => element("span", { class: "turn-work-number", "data-work-unit": unit });
  // Each number is directly followed by its unit, since the update reaches the unit as the
  // number's next sibling.
  const time = element(
    "span",
    "turn-work-time",
    number("minutes"),
    element("span", "turn-work-unit"),
    element("span", "turn-work-time-space", " "),
    number("seconds"),
    element("span", "turn-work-unit"),
  );
  return element("span", "turn-work-label", element("span", "turn-work-word"), " ", time);
}

function showNumber(number: Element, value: number, previousValue: number, flips: boolean): void {
  const digits = [...String(value).padStart(2, "0")];
  const previous = String(previousValue).padStart(digits.length, "0");
  // Slots are rebuilt only when the count of digits changes, as when 99 minutes become 100; the
  // earlier value is then padded to 099 so that positions still line up.
  if (number.childElementCount !== digits.length) {
    number.replaceChildren(
      ...digits.map(() => element("span", "turn-work-digit", element("span", "turn-work-digit-face"))),
    );
  }
  for (const [position, digit] of digits.entries()) {
    const slot = number.children[position]!;
    setText(slot.firstElementChild!, digit);
    setAttribute(slot.firstElementChild!, "data-value", digit);
    setAttribute(slot, "data-previous", previous[position]);
    // Two names for one animation: only a change of name starts it again.
    const parity = Number(digit) % 2 === 1 ? "odd" : "even";
    // A digit that counts up by one changes parity, and so do 9 to 0 and 5 to 0. A digit equal to
    // its predecessor loses the attribute, and a second update within the same second writes
    // nothing.
    setAttribute(slot, "data-digit-flip", flips && digit !== previous[position] && parity);
  }
}
