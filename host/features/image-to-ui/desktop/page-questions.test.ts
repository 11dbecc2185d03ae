/*
 * Checks how questions to the page are settled: by a matching answer, by the five-minute limit, by
 * the loss of the page or by the end of the application. A fake sendToPage records the request
 * ids, with which the tests then play the page's part. Time is faked, so no test really waits.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createImageToUiQuestions } from "./page-questions.ts";

const question = { target: "core", downloadBytes: null, background: false } as const;
const minute = 60_000;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function openQuestions() {
  const requestIds: string[] = [];
  // push returns the new length, which is above 0, so this one expression records the id and also
  // reports that the question has reached a page.
  const sendToPage = (_: string, payload: unknown) => requestIds.push((payload as { requestId: string }).requestId) > 0;
  return { questions: createImageToUiQuestions(sendToPage), requestIds };
}

test("each question gets its own answer", async () => {
  const { questions, requestIds } = openQuestions();
  const answers = [questions.confirmRuntime(question), questions.confirmRuntime(question)];
  // Both ids are there already, since confirmRuntime sends its question before it first gives up
  // control.
  const [first, second] = requestIds;
  questions.resolveConfirmation({ requestId: second, confirmed: true });
  // The first answer has removed the request, so this contradicting one finds nothing to settle.
  questions.resolveConfirmation({ requestId: second, confirmed: false });
  questions.resolveConfirmation({ requestId: first, confirmed: false });
  await expect(Promise.all(answers)).resolves.toEqual([false, true]);
});

test("a malformed answer leaves the question open until it is declined after five minutes", async () => {
  const { questions, requestIds } = openQuestions();
  const settled = vi.fn();
  void questions.confirmRuntime(question).then(settled);
  // This stops at 299,999 ms; the 1 ms further down completes the 300,000 after which the question
  // is declined.
  await vi.advanceTimersByTimeAsync(5 * minute - 1);
  questions.resolveConfirmation({ requestId: requestIds[0], confirmed: "true" });
  questions.resolveConfirmation(null);
  // Lets waiting promise callbacks run, or a question settled too early would go unnoticed.
  await vi.advanceTimersByTimeAsync(0);
  expect(settled).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(settled).toHaveBeenCalledWith(false);
});

test("a page that is gone has declined, and the next one is asked", async () => {
  const { questions, requestIds } = openQuestions();
  const lost = questions.confirmRuntime(question);
  questions.declineAll();
  await expect(lost).resolves.toBe(false);
  const next = questions.confirmRuntime(question);
  questions.resolveConfirmation({ requestId: requestIds[1], confirmed: true });
  await expect(next).resolves.toBe(true);
});

test("the end of the application declines what is open and what comes", async () => {
  const { questions, requestIds } = openQuestions();
  const open = questions.confirmRuntime(question);
  questions.end();
  await expect(open).resolves.toBe(false);
  expect(questions.lifetime.aborted).toBe(true);
  await expect(questions.confirmRuntime(question)).resolves.toBe(false);
  // The question asked after the end was never sent.
  expect(requestIds).toHaveLength(1);
});

test("without a window nobody is asked", async () => {
  const questions = createImageToUiQuestions(() => false);
  await expect(questions.confirmRuntime(question)).resolves.toBe(false);
});
