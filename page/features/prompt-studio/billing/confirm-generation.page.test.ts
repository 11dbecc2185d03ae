/*
 * Drives the payment dialog in a real browser and checks which clicks and keys may answer it. A
 * test asks for a confirmation, sends input at a chosen moment, then reads the promised boolean
 * and the number of dialogs left in the document. The page has one question at a time, kept in
 * module state, so each test must end its own before the next begins. Faked frames or timers hold
 * the dialog in a state that would otherwise pass too quickly to test.
 */
import { afterEach, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { expectDialog, followInput } from "../../../controls/floating/dialog-moment.ts";
import {
  cancelPromptCorvantaGenerationConfirmation,
  confirmPromptCorvantaGeneration,
  type GenerationConfirmationSummary,
} from "./confirm-generation.ts";
import "../../../styles/tokens.css";
import "../../../styles/base.css";
import "../../../controls/controls.css";

const quote = { allowed: true, amount: 0.2, amountLabel: "$0.20", message: "", requiresAcknowledgement: false };
/**
 * The spaces and the line break in the prompt are there to show that the preview keeps the text
 * word for word.
 */
const pictures: GenerationConfirmationSummary = {
  media: "image",
  taskCount: 1,
  ratios: ["1:1"],
  referenceCount: 0,
  billing: { modelSummary: "GPT-Image2", resolutionSummary: "4K", quote },
  prompts: ["  A cat\n  on a mat"],
};
/**
 * A locator is looked up anew at each use, so one constant serves all the dialogs. The name
 * follows from `media: "image"`.
 */
const confirm = page.getByRole("button", { name: "确认生成图片" });
/**
 * Counts elements in the document, shown or not, so 0 means that the dialog has also been removed.
 */
const dialogs = () => document.querySelectorAll("dialog").length;

beforeAll(followInput);
// Cancelling has to go with the clearing: emptying the body alone would leave `finishOpen` set,
// and each later request would be answered with false.
afterEach(() => {
  cancelPromptCorvantaGenerationConfirmation();
  document.body.replaceChildren();
});

/** Presses the button that asks for the pictures. */
async function order(summary = pictures): Promise<{ opener: HTMLElement; answer: Promise<boolean> }> {
  const opener = document.body.appendChild(document.createElement("button"));
  // The answer travels inside an object. Resolved with the bare promise, `asked` would wait for
  // the user's decision, and `order` could not return while the dialog is open.
  const asked = Promise.withResolvers<{ opener: HTMLElement; answer: Promise<boolean> }>();
  opener.onclick = () => {
    expectDialog();
    asked.resolve({ opener, answer: confirmPromptCorvantaGeneration(summary) });
  };
  await userEvent.click(opener);
  return asked.promise;
}

test("a double click asks as a single one does", async () => {
  const opener = document.body.appendChild(document.createElement("button"));
  // With `once`, the first click alone announces a dialog; the second arrives unannounced, and the
  // dialog must still open with its focus on the confirming button.
  opener.addEventListener("click", expectDialog, { once: true });
  await userEvent.dblClick(opener);
  confirmPromptCorvantaGeneration(pictures);
  await expect.element(confirm).toHaveFocus();
});

test("one answer for one dialog, and the focus goes back", async () => {
  const { opener, answer } = await order();
  await expect.element(confirm).toHaveFocus();
  expect(document.querySelector("pre")?.textContent).toBe("  A cat\n  on a mat");
  // The second request is turned down at once and leaves the first dialog open for the click
  // below.
  expect(await confirmPromptCorvantaGeneration(pictures)).toBe(false);
  await confirm.click();
  // `finish` closes the dialog before it resolves the answer, so the focus is already back on the
  // opener here. The removal may follow later, hence the poll.
  expect([await answer, document.activeElement]).toEqual([true, opener]);
  await expect.poll(dialogs).toBe(0);
});

test("a held Enter that opened the dialog does not pay", async () => {
  const { answer } = await order();
  const button = confirm.element() as HTMLElement;
  const repeated = new KeyboardEvent("keydown", { key: "Enter", repeat: true, bubbles: true, cancelable: true });
  // `dispatchEvent` returns false when a listener has prevented the default, which is what keeps a
  // repeated Enter from pressing the focused button.
  expect([button.dispatchEvent(repeated), dialogs()]).toEqual([false, 1]);
  // The next press counts after a quiet moment.
  await expect.poll(() => userEvent.keyboard("{Enter}").then(dialogs), { interval: 800 }).toBe(0);
  expect(await answer).toBe(true);
});

test("a price that comes quickly meets the user's typing: no key of it pays, and a click does", async () => {
  // The dialog stays unread until its first frame.
  vi.useFakeTimers({ toFake: ["requestAnimationFrame"] });
  // Registered before the first expectation, so real timers return even if the test fails.
  onTestFinished(() => void vi.useRealTimers());
  const { answer } = await order();
  await expect.element(confirm).toHaveFocus();
  // The confirming button has the focus, so this Enter would pay if the unread dialog accepted
  // keys.
  await userEvent.keyboard("{Enter}in a tree");
  expect(dialogs()).toBe(1);
  await confirm.click();
  expect(await answer).toBe(true);
});

test("a price that comes late opens at once, but not under a user who clicks, and Tab leads to its buttons", async () => {
  vi.useFakeTimers({ toFake: ["performance", "setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const press = () => document.body.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  press();
  // Two seconds since the press exceed the typing pause of 1000 ms, so the dialog opens without a
  // further wait.
  vi.advanceTimersByTime(2000);
  void confirmPromptCorvantaGeneration(pictures);
  await vi.advanceTimersByTimeAsync(0);
  expect(dialogs()).toBe(1);
  cancelPromptCorvantaGenerationConfirmation();
  document.body.replaceChildren();

  press();
  void confirmPromptCorvantaGeneration(pictures);
  // Each press comes 900 ms after the last, short of the pause, so the wait starts over ten times.
  // A full 1000 ms without a press then opens the dialog.
  for (let clicks = 0; clicks < 10; clicks++) {
    await vi.advanceTimersByTimeAsync(900);
    expect(dialogs()).toBe(0);
    press();
  }
  await vi.advanceTimersByTimeAsync(1000);
  expect(dialogs()).toBe(1);
  // The first Tab lands on the cancelling button, although the focusable preview stands before it
  // in the document.
  await userEvent.keyboard("{Tab}");
  expect(document.activeElement?.textContent?.trim()).toBe("取消");
});

test("a price that comes late waits for a pause in typing, and no typed key pays", async () => {
  // The dialog stays unread until its first frame.
  vi.useFakeTimers({ toFake: ["requestAnimationFrame"] });
  onTestFinished(() => void vi.useRealTimers());
  const field = document.body.appendChild(document.createElement("textarea"));
  field.focus();
  await userEvent.keyboard("a dog");
  // A modifier key pressed last counts as typing as well, though it writes nothing into the field.
  field.dispatchEvent(new KeyboardEvent("keydown", { key: "Shift", bubbles: true }));
  const answer = confirmPromptCorvantaGeneration(pictures);
  expect(dialogs()).toBe(0);
  await expect.poll(dialogs).toBe(1);
  // These keys arrive while the dialog is open but has had no frame: the field keeps "a dog",
  // Enter doesn't pay and Escape doesn't cancel.
  await userEvent.keyboard(" on{Enter}{Escape}");
  expect([field.value, dialogs()]).toEqual(["a dog", 1]);
  // Lets the faked frames run, after which the dialog counts as read.
  await vi.advanceTimersByTimeAsync(100);
  await confirm.click();
  expect(await answer).toBe(true);
});

test("a question that is cancelled before it could open never does", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  onTestFinished(() => void vi.useRealTimers());
  // A recent key press makes the question wait, which leaves time to cancel it before it opens.
  dispatchEvent(new KeyboardEvent("keydown"));
  const answer = confirmPromptCorvantaGeneration(pictures);
  cancelPromptCorvantaGenerationConfirmation();
  // Runs well past the pause. The delayed opening then finds that `finishOpen` is no longer its
  // own and stops.
  await vi.advanceTimersByTimeAsync(2000);
  expect([await answer, dialogs()]).toEqual([false, 0]);
});

test("the second half of a double click neither pays nor cancels", async () => {
  const { answer } = await order();
  // A click on the backdrop has the dialog itself as its target, so both the paying and the
  // cancelling path get a click with `detail` 2.
  for (const target of [confirm.element(), document.querySelector("dialog")!]) {
    target.dispatchEvent(new MouseEvent("click", { detail: 2, bubbles: true }));
  }
  expect(dialogs()).toBe(1);
  // The negative position lies outside the box, on the backdrop; as a single click it cancels.
  await userEvent.click(document.querySelector("dialog")!, { position: { x: -20, y: -20 }, force: true });
  expect(await answer).toBe(false);
});

test("Escape cancels and reaches nobody else; so does a change of the account", async () => {
  let heard = 0;
  const listen = () => void heard++;
  // Even a capturing listener on the document hears nothing, because the dialog listens on the
  // window, which comes earlier, and stops the event there.
  document.addEventListener("keydown", listen, { capture: true });
  const { answer } = await order();
  await userEvent.keyboard("{Escape}");
  document.removeEventListener("keydown", listen, { capture: true });
  expect([await answer, heard]).toEqual([false, 0]);

  // Cancelled in the same turn, before its dialog can open, and the answer is still false rather
  // than left pending.
  const second = confirmPromptCorvantaGeneration({ ...pictures, prompts: [] });
  cancelPromptCorvantaGenerationConfirmation();
  expect(await second).toBe(false);
  await expect.poll(dialogs).toBe(0);
});
