/*
 * Checks which source the workspace's progress comes from, and that its percent stays within the
 * bar.
 */
import { expect, test } from "vitest";
import type { TaskChain } from "../../../../shared/session/progress/task-chain.ts";
import { taskChain, turnMessageId } from "../../session-records.fixture.ts";
import { deriveWorkspaceProgressProjection } from "./turn-process.ts";

test("a turn's chain tells its progress, and the live tail that of every other turn", () => {
  // A live tail of 120 lies beyond the bar on purpose: each fallback below must cut it to 100.
  // Passing null as the turn differs from leaving it out, which takes the default.
  const derive = (chain: TaskChain | null, turn: string | null = turnMessageId) =>
    deriveWorkspaceProgressProjection({ chain, turnMessageId: turn, liveTailPercent: 120 });
  expect(derive(taskChain())).toEqual({ source: "task-chain", percent: 88, chainId: "chain-1", chainVersion: 1 });
  expect(derive(taskChain({ state: "completed" })).percent).toBe(100);
  for (const other of [derive(null), derive(taskChain(), "other"), derive(taskChain(), null)]) {
    expect(other).toEqual({ source: "live-tail", percent: 100 });
  }
});
