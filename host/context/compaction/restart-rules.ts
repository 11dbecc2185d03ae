import { randomUUID } from "node:crypto";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { storeCompactionState } from "./records.ts";

const interruptedStates = ["measuring", "pruning", "summarizing", "validating", "rebuilding_surface"];
const interruption = {
  state: "failed",
  queuePaused: true,
  error: "Context compaction was interrupted; retry before continuing queued work.",
} as const;

export const newCompactionOperationId = (): string => `compaction-${randomUUID()}`;

/**
 * A compaction that was cut off has failed, and a failed one holds its session's queue until the user goes on. One
 * that had not begun is pending again.
 */
export function takeUpStoredCompactions(host: CorvantaBackendHost): void {
  for (const [sessionId, stored] of host.compactionStates) {
    const { state, requestId, queuePaused } = stored.snapshot;
    const wasCutOff = interruptedStates.includes(state);
    if (wasCutOff)
      storeCompactionState(host, sessionId, { ...stored, snapshot: { ...stored.snapshot, ...interruption } });
    if (wasCutOff || (state === "failed" && queuePaused)) host.compactionPausedSessions.add(sessionId);
    if (state === "requested" || state === "waiting") {
      const pending = { mutationId: `recovery:${requestId}`, operationId: newCompactionOperationId(), requestId };
      host.pendingCompactionsBySession.set(sessionId, pending);
    }
  }
}
