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

test("after an early key the user types on in the text, and reaches the same button in the same way", async () => {
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}{Enter}");
  await userEvent.keyboard(" and so on");
  expect([field.value, answer.mock.calls]).toEqual([" and so on", []]);

  showsNow("second");
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}{Enter}");
  await readable();
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}{Enter}");
  expect(answer.mock.calls).toEqual([["allow"]]);
});

test("where the user can't type on, another early key answers nothing either", async () => {
  field.disabled = true;
  card.querySelector("button")!.focus();
  await userEvent.keyboard("{Enter} ");
  expect(answer).not.toHaveBeenCalled();
});

test("what makes room for the card gives the focus back to the text", async () => {
  const shortcut = document.body.appendChild(document.createElement("button"));
  shortcut.focus();
  showsNow("second");
  shortcut.hidden = true;
  await expect.poll(() => document.activeElement).toBe(field);
});
