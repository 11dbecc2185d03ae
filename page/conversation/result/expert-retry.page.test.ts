/*
 * Clicks the retry button and checks what reaches the host. The first test builds the button with
 * options of its own, and the second goes through the page's wiring and state. The mutation ids
 * live in a map of the module under test, so they outlast the single button, and the first test
 * depends on that.
 */
import { expect, test, vi } from "vitest";
import { turnMessageId } from "../../runtime/session-records.fixture.ts";
import { state } from "../../shell/state.ts";
import { openConversation } from "../conversation.fixture.ts";
import {
  createExpertPreparationRetryButton,
  type ExpertRetryRequest,
  renderExpertPreparationRetry,
} from "./expert-retry.ts";

test("every click for one attempt sends the same mutation id, also after a failure and from a new button", async () => {
  // Rejects each request, so each round ends in the error path.
  const resume = vi.fn((_: ExpertRetryRequest) => Promise.reject(new Error("refused")));
  const onError = vi.fn();
  // Each round builds a new button. The first two share the key "p:1", and the third has "p:2".
  for (const attempt of [1, 1, 2]) {
    const retry = { preparationId: "p", submissionId: "s", operationId: "o", turnMessageId: "t", attempt };
    const button = createExpertPreparationRetryButton(retry, "session", {
      label: "Retry",
      isCurrentSession: () => true,
      resume,
      refresh: async () => {},
      onError,
      // Gives a new id at each call, so equal ids can only come from the map.
      createMutationId: () => crypto.randomUUID(),
    });
    button.click();
    // The first click has disabled the button, so this one does nothing: three rounds make three
    // requests.
    button.click();
    await vi.waitUntil(() => !button.disabled);
  }
  const [first, again, next] = resume.mock.calls.map(([{ mutationId }]) => mutationId);
  expect([again === first, next === first, onError.mock.calls.length]).toEqual([true, false, 3]);
});

test("a retry takes away what is told of the attempt before", () => {
  openConversation();
  state.lastError = { lead: "Failed to resolve the approval", reason: "The disk is full.", unsentText: "" };
  const retry = { preparationId: "p", submissionId: "s", operationId: "o", turnMessageId, attempt: 1 };
  // Never settles, so the error must be gone before any answer arrives.
  const resumePausedSubmission = vi.fn(() => new Promise(() => {}));
  Object.assign(corvantaApi, { resumePausedSubmission });
  renderExpertPreparationRetry(document.body, { expertPreparationRetry: retry, sessionId: "session" });
  document.querySelector<HTMLButtonElement>("[data-expert-preparation-retry]")!.click();
  expect([resumePausedSubmission.mock.calls.length, state.lastError]).toEqual([1, null]);
});
