/*
 * Checks in a browser where a hint is placed, how it closes and whether it counts as seen. One
 * fixed button serves as the control of both hints, and storage is emptied before each test.
 * Calling open() a second time makes a new guide that finds the marks left by the first.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import "../../../styles/page.css";
import { createDramaProfessionalGuide, type DramaProfessionalGuide } from "./guide.ts";

let guide: DramaProfessionalGuide;
let control: HTMLButtonElement;

const hint = () => document.querySelector("[data-drama-professional-guide]");
const open = () => {
  const anchor = () => control;
  guide = createDramaProfessionalGuide({ anchors: { refineEpisode: anchor, reviseShot: anchor } });
};

beforeEach(async () => {
  await page.viewport(1000, 700);
  localStorage.clear();
  control = document.body.appendChild(document.createElement("button"));
  Object.assign(control.style, { position: "fixed", left: "600px", top: "40px", width: "80px" });
  open();
});
afterEach(() => {
  guide.dispose();
  document.body.replaceChildren();
});

test("a hint is shown once, beside its control, and gives the focus back", async () => {
  expect(guide.show("reviseShot")).toBe(true);
  expect(guide.show("refineEpisode")).toBe(false);
  const card = document.querySelector("[data-guide-card]")!.getBoundingClientRect();
  // The button ends at 600 + 80 = 680 and the card starts 16 further on; its top is the button's
  // own.
  expect([card.left, card.top]).toEqual([696, 40]);
  await userEvent.click(document.querySelector("[data-guide-action=close]")!);
  expect([hint(), document.activeElement]).toEqual([null, control]);

  // The canvas is opened again.
  open();
  expect(guide.show("reviseShot")).toBe(false);
  expect(guide.replay("reviseShot")).toBe(true);
});

test("the Escape that closes a hint leaves the panel around it open", () => {
  guide.show("refineEpisode");
  const press = () =>
    document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true }));
  // dispatchEvent returns false for a cancelled event. The first Escape is used up by the hint,
  // the second passes untouched.
  expect([press(), hint(), press()]).toEqual([false, null, true]);
});

test("a hint whose control is gone leaves without counting as seen", () => {
  guide.show("reviseShot");
  control.remove();
  // A resize makes the guide look its control up again, and it finds the button detached.
  dispatchEvent(new Event("resize"));
  expect(hint()).toBeNull();
  document.body.append(control);
  expect(guide.show("reviseShot")).toBe(true);
});
