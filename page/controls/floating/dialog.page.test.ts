/*
 * Drives dialogs with real key presses and reads the outcome from the answer, the focus and the
 * page. One helper opens a dialog with a required name field, a Cancel and a Save, whose behaviour
 * each test overrides. The last test has no field, so there the focus falls on a button.
 */
import { html } from "lit-html";
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { askInDialog, type DialogAction } from "./dialog.ts";

afterEach(() => document.body.replaceChildren());

function askForName(save: Partial<DialogAction<"save">>, signal = new AbortController().signal) {
  return askInDialog({
    title: "Name the plan",
    content: html`<input name="name" aria-label="Name" required />`,
    actions: [
      { answer: "cancel", label: "Cancel" },
      { answer: "save", label: "Save", busyLabel: "Saving", ...save },
    ],
    signal,
  });
}

test("a dialog stays open and busy until its action succeeds, says why it failed, and gives the focus back", async () => {
  const opener = document.body.appendChild(document.createElement("button"));
  opener.focus();
  const saving = Promise.withResolvers<undefined>();
  const run = vi.fn().mockReturnValueOnce("That name is taken.").mockReturnValueOnce(saving.promise);
  const answer = askForName({ run });

  // The field is required and empty, so the browser's own validation holds the submit back and the
  // action never starts.
  await userEvent.keyboard("{Enter}");
  expect(run).not.toHaveBeenCalled();
  await userEvent.keyboard("north{Enter}");
  await expect.element(page.getByRole("alert")).toHaveTextContent("That name is taken.");

  // After the refusal the focus is back in the field, so "2" makes "north2". The first Enter
  // starts the pending save; the second Enter and both Escapes meet a busy dialog and change
  // nothing.
  await userEvent.keyboard("2{Enter}{Enter}{Escape}{Escape}");
  await expect.element(page.getByRole("button", { name: "Saving" })).toBeVisible();
  await expect.element(page.getByRole("button", { name: "Cancel" })).toBeDisabled();
  expect(run.mock.calls.map(([values]) => values.get("name"))).toEqual(["north", "north2"]);
  saving.reject(new Error("Error invoking remote method 'plans:save': Error: The disk is full."));
  await expect.element(page.getByRole("alert")).toHaveTextContent("The disk is full.");

  // Both prepared results are used up, so the mock now returns undefined, which is no refusal, and
  // the dialog closes with "save".
  await userEvent.keyboard("{Enter}");
  expect([await answer, document.activeElement]).toEqual(["save", opener]);
  await expect.poll(() => document.querySelector("dialog")).toBeNull();
});

test("Tab stays inside and passes over a disabled action; Escape gives no answer", async () => {
  const answer = askForName({ disabled: (values) => values.get("name") === "" });
  const field = page.getByLabelText("Name", { exact: true });
  // From the field to Cancel, then past the disabled Save and round to the field again.
  await userEvent.keyboard("{Tab}{Tab}");
  await expect.element(field).toHaveFocus();
  // Typing enables Save at once through the "input" event, so going backwards from the field wraps
  // round to it.
  await userEvent.keyboard("a{Shift>}{Tab}{/Shift}");
  await expect.element(page.getByRole("button", { name: "Save" })).toHaveFocus();

  await userEvent.click(field);
  await userEvent.keyboard("{Backspace}{Escape}");
  expect(await answer).toBeUndefined();
});

test("a dialog closes with its signal", async () => {
  const panel = new AbortController();
  const answer = askForName({}, panel.signal);
  panel.abort();
  expect([await answer, document.querySelector("dialog[open]")]).toEqual([undefined, null]);
});

// The last action that isn't dangerous gets the focus, wherever the dangerous one stands.
test.for([
  { actions: ["keep", "delete"], focused: "keep" },
  { actions: ["delete", "keep"], focused: "keep" },
  { actions: ["keep", "save"], focused: "save" },
])("of $actions the focus goes to $focused", ({ actions, focused }) => {
  void askInDialog({
    title: "Sure?",
    actions: actions.map((answer) => ({ answer, label: answer, danger: answer === "delete" })),
  });
  expect(document.activeElement?.textContent?.trim()).toBe(focused);
});
