/*
 * Runs the confirmation of a memory candidate against a bridge that first reports it as no
 * candidate any more and then as gone, and reads the outcome from the page's last error.
 */
import { expect, test, vi } from "vitest";
import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import { openPage, storedSession } from "../fake-bridge.fixture.ts";
import { state } from "../state.ts";
import { confirmSessionMemoryCandidate } from "./compaction.ts";

test("confirming a memory twice is no failure, but one that is gone is", async () => {
  // Each answer is used once and in this order, so the two calls below can't be swapped.
  const confirmSemanticMemoryCandidate = vi
    .fn<CorvantaApi["confirmSemanticMemoryCandidate"]>()
    .mockResolvedValueOnce({ status: "not_candidate", receipt: null })
    .mockResolvedValueOnce({ status: "not_found", receipt: null });
  openPage({ confirmSemanticMemoryCandidate });
  state.session = storedSession("a");
  await confirmSessionMemoryCandidate("a", "receipt");
  expect(state.lastError).toBeNull();
  await confirmSessionMemoryCandidate("a", "receipt");
  expect(state.lastError?.reason).toBe("这条候选记忆已不可用。");
});
