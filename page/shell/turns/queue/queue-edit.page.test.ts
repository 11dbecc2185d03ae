/*
 * Checks in a real page what becomes of a text typed into a waiting prompt, and where the focus
 * goes. Host queues are fed through syncSessionQueue and drawn with render, since it is the render
 * that moves the text of a started prompt to the composer. The tests share the page's state, its
 * localStorage and the corvantaApi object, on which they replace single calls.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { SessionQueueSnapshot, SessionSubmissionSnapshot } from "../../../../shared/session/queue/submission.ts";
import { openComposer } from "../../../composer/composer.fixture.ts";
import { getComposerText, setComposerText } from "../../../composer/editing/composer-text.ts";
import { event, execution, queue, submission } from "../../../runtime/session-records.fixture.ts";
import { el } from "../../elements.ts";
import { storedSession } from "../../fake-bridge.fixture.ts";
import { render } from "../../render.ts";
import { state } from "../../state.ts";
import { sessionRuntimeProjectionStore } from "../../stores.ts";
import { forgetQueueEdits } from "./queue-edit.ts";
import { syncSessionQueue } from "./queue-sync.ts";

const editor = () => el.submissionQueue.querySelector("textarea");

/** A thread with one waiting prompt, whose text the user has changed without saving it. */
function editWaitingPrompt(text: string) {
  const sessionId = openComposer();
  let revision = 0;
  // Each call counts the revision up, so the store sees every snapshot as newer than the one
  // before.
  const tell = (changes: Partial<SessionSubmissionSnapshot> = {}) => {
    syncSessionQueue({ ...queue(++revision, submission({ sessionId, ...changes })), sessionId });
    render();
  };
  tell();
  el.submissionQueue.querySelector<HTMLElement>("[aria-label=编辑]")!.click();
  editor()!.value = text;
  // Setting value from a script fires no event, so the input event that stores the text is sent by
  // hand.
  editor()!.dispatchEvent(new InputEvent("input"));
  return { tell, start: () => tell({ status: "running", operationId: "operation", turnMessageId: "turn" }) };
}

// The second text equals the prompt as it waits, so there is no change to rescue and the composer
// stays empty.
test.each([
  ["Run all tests", "Run all tests"],
  ["Run the tests", ""],
])("a prompt that starts while it is edited to %j leaves %j in the composer", (text, left) => {
  const { tell, start } = editWaitingPrompt(text);
  // Another snapshot of the same waiting prompt must neither close the editor nor reset its text.
  tell();
  expect([editor()?.value, getComposerText()]).toEqual([text, ""]);
  start();
  expect([editor(), getComposerText()]).toEqual([null, left]);
});

test("a text for a waiting prompt outlasts a look into another thread, and joins what the composer holds", () => {
  const { start } = editWaitingPrompt("Run all tests");
  const { session, submissionQueue } = state;
  // With another thread in view and no queue, keepEditsOfStartedPrompts has to skip the edit
  // instead of taking its prompt for started.
  Object.assign(state, { session: storedSession("other"), submissionQueue: null });
  render();
  Object.assign(state, { session, submissionQueue });
  render();
  expect(editor()?.value).toBe("Run all tests");
  setComposerText("Then commit.");
  start();
  expect(getComposerText()).toBe("Then commit.\nRun all tests");
});

test("a text for a waiting prompt outlives a reload of the window, and goes with its thread", async () => {
  editWaitingPrompt("Run all tests");
  const { sessionId, items } = state.submissionQueue!;
  // The query makes the browser load the module a second time, with a map of its own that is
  // filled from localStorage as after a reload.
  const reloaded: typeof import("./queue-edit.ts") = await import(
    /* @vite-ignore */ new URL("./queue-edit.ts?reloaded", import.meta.url).href
  );
  expect(reloaded.queueEditText(items[0]!)).toBe("Run all tests");
  forgetQueueEdits(sessionId);
  expect(Object.values(localStorage).join()).not.toContain("Run all tests");
});

test("two waiting prompts are edited side by side, and what is typed during a save goes on", async () => {
  const sessionId = openComposer();
  // The save stays open until the test resolves it, which leaves time to type on.
  const saved = Promise.withResolvers<SessionQueueSnapshot>();
  const editQueuedSubmission = vi.fn(() => saved.promise);
  Object.assign(corvantaApi, { editQueuedSubmission });
  const ids = ["first", "second"];
  const items = ids.map((submissionId) => submission({ sessionId, submissionId }));
  syncSessionQueue({ ...queue(1, ...items), sessionId });
  render();
  const type = (text: string) => userEvent.keyboard(`{Control>}a{/Control}${text}`);
  for (const text of ["One", "Two"]) {
    // A row being edited has no edit button, so the same selector finds the first row in round one
    // and the second in round two.
    el.submissionQueue.querySelector<HTMLElement>("button[aria-label=编辑]")!.click();
    await type(text);
  }
  const texts = () => [...el.submissionQueue.querySelectorAll("textarea")].map(({ value }) => value);
  expect(texts()).toEqual(["One", "Two"]);
  // Enter sends Two, and the rest is typed while that save is under way. As the text has changed
  // since, the edit stays open.
  await userEvent.keyboard("{Enter} and more");
  saved.resolve({ ...queue(2, ...items), sessionId });
  await saved.promise;
  await expect.poll(texts).toEqual(["One", "Two and more"]);
  expect(editQueuedSubmission).toHaveBeenCalledWith(expect.objectContaining({ submissionId: "second", prompt: "Two" }));
});

test("who steers or cancels a waiting prompt types on in the composer", () => {
  const sessionId = openComposer();
  // The answer never comes, so the focus has to move with the click itself.
  const answer = vi.fn(() => new Promise<never>(() => {}));
  Object.assign(corvantaApi, { steerQueuedSubmission: answer, cancelQueuedSubmission: answer });
  // Without a running turn in the store, the card would leave out the steer button.
  sessionRuntimeProjectionStore.applyEvent(event(1, { sessionId, execution: execution({ sessionId }) }));
  syncSessionQueue({ ...queue(1, submission({ sessionId })), sessionId });
  render();
  for (const icon of ["corner-down-right", "trash"]) {
    const button = el.submissionQueue.querySelector(`.ti-${icon}`)!.closest("button")!;
    button.focus();
    button.click();
    expect(document.activeElement).toBe(el.composer);
  }
});
