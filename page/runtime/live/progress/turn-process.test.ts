import { expect, test } from "vitest";
import type { TaskChain } from "../../../../shared/session/progress/task-chain.ts";
import { taskChain, turnMessageId } from "../../session-records.fixture.ts";
import { deriveWorkspaceProgressProjection, resolveTurnProcessProjection } from "./turn-process.ts";

test("a turn's chain tells its progress, and the live tail that of every other turn", () => {
  const derive = (chain: TaskChain | null, turn: string | null = turnMessageId) =>
    deriveWorkspaceProgressProjection({ chain, turnMessageId: turn, liveTailPercent: 120 });
  expect(derive(taskChain())).toEqual({ source: "task-chain", percent: 88, chainId: "chain-1", chainVersion: 1 });
  expect(derive(taskChain({ state: "completed" })).percent).toBe(100);
  for (const other of [derive(null), derive(taskChain(), "other"), derive(taskChain(), null)]) {
    expect(other).toEqual({ source: "live-tail", percent: 100 });
  }
});

test.each([
  ["a failed chain above all", { chain: taskChain({ state: "failed" }), pendingApprovalForTurn: true }, "failed", 88],
  ["an approval before the work", { pendingApprovalForTurn: true, hasActiveStep: true }, "pending", 0],
  ["work before what waits", { hasActiveStep: true, hasPendingStep: true }, "active", 0],
  ["the result before a step that failed on the way", { resultStatus: "succeeded", hasFailedStep: true }, "done", 100],
  ["half a result as none", { resultStatus: "partial" }, "failed", 0],
  ["nothing as done", {}, "done", 100],
] as const)("a turn's process counts %s", (_name, facts, state, percent) => {
  const none = {
    chain: null,
    turnMessageId,
    pendingApprovalForTurn: false,
    hasActiveStep: false,
    hasPendingStep: false,
    hasFailedStep: false,
    resultStatus: null,
  };
  expect(resolveTurnProcessProjection({ ...none, ...facts })).toEqual({ state, percent });
});
