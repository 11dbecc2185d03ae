import { SessionExecutionSnapshot } from "../../../shared/session/queue/execution.ts";
import type { InferenceScheduler } from "../scheduler/inference-scheduler.ts";

/** What a session is doing, without the longer records that its runtime keeps beside. */
export function executionOf(
  { inferenceScheduler }: { readonly inferenceScheduler: Pick<InferenceScheduler, "snapshot"> },
  snapshot: SessionExecutionSnapshot,
): SessionExecutionSnapshot {
  return { ...SessionExecutionSnapshot.parse(snapshot), maxActiveSlots: inferenceScheduler.snapshot().maxActiveSlots };
}
