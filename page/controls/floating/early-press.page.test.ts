/*
 * Checks which presses a card takes just after it has come up, and when it takes them again. The
 * card and the text field are built anew for each test, as `holdEarlyPresses` leaves its listeners
 * on the place it is given. Time is steered in two ways: a faked clock decides when the hold's
 * frames and timers run, and keys carry time stamps of their own.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { holdSecondClicks } from "./double-click.ts";
import { holdEarlyPresses } from "./early-press.ts";

const answer = vi.fn();
let field: HTMLTextAreaElement;
let card: HTMLElement;

/** Until then, the card waits for its first frame, and so stays unread however slow the machine is. */
async function readable(): Promise<void> {
  // Lets the two faked frames pass that the hold waits for. Its timeout then runs in real time,
  // hence the poll.
  await vi.advanceTimersByTimeAsync(100);
  await expect.poll(() => card.ariaDisabled).toBeNull();
}

function holdClock(...more: ("setTimeout" | "performance")[]): void {
  // With frames alone faked, the hold can't end before the test moves the clock. The tests that
  // name `setTimeout` and `performance` too get a wholly steered timeline.
  vi.useFakeTimers({ toFake: ["requestAnimationFrame", ...more] });
  onTestFinished(() => void vi.useRealTimers());
}

/** Whether a control gets a key that is pressed at that time. */
function takes(control: Element, key: string, timeStamp: number): boolean {
  const event = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
  // The result is false if a listener has refused the key.
  return control.dispatchEvent(Object.defineProperty(event, "timeStamp", { value: timeStamp }));
}

/** A text field below a card with two buttons. */
beforeEach(() => {
  document.body.replaceChildren();
  answer.mockClear();
  card = document.body.appendChild(document.createElement("section"));
  for (const name of ["deny", "allow"]) {
    card.append(Object.assign(document.createElement("button"), { textContent: name, onclick: () => answer(name) }));
  }
  field = document.body.appendChild(document.createElement("textarea"));
  field.focus();
});

test("an early press of the pointer leaves the focus in the text", async () => {
  holdClock();
  holdEarlyPresses(card)("comes up");
  // A detail of 0 would pass as a click made by a program. Preventing the mousedown is what keeps
  // the focus where it is.
  const press = new MouseEvent("mousedown", { bubbles: true, cancelable: true, detail: 1 });
  expect(card.lastElementChild!.dispatchEvent(press)).toBe(false);
  await readable();
  await userEvent.click(card.lastElementChild!);
  expect(answer.mock.calls).toEqual([["allow"]]);
});

test("an early key changes nothing, and the next button is as near as ever", async () => {
  holdClock();
  holdEarlyPresses(card)("comes up");
  // Tab isn't held back, so the focus moves to "allow", but Enter is refused and renews the hold.
  // The next Shift+Tab therefore goes on to "deny".
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}{Enter}");
  expect([document.activeElement?.textContent, answer.mock.calls]).toEqual(["allow", []]);
  await readable();
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}{Enter}");
  expect(answer.mock.calls).toEqual([["deny"]]);
});

test.each([
  ["a text", false, [..."so on", " ", "Enter"]],
  ["a walk with the arrows", true, ["Home", "ArrowDown", "Enter"]],
  ["a press with Shift", true, ["Shift", "Enter"]],
])("of %s, a button takes the last key: %s", (_, isTaken, keys) => {
  holdEarlyPresses(card);
  // Nothing has been shown here, so what decides is the typing rule. In the text, "n" comes at
  // 1800 and Enter at 2700, within its 1000 ms; names such as "Home" or "Shift" aren't single
  // characters and don't count as typing.
  const taken = keys.map((key, index) => takes(card.firstElementChild!, key, index * 450));
  expect(taken.at(-1)).toBe(isTaken);
});

test("keys that are pressed on answer nothing until the question has been seen", async () => {
  holdClock("setTimeout", "performance");
  holdEarlyPresses(card)("comes up");
  const taken: boolean[] = [];
  // Presses come at 150, 600, 1050 and 1500 ms. The first two each renew the hold, the second
  // until a little after 1200. The third is refused too, but comes after the longest wait of 1000
  // ms and renews nothing, so the fourth is taken.
  for (const later of [150, 450, 450, 450]) {
    await vi.advanceTimersByTimeAsync(later);
    taken.push(takes(card.lastElementChild!, "Enter", performance.now()));
  }
  expect(taken).toEqual([false, false, false, true]);
});

test("where a card gave way, a hold ends at its time, whatever is pressed", async () => {
  holdClock("setTimeout", "performance");
  const button = document.body.appendChild(document.createElement("button"));
  const place = document.body.appendChild(document.createElement("main"));
  place.append(button, card);
  holdEarlyPresses(place, { apart: [card], keysMs: 600 })("gave way");
  expect([takes(button, "Enter", 0), takes(card.firstElementChild!, "Enter", 0)]).toEqual([false, true]);
  // The hold ends after two frames and 400 ms. Had the refused Enter renewed it, the place would
  // still be disabled at 500. Keys wait 600 ms more, until about 1030, so 900 is too early and
  // 1,100 isn't.
  await vi.advanceTimersByTimeAsync(500);
  expect(place.ariaDisabled).toBeNull();
  expect([takes(button, "Enter", 900), takes(button, "Enter", 1_100)]).toEqual([false, true]);
});

test("an Enter right behind the second one, which answers nothing, answers nothing either", () => {
  holdSecondClicks();
  holdEarlyPresses(card);
  const opener = document.body.appendChild(document.createElement("button"));
  const allow = card.lastElementChild!;
  // The double-press guard refuses the Enter at 300. The one at 750 is slow enough for that guard,
  // but falls within 600 ms of the refusal, so the card refuses it.
  expect([takes(opener, "Enter", 0), takes(allow, "Enter", 300), takes(allow, "Enter", 750)]).toEqual([
    true,
    false,
    false,
  ]);
});
