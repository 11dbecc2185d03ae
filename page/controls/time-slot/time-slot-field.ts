// A time of day from a grid of half hours, with or without a date. Its value is in a hidden input of the form.
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { defineTexts } from "../../texts/texts.ts";
import { icon } from "../icon.ts";
import {
  choicesOf,
  closeTimeSlotPopover,
  handlePopoverKey,
  isPopoverOpen,
  openTimeSlotPopover,
  triggerOf,
} from "./slot-popover.ts";
import "./time-slot-field.css";

const t = defineTexts({
  date: { "zh-CN": "{name}日期", "en-US": "{name}: date" },
  time: { "zh-CN": "{name}时间", "en-US": "{name}: time" },
  choices: { "zh-CN": "{name}时间选项", "en-US": "{name}: times" },
  unset: { "zh-CN": "未设置", "en-US": "Not set" },
  choose: { "zh-CN": "选择时间", "en-US": "Choose a time" },
  clear: { "zh-CN": "清除", "en-US": "Clear" },
  current: { "zh-CN": "当前 {time}", "en-US": "Currently {time}" },
});

/**
 * The shift gives the hour and the odd slots give the half: slot 19 is "09:30", and the last one,
 * 47, is "23:30".
 */
const HALF_HOUR_TIME_SLOTS = Array.from(
  { length: 48 },
  (_, slot) => `${String(slot >> 1).padStart(2, "0")}:${slot % 2 ? "30" : "00"}`,
);

export interface TimeSlotField {
  mode: "datetime" | "time";
  /** "YYYY-MM-DDTHH:MM" or "HH:MM", or an entry that `readTimeSlotEntry` returned. Every render shows this value. */
  value?: string | null | undefined;
  /**
   * Without a name the form doesn't submit the hidden input, and `focusTimeSlotField` can't find
   * the field.
   */
  name?: string;
  label?: string;
  /** The base of the controls' accessible names. */
  ariaLabel: string;
  className?: string;
  disabled?: boolean;
  required?: boolean;
  error?: string | undefined;
  errorId?: string;
  /** Called after every edit, also one that leaves the value empty. The form gets events only when the value changes. */
  onChange?(field: HTMLElement, value: string): void;
}

/**
 * Both patterns put the date in group 1 and the time in group 2, so that `splitValue` can take
 * them apart alike; the empty first group of `time` holds the date's place. Each half of a
 * `datetime` may be absent, since "2026-03-09T" and "T09:00" are entries that come back at the
 * next render. Seconds or a zone make the match fail.
 */
const patterns = {
  time: /^()((?:[01]\d|2[0-3]):[0-5]\d)$/,
  datetime: /^(\d{4}-\d\d-\d\d)?T((?:[01]\d|2[0-3]):[0-5]\d)?$/,
};

/**
 * A value that doesn't fit the mode's pattern, such as "24:00", gives two empty parts and so shows
 * as unset. The digits of the date are checked for their shape alone, not against the calendar.
 */
function splitValue({ mode, value }: TimeSlotField): { date: string; time: string } {
  const [, date = "", time = ""] = patterns[mode].exec(value?.trim() ?? "") ?? [];
  return { date, time };
}

/**
 * A date without a time, or the reverse, joins to an empty value, so the form can't submit half a
 * moment.
 */
function joinValue(mode: TimeSlotField["mode"], date: string, time: string): string {
  if (mode === "time") return time;
  return date && time ? `${date}T${time}` : "";
}

/**
 * `currentTarget` is set while the event is being dispatched, so a handler has to call this before
 * anything asynchronous.
 */
const fieldOf = (event: Event) => (event.currentTarget as Element).closest<HTMLElement>("[data-time-slot-field]")!;
/**
 * Null in `time` mode, which draws no date input.
 */
const dateInputOf = (field: Element) => field.querySelector<HTMLInputElement>("[data-time-slot-date]");
const valueInputOf = (field: Element) => field.querySelector<HTMLInputElement>("[data-time-slot-value]")!;

/** The field's value, which is empty until every part is set. */
export const readTimeSlotFieldValue = (field: Element): string => valueInputOf(field).value;

/**
 * Like the value, but a half-filled field returns its half ("2026-03-09T" or "T09:00"), so that its owner can keep it
 * across renders and refuse to save it. A field that the user has cleared is empty, whatever date it still shows.
 */
export function readTimeSlotEntry(field: HTMLElement): string {
  const date = dateInputOf(field);
  const time = triggerOf(field).dataset.timeValue;
  // A date typed in part has an empty `value` but sets `badInput`. It counts as begun, so the
  // entry is then at least "T" and the owner can tell it from an untouched field. In `time` mode
  // `date` is null, and the entry is the plain value.
  const isBegun = date && (date.value || date.validity.badInput || time);
  return isBegun && !("timeSlotCleared" in field.dataset) ? `${date.value}T${time}` : readTimeSlotFieldValue(field);
}

/**
 * The selector takes the first match in the markup: the date input for `datetime`, the trigger for
 * `time`. The hidden input stands after both.
 */
export function focusTimeSlotField(root: Element, name: string): void {
  root.querySelector<HTMLElement>(`[data-time-slot-name="${CSS.escape(name)}"] :is(input, button)`)?.focus();
}

export function renderTimeSlotField(options: TimeSlotField): TemplateResult {
  const { mode, name, label, ariaLabel, disabled = false, required = false } = options;
  const { date, time } = splitValue(options);
  const error = options.error?.trim();
  const invalid = error ? "true" : nothing;
  // The reference is left out unless there is both an error and an id, since the paragraph that it
  // names is drawn for an error alone.
  const describedBy = (error && options.errorId) || nothing;
  const choose = (event: Event, chosen: string) => chooseTimeSlot(fieldOf(event), chosen, options);

  function changeDate(event: Event): void {
    // Clearing leaves the date on show but makes it count for nothing. An edit of the date ends
    // that state, so that the shown date is part of the entry again.
    delete fieldOf(event).dataset.timeSlotCleared;
    syncTimeSlotField(fieldOf(event), options);
  }

  /** A date input fires no event while only some of its segments are filled. */
  function noticePartialDate(event: Event): void {
    // `data-partial` remembers the last `badInput` that was seen. Only a keyup at which the two
    // differ flips it and reports a change, so typing on within a half-filled date doesn't call
    // `onChange` at every key.
    const input = event.currentTarget as HTMLInputElement;
    if (input.validity.badInput === input.hasAttribute("data-partial")) return;
    input.toggleAttribute("data-partial");
    changeDate(event);
  }

  // The handlers write to the DOM themselves, behind lit's back. `live` therefore compares with
  // what the DOM holds instead of with the last rendered value; otherwise a render with an
  // unchanged value would leave the user's edit standing.
  return html`<div
    class="field time-slot-field ${options.className ?? ""} ${error ? "invalid" : ""}"
    data-time-slot-field
    data-time-slot-mode=${mode}
    data-time-slot-name=${name ?? nothing}
    @focusout=${closeWhenLeft}
  >
    ${label ? html`<span class="label">${label}</span>` : nothing}
    <div class="time-slot-controls">
      ${
        mode === "datetime"
          ? html`<input type="date" class="input" max="9999-12-31" data-time-slot-date
              aria-label=${t("date", { name: ariaLabel })} aria-invalid=${invalid} aria-describedby=${describedBy}
              .value=${live(date)} ?disabled=${disabled} ?required=${required} ?data-empty=${!date} @input=${changeDate} @keyup=${noticePartialDate} />`
          : nothing
      }
      <button type="button" class="input" role="combobox" data-time-slot-trigger data-time-value=${live(time)}
        aria-label=${t("time", { name: ariaLabel })} aria-haspopup="listbox" aria-expanded="false"
        aria-required=${required} aria-invalid=${invalid} aria-describedby=${describedBy}
        ?disabled=${disabled} @click=${togglePopover} @keydown=${openAtArrow}>
        <span data-time-slot-display .textContent=${live(time || t("unset"))}></span>${icon("clock")}
      </button>
    </div>
    <div class="menu time-slot-popover" popover tabindex="-1" data-time-slot-popover
      @beforetoggle=${announceToggle} @keydown=${(event: KeyboardEvent) => handlePopoverKey(fieldOf(event), event)}>
      <header>
        ${t("choose")}
        <button type="button" class="button quiet small" data-time-slot-clear ?disabled=${disabled}
          @click=${(event: Event) => choose(event, "")}>${t("clear")}</button>
      </header>
      <div role="listbox" tabindex="-1" aria-label=${t("choices", { name: ariaLabel })}>${renderTimeChoices(time, choose)}</div>
    </div>
    <input type="hidden" data-time-slot-value name=${name ?? nothing} .value=${live(joinValue(mode, date, time))} ?disabled=${disabled} />
    ${error ? html`<p class="error" id=${options.errorId ?? nothing} role="alert">${error}</p>` : nothing}
  </div>`;
}

/**
 * A time off the grid, such as "09:10", gets a row of its own above the 48 slots, so that the list
 * has a selected choice for it. Its text differs from its slot, and that sets
 * `data-time-slot-off-slot`.
 */
function renderTimeChoices(time: string, choose: (event: Event, time: string) => void): unknown {
  const choice = (slot: string, text: string) =>
    html`<button type="button" role="option" tabindex="-1" data-time-slot-choice ?data-time-slot-off-slot=${slot !== text}
      data-time-value=${slot} aria-selected=${live(String(slot === time))} @click=${(event: Event) => choose(event, slot)}>${text}</button>`;
  return [
    time && !HALF_HOUR_TIME_SLOTS.includes(time) ? choice(time, t("current", { time })) : nothing,
    HALF_HOUR_TIME_SLOTS.map((slot) => choice(slot, slot)),
  ];
}

/**
 * An empty `time` means clearing. The trigger's `data-time-value` has to be written before
 * `syncTimeSlotField`, which reads the time from there. The date input is left alone, and the
 * cleared mark makes `readTimeSlotEntry` pass over it.
 */
function chooseTimeSlot(field: HTMLElement, time: string, options: TimeSlotField): void {
  triggerOf(field).dataset.timeValue = time;
  field.querySelector("[data-time-slot-display]")!.textContent = time || t("unset");
  field.toggleAttribute("data-time-slot-cleared", time === "");
  for (const choice of choicesOf(field)) choice.ariaSelected = String(choice.dataset.timeValue === time);
  closeTimeSlotPopover(field, true);
  syncTimeSlotField(field, options);
}

/**
 * The old value has to be compared before it is overwritten, and the new one stands in the input
 * before `onChange` runs, so a callback that reads the field finds it. Choosing 09:00 without a
 * date leaves the value empty: `onChange` gets "", and the form gets no event. Setting `value` by
 * script fires nothing, hence the events made here.
 */
function syncTimeSlotField(field: HTMLElement, { mode, onChange }: TimeSlotField): void {
  const input = valueInputOf(field);
  const value = joinValue(mode, dateInputOf(field)?.value ?? "", triggerOf(field).dataset.timeValue ?? "");
  const hasChanged = value !== input.value;
  input.value = value;
  onChange?.(field, value);
  if (hasChanged) for (const type of ["input", "change"]) input.dispatchEvent(new Event(type, { bubbles: true }));
}

function togglePopover(event: Event): void {
  // The browser's own toggle would follow and undo this one.
  event.preventDefault();
  const field = fieldOf(event);
  if (isPopoverOpen(field)) closeTimeSlotPopover(field, false);
  else openTimeSlotPopover(field);
}

/**
 * Enter and Space reach `togglePopover` as clicks of the button, so the arrow is the one key to
 * handle here. While an input method composes, the key belongs to that.
 */
function openAtArrow(event: KeyboardEvent): void {
  if (event.key !== "ArrowDown" || event.isComposing) return;
  event.preventDefault();
  openTimeSlotPopover(fieldOf(event));
}

/**
 * This also hears the closings that the browser does by itself. The template's `aria-expanded` is
 * static text, so a later render doesn't reset what is set here.
 */
function announceToggle(event: ToggleEvent): void {
  triggerOf(fieldOf(event)).ariaExpanded = String(event.newState === "open");
}

/** The browser closes the popover at a press elsewhere, but not when Tab leaves it. */
function closeWhenLeft(event: FocusEvent): void {
  // The popover is a descendant of the field, so focus that moves from the trigger into the list
  // stays inside. `relatedTarget` is null when the whole window loses the focus, and the popover
  // then stays open.
  const field = fieldOf(event);
  if (event.relatedTarget instanceof Node && !field.contains(event.relatedTarget)) closeTimeSlotPopover(field, false);
}
