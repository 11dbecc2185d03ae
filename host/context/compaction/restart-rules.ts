import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

const interruptedStates = ["measuring", "pruning", "summarizing", "validating", "rebuilding_surface"];

/** A compaction that was cut off has failed, and a failed one holds its session's queue until the person retries it. */
export function holdFailedCompactions(host: CorvantaBackendHost): void {
  for (const [sessionId, state] of host.compactionStates) {
    const { snapshot } = state;
    if (interruptedStates.includes(snapshot.state)) {
      const failed = {
        ...snapshot,
        state: "failed" as const,
        queuePaused: true,
        error: "Context compaction was interrupted; retry before continuing queued work.",
      };
      host.compactionStates.set(sessionId, { ...state, snapshot: failed });
      host.compactionSnapshots.set(sessionId, failed);
    }
    if (host.compactionStates.get(sessionId)?.snapshot.state === "failed") host.compactionPausedSessions.add(sessionId);
  }
}
