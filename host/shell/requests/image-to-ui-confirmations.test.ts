/*
 * Puts questions to the confirmations under fake timers and answers them by hand.
 * `openConfirmations` builds them over a window whose `sendToPage` only notes each request id, and
 * the tests use these ids to play the page: in the wrong order, twice, malformed or not at all.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { DesktopWindow } from "../../../desktop/desktop-runtime.ts";
import { createImageToUiConfirmations } from "./image-to-ui-confirmations.ts";

const question = { target: "core", downloadBytes: null, background: false } as const;
const minute = 60_000;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function openConfirmations(window = { isDestroyed: false } as DesktopWindow | undefined) {
  const requestIds: string[] = [];
  const sendToPage = (_: string, payload: unknown) => requestIds.push((payload as { requestId: string }).requestId);
  return { confirmations: createImageToUiConfirmations({ window, sendToPage }), requestIds };
}

test("each question gets its own answer", async () => {
  const { confirmations, requestIds } = openConfirmations();
  const answers = [confirmations.confirmRuntime(question), confirmations.confirmRuntime(question)];
  // The ids are there as soon as the calls return, because a question is sent before anything is
  // awaited.
  const [first, second] = requestIds;
  confirmations.resolveConfirmation({ requestId: second, confirmed: true });
  // The second question is already settled with true, so this later answer finds no entry and
  // changes nothing.
  confirmations.resolveConfirmation({ requestId: second, confirmed: false });
  confirmations.resolveConfirmation({ requestId: first, confirmed: false });
  await expect(Promise.all(answers)).resolves.toEqual([false, true]);
});

test("a malformed answer leaves the question open until it is declined after five minutes", async () => {
  const { confirmations, requestIds } = openConfirmations();
  const settled = vi.fn();
  void confirmations.confirmRuntime(question).then(settled);
  // Stops at 299,999 ms, one short of the limit, so the last step of 1 ms makes the timer fire.
  await vi.advanceTimersByTimeAsync(5 * minute - 1);
  confirmations.resolveConfirmation({ requestId: requestIds[0], confirmed: "true" });
  confirmations.resolveConfirmation(null);
  // Lets waiting promise callbacks run, or a question settled by mistake would go unnoticed by the
  // next check.
  await vi.advanceTimersByTimeAsync(0);
  expect(settled).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(settled).toHaveBeenCalledWith(false);
});

test("the end of the application declines what is open and what comes", async () => {
  const { confirmations, requestIds } = openConfirmations();
  const open = confirmations.confirmRuntime(question);
  confirmations.end();
  await expect(open).resolves.toBe(false);
  expect(confirmations.lifetime.aborted).toBe(true);
  await expect(confirmations.confirmRuntime(question)).resolves.toBe(false);
  // Still one: the question after the end was declined without being sent.
  expect(requestIds).toHaveLength(1);
});

test("without a window nobody is asked", async () => {
  const { confirmations, requestIds } = openConfirmations({ isDestroyed: true } as DesktopWindow);
  await expect(confirmations.confirmRuntime(question)).resolves.toBe(false);
  expect(requestIds).toEqual([]);
});
