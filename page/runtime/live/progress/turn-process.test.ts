import { expect, test } from "vitest";
import type { TaskChain } from "../../../../shared/session/task-chain.ts";
import { deriveWorkspaceProgressProjection, resolveTurnProcessProjection } from "./turn-process.ts";

const chain = (changes: Partial<TaskChain> = {}): TaskChain => ({
  chainId: "chain-1",
  kind: "website-cloner",
  rootTurnMessageId: "turn",
  turnMessageIds: ["turn"],
  phase: "build",
  progress: { percent: 88 },
  state: "active",
  version: 3,
  updatedAt: "2026-01-01T00:00:00.000Z",
  ...changes,
});

test("a turn's chain tells its progress, and the live tail that of every other turn", () => {
  const derive = (given: TaskChain | null, turnMessageId: string | null = "turn") =>
    deriveWorkspaceProgressProjection({ chain: given, turnMessageId, liveTailPercent: 120 });
  expect(derive(chain())).toEqual({ source: "task-chain", percent: 88, chainId: "chain-1", chainVersion: 3 });
  expect(derive(chain({ state: "completed" })).percent).toBe(100);
  for (const other of [derive(null), derive(chain(), "other"), derive(chain(), null)]) {
    expect(other).toEqual({ source: "live-tail", percent: 100 });
  }
});

test.each([
  ["a failed chain above all", { chain: chain({ state: "failed" }), pendingApprovalForTurn: true }, "failed", 88],
  ["an approval before the work", { pendingApprovalForTurn: true, hasActiveStep: true }, "pending", 0],
  ["work before what waits", { hasActiveStep: true, hasPendingStep: true }, "active", 0],
  ["the result before a step that failed on the way", { resultStatus: "succeeded", hasFailedStep: true }, "done", 100],
  ["half a result as none", { resultStatus: "partial" }, "failed", 0],
  ["nothing as done", {}, "done", 100],
] as const)("a turn's process counts %s", (_name, facts, state, percent) => {
  const none = {
    chain: null,
    turnMessageId: "turn",
    pendingApprovalForTurn: false,
    hasActiveStep: false,
    hasPendingStep: false,
    hasFailedStep: false,
    resultStatus: null,
  };
  expect(resolveTurnProcessProjection({ ...none, ...facts })).toEqual({ state, percent });
});
