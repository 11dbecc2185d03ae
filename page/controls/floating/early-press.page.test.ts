import { beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { holdEarlyPresses } from "./early-press.ts";

const answer = vi.fn();
let field: HTMLTextAreaElement;
let card: HTMLElement;
let showsNow: ReturnType<typeof holdEarlyPresses>;

const readable = () => expect.poll(() => card.ariaDisabled).toBeNull();

/** A text field below a card with two buttons, which comes up while the user writes. */
beforeEach(() => {
  document.body.replaceChildren();
  answer.mockClear();
  card = document.body.appendChild(document.createElement("section"));
  for (const name of ["deny", "allow"]) {
    card.append(Object.assign(document.createElement("button"), { textContent: name, onclick: () => answer(name) }));
  }
  field = document.body.appendChild(document.createElement("textarea"));
  field.focus();
  showsNow = holdEarlyPresses(card);
  showsNow("first");
});

test("an early press of the pointer leaves the focus in the text", async () => {
  const press = new MouseEvent("mousedown", { bubbles: true, cancelable: true, detail: 1 });
  expect(card.lastElementChild!.dispatchEvent(press)).toBe(false);
  await readable();
  await userEvent.click(card.lastElementChild!);
  expect(answer.mock.calls).toEqual([["allow"]]);
});

test("an early key changes nothing, nor does the text typed behind it; the next button is as near as ever", async () => {
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}{Enter}");
  expect(document.activeElement?.textContent).toBe("allow");
  await readable();
  await userEvent.keyboard("so on ");
  expect(answer).not.toHaveBeenCalled();
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}{Enter}");
  expect(answer.mock.calls).toEqual([["deny"]]);
});

test("a hold ends at its time, whatever is pressed", async () => {
  const button = document.body.appendChild(document.createElement("button"));
  const place = document.body.appendChild(document.createElement("main"));
  place.append(button, card);
  holdEarlyPresses(place, card)("gave way");
  const drawnAt = performance.now();
  const isTaken = (key: string, later: number) => {
    const event = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
    return button.dispatchEvent(Object.defineProperty(event, "timeStamp", { value: drawnAt + later }));
  };
  expect(isTaken("Enter", 0)).toBe(false);
  await expect.poll(() => place.ariaDisabled).toBeNull();
  const readableAfter = performance.now() - drawnAt;
  expect(isTaken("Enter", readableAfter + 300)).toBe(false);
  expect(isTaken("Enter", readableAfter + 600)).toBe(true);
});
