import { expect, test, vi } from "vitest";
import { createExpertPreparationRetryButton, type ExpertRetryRequest } from "./expert-retry.ts";

test("every click for one attempt sends the same mutation id, also after a failure and from a new button", async () => {
  const resume = vi.fn((_: ExpertRetryRequest) => Promise.reject(new Error("refused")));
  const onError = vi.fn();
  for (const attempt of [1, 1, 2]) {
    const retry = { preparationId: "p", submissionId: "s", operationId: "o", turnMessageId: "t", attempt };
    const button = createExpertPreparationRetryButton(retry, "session", {
      label: "Retry",
      isCurrentSession: () => true,
      resume,
      refresh: async () => {},
      onError,
      createMutationId: () => crypto.randomUUID(),
    });
    button.click();
    button.click();
    await vi.waitUntil(() => !button.disabled);
  }
  const [first, again, next] = resume.mock.calls.map(([{ mutationId }]) => mutationId);
  expect([again === first, next === first, onError.mock.calls.length]).toEqual([true, false, 3]);
});
