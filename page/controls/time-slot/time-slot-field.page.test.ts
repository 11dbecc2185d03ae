/*
 * Runs the time-slot field inside a real form, by keys and by pointer, and compares what the form
 * would submit with what the field shows; the popover's position is checked as plain arithmetic.
 */
import { html, render } from "lit-html";
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { positionTimeSlotPopover } from "./slot-popover.ts";
import { readTimeSlotEntry, renderTimeSlotField, type TimeSlotField } from "./time-slot-field.ts";
import "../../styles/tokens.css";
import "../controls.css";

afterEach(() => document.body.replaceChildren());

function show(options: Pick<TimeSlotField, "mode" | "value">) {
  const form = document.body.appendChild(document.createElement("form"));
  const changed = vi.fn();
  form.addEventListener(
    "change",
    ({ target }) => (target as HTMLInputElement).name && changed(new FormData(form).get("at")),
  );
  render(
    html`${renderTimeSlotField({ name: "at", ariaLabel: "开始", ...options })}<p style="margin-top: 400px">elsewhere</p>`,
    form,
  );
  return { changed, field: form.querySelector<HTMLElement>(".time-slot-field")!, trigger: page.getByRole("combobox") };
}

test("the grid is walked by keys, and a time between the slots is offered first", async () => {
  const { changed, trigger } = show({ mode: "time", value: "09:15" });
  await userEvent.keyboard("{Tab}{ArrowDown}{ArrowUp}");
  await expect.element(page.getByRole("option", { name: "当前 09:15" })).toHaveFocus();
  // End and ArrowDown both stop at the last choice; ArrowUp then goes back a row of four and
  // ArrowLeft one more.
  await userEvent.keyboard("{End}{ArrowDown}{ArrowUp}{ArrowLeft}{Enter}");
  expect(changed.mock.calls).toEqual([["21:00"]]);
  await expect.element(trigger).toHaveFocus();
  await userEvent.keyboard(" {Home}{Escape}");
  await expect.element(trigger).toHaveAttribute("aria-expanded", "false");
  await expect.element(trigger).toHaveTextContent("21:00");
});

test("a press on the trigger or elsewhere closes the grid", async () => {
  const { trigger } = show({ mode: "time", value: "" });
  // The trigger is the popover's source, so pressing it doesn't dismiss the grid first, which
  // would let the click open it again.
  for (const closer of [trigger, page.getByText("elsewhere")]) {
    await trigger.click();
    await expect.element(trigger).toHaveAttribute("aria-expanded", "true");
    await closer.click();
    await expect.element(trigger).toHaveAttribute("aria-expanded", "false");
  }
});

test("half a date and time is an entry but no value, and a cleared field is neither", async () => {
  const { changed, field, trigger } = show({ mode: "datetime", value: "" });
  await trigger.click();
  await page.getByRole("option", { name: "01:00" }).click();
  expect(readTimeSlotEntry(field)).toBe("T01:00");
  await page.getByLabelText("开始日期").fill("2026-03-09");
  await trigger.click();
  await page.getByRole("button", { name: "清除" }).click();
  expect(readTimeSlotEntry(field)).toBe("");
  // The time alone has recorded no change; the date completes the first value, and clearing gives
  // the second.
  expect(changed.mock.calls).toEqual([["2026-03-09T01:00"], [""]]);
});

// Row one: left 500 - 264 = 236, top 132 + 6 = 138. Row two: left -164 is raised to 8, and with
// only 168 below, top is 500 - 292 - 6 = 202. Row three: left is capped at 1000 - 264 - 8 = 728,
// and top -198 is raised to 8.
test.each([
  [{ top: 100, bottom: 132, right: 500 }, 700, { left: 236, top: 138 }],
  [{ top: 500, bottom: 532, right: 100 }, 700, { left: 8, top: 202 }],
  [{ top: 100, bottom: 132, right: 999 }, 300, { left: 728, top: 8 }],
])("the grid stays in the window", (trigger, height, place) => {
  expect(positionTimeSlotPopover(trigger, { width: 1000, height })).toEqual(place);
});
