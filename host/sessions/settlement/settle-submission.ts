import { cancelledPhases, type RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import type { SessionQueueSnapshot, SessionSubmissionSnapshot } from "../../../shared/session/queue/submission.ts";
import { createRuntimeSummary, type RuntimeSummaryOverrides } from "../../core/records/runtime-summary.ts";
import { warnUnwritten } from "../../core/storage/storage-failure.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { createRuntimeStep } from "../events/steps/runtime-step.ts";
import type { SettleStatus } from "../queue/session-inbox.ts";
import { hasLiveTaskChain } from "../threads/running-sessions.ts";
import { executionOf } from "./session-execution.ts";
import { recordTurnEnd } from "./turn-ends.ts";

export interface Settlement {
  submissionId: string;
  status: SettleStatus;
  mutationId: string;
  /** Another operation's prompt is left alone. */
  expectedOperationId?: string;
}

type EndStatus = Exclude<SettleStatus, "paused">;

const endings: Record<EndStatus, RuntimeSummaryOverrides & { state: "completed" | "failed" }> = {
  completed: { state: "completed", currentPhase: "Completed", nextStep: "Review the completed task." },
  failed: {
    state: "failed",
    currentPhase: "Failed",
    nextStep: "Review the failed task before retrying.",
    blockingReason: null,
  },
  cancelled: {
    state: "failed",
    currentPhase: cancelledPhases.cancelled,
    nextStep: "Start a new request when ready.",
    blockingReason: "The request was cancelled.",
    verificationStatus: "idle",
  },
};

/**
 * Ends the work on a prompt, or pauses it, for everything that shows it. The change is on disk before the page hears of
 * it, or follows as soon as the disk takes it: work that is over must not look as if it went on.
 */
export async function settleSubmission(
  host: CorvantaBackendHost,
  sessionId: string,
  settlement: Settlement,
): Promise<void> {
  const publish = settle(host, sessionId, settlement);
  if (!publish) return;
  // A failed save is tried again by itself.
  await host.saved().catch(() => {});
  publish();
}

/** Returns how to tell the page; null when there was nothing to settle. */
function settle(host: CorvantaBackendHost, sessionId: string, settlement: Settlement): (() => void) | null {
  const settled = host.sessions.has(sessionId) && settleInQueue(host, sessionId, settlement);
  if (!settled) return null;
  const { submission, queue } = settled;
  const { submissionId, operationId, turnMessageId } = submission;
  const { status } = settlement;
  if (status !== "paused") {
    recordLastResults(host, sessionId);
    host.endDeck(sessionId, turnMessageId);
    recordTurnEnd(host, sessionId, status);
  }
  host.refreshSubmissionAcceptance(sessionId, submissionId, status, submission, queue);
  host.recordSessionQueueSnapshot(sessionId, queue, submissionId);

  const runtime = host.sessionRuntimeRegistry.require(sessionId);
  const snapshot = runtime.snapshot();
  const isOwner = !snapshot.pendingApprovalId && (!snapshot.operationId || snapshot.operationId === operationId);
  const runtimeSummary = status === "paused" ? snapshot.runtimeSummary : endSummary(snapshot.runtimeSummary, status);
  if (status !== "paused" && isOwner) {
    if (turnMessageId && !hasLiveTaskChain(host, sessionId))
      host.permissionAccess.completeTask(sessionId, turnMessageId);
    runtime.setPhase(status);
    runtime.setRuntimeSummary(runtimeSummary);
    host.syncSessionRuntimeDraft(sessionId, runtime);
  }
  return () =>
    host.pushRuntimeEvent({
      type: "runtime_step",
      sessionId,
      submissionId,
      operationId: operationId ?? undefined,
      turnMessageId,
      runtimeSummary,
      step: createRuntimeStep(
        "runtime",
        "Submission settled",
        "The queued submission has settled.",
        status === "failed" ? "failed" : "done",
        snapshot.turnMessageId,
      ),
      queue,
      execution: {
        ...executionOf(host, snapshot),
        operationId: null,
        activeSlot: false,
        state: snapshot.pendingApprovalId ? "awaiting_approval" : status,
        queueRevision: queue.revision,
      },
    });
}

function recordLastResults(host: CorvantaBackendHost, sessionId: string): void {
  try {
    host.recordCheckpointResults(sessionId);
  } catch (error) {
    // The turn must end all the same; the next one tries again.
    warnUnwritten(`The log of thread ${sessionId} could not be written.`, error);
  }
}

function settleInQueue(
  host: CorvantaBackendHost,
  sessionId: string,
  { submissionId, status, mutationId, expectedOperationId }: Settlement,
): { submission: SessionSubmissionSnapshot; queue: SessionQueueSnapshot } | null {
  const inbox = host.getSessionInbox(sessionId);
  const current = inbox.get(submissionId)?.status;
  if (current !== "running" && current !== "claimed" && current !== "paused") return null;
  const result =
    current === "paused" && status !== "paused" && expectedOperationId !== undefined
      ? inbox.settlePaused(submissionId, status, mutationId, expectedOperationId)
      : inbox.settle(submissionId, status, mutationId, expectedOperationId);
  if (!result.ok) return null;
  const { submission, snapshot } = result;
  // A cancellation that nobody can undo is hidden at once, but the page has to see it once.
  const items = snapshot.items.map((item) => (item.submissionId === submissionId ? submission : item));
  return { submission, queue: { ...snapshot, items } };
}

/** The turn's own words count, unless they tell of a success that it wasn't. */
function endSummary(own: RuntimeSummary, status: EndStatus): RuntimeSummary {
  const hasOwnWords = own.state === "failed" || (own.state === "completed" && status === "completed");
  if (hasOwnWords && status !== "cancelled") return own;
  const { state, ...words } = endings[status];
  return createRuntimeSummary(state, words);
}
