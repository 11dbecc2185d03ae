/*
 * Checks which keys the page takes for itself and when a reload has to ask first. A key counts as
 * taken once its default is prevented, and both helpers read that from the event. The marks of
 * edited panels are kept in the module and outlive a test, so the second test removes its own
 * before it ends.
 */
import { html } from "lit-html";
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { openDialog } from "../../../controls/floating/dialog.ts";
import { openPage } from "../../fake-bridge.fixture.ts";
import { handlePageKey } from "./page-keys.ts";
import { noteUnsavedEdits, reloadWorkbenchPreservingComposerDraft } from "./reload.ts";

test("on a Mac, Ctrl+K is left to the text field and ⌘K opens the command palette", () => {
  openPage({});
  vi.spyOn(navigator, "platform", "get").mockReturnValue("MacIntel");
  const field = document.body.appendChild(document.createElement("textarea"));
  field.addEventListener("keydown", handlePageKey);
  // `dispatchEvent` returns false when a listener has prevented the default, hence the negation.
  const isTaken = (modifier: KeyboardEventInit) =>
    !field.dispatchEvent(new KeyboardEvent("keydown", { key: "k", cancelable: true, ...modifier }));
  expect([isTaken({ ctrlKey: true }), isTaken({ metaKey: true })]).toEqual([false, true]);
});

function press(): boolean {
  const event = new KeyboardEvent("keydown", { key: "r", ctrlKey: true, cancelable: true });
  handlePageKey(event);
  return event.defaultPrevented;
}

test("a reload asks before it loses a panel's edits, and so does its key", async () => {
  openPage({});
  const reload = vi.fn();
  expect(press()).toBe(false);
  noteUnsavedEdits("agenda", true);
  for (const [answer, times] of [
    ["{Escape}", 0],
    ["{Shift>}{Tab}{/Shift}{Enter}", 1],
  ] as const) {
    const asked = reloadWorkbenchPreservingComposerDraft(reload);
    await userEvent.keyboard(answer);
    await asked;
    // The count runs on over both rounds: Escape leaves it at 0, and the second answer brings it
    // to 1.
    expect(reload).toHaveBeenCalledTimes(times);
  }
  // This press goes through the key's own path, without the spy. The Escape that follows turns the
  // question down, so the test's page isn't really reloaded.
  expect(press()).toBe(true);
  await userEvent.keyboard("{Escape}");
  noteUnsavedEdits("agenda", false);
  expect(press()).toBe(false);
});

test("the reload's key asks before it loses what was typed in a dialog", async () => {
  openPage({});
  const dialog = openDialog({ title: "Name", content: html`<input />`, actions: [{ answer: "save", label: "Save" }] });
  // An open dialog alone holds nothing that could be lost; only typing in it does.
  expect(press()).toBe(false);
  await userEvent.keyboard("a");
  expect(press()).toBe(true);
  await userEvent.keyboard("{Escape}");
  dialog.close();
  expect(press()).toBe(false);
});
