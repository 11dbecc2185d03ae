/*
 * Chooses one source for a turn's progress and returns it with a tag, so that callers can tell
 * which one spoke.
 */
import type { TaskChain } from "../../../../shared/session/progress/task-chain.ts";

export type WorkspaceProgressProjection =
  | { source: "task-chain"; percent: number; chainId: string; chainVersion: number }
  | { source: "live-tail"; percent: number };

/** How far a turn has come: as its task chain says, else as the live tail shows. */
export function deriveWorkspaceProgressProjection({
  chain,
  turnMessageId,
  liveTailPercent,
}: {
  chain: TaskChain | null;
  turnMessageId: string | null;
  liveTailPercent: number;
}): WorkspaceProgressProjection {
  // A chain speaks only for turns it lists; a turn without an id can't be matched.
  if (!chain || turnMessageId === null || !chain.turnMessageIds.includes(turnMessageId)) {
    return { source: "live-tail", percent: withinBar(liveTailPercent) };
  }
  // A completed chain shows 100 even if its stored percent is lower.
  const percent = chain.state === "completed" ? 100 : withinBar(chain.progress.percent);
  return { source: "task-chain", percent, chainId: chain.chainId, chainVersion: chain.version };
}

const withinBar = (percent: number) => Math.min(100, Math.max(0, percent));
