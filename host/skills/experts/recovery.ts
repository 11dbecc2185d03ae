// Preparations that nothing works on any more. None of them may hold its session's queue for ever.
import { executionContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { currentOperationId } from "./dependency-facts.ts";
import {
  type ExpertPreparation,
  hasEnded,
  isUnderWay,
  matchesPreparationOwner,
} from "./preparation/preparation-record.ts";
import { changePreparation } from "./preparation/preparation-state.ts";
import { registerExpertPreparationRecovery } from "./recovery-job.ts";

/** Takes up what the last run left unfinished. */
export function recoverExpertPreparations(host: CorvantaBackendHost): void {
  for (const preparation of host.expertPreparations.values()) {
    const { sessionId, state } = preparation;
    if (state === "provider_started") showInterruption(host, preparation);
    if (state === "awaiting_approval") reviveExpertPreparation(host, sessionId);
    if (!isUnderWay(preparation)) continue;
    // The account comes first: a turn needs its catalogue for the model's wire and reasoning effort.
    host
      .getAccountBootstrap()
      .catch((error) => console.warn("The account could not be restored before an expert's turn.", error))
      .then(() => host.disposed || host.resumePausedSessionQueue(sessionId));
  }
}

/** Restarts or ends the session's preparation if it is unfinished and no work, job or approval stands behind it. */
export function reviveExpertPreparation(host: CorvantaBackendHost, sessionId: string): void {
  const preparation = host.expertPreparations.get(sessionId);
  if (!preparation || hasEnded(preparation) || preparation.state === "provider_started") return;
  if (host.disposed || currentOperationId(host, sessionId)) return;

  const approval = pendingApprovalOf(host, sessionId);
  if (approval && matchesPreparationOwner(preparation, approval)) return;
  if (isUnderWay(preparation)) registerExpertPreparationRecovery(host, preparation);
  else changePreparation(host, preparation, { state: "failed" });
}

function showInterruption(host: CorvantaBackendHost, { sessionId, submissionId }: ExpertPreparation): void {
  // The record keeps this state when its turn has ended behind a later approval.
  const isUnfinished = host.getSessionInbox(sessionId).get(submissionId)?.status === "paused";
  const canGoOn = pendingApprovalOf(host, sessionId) || host.toolLoopCheckpoints.get(sessionId)?.resumeState;
  if (!isUnfinished || canGoOn) return;
  executionContext.run(sessionId, () =>
    host.setRuntimeSummary("draft", {
      currentPhase: "任务已中断",
      nextStep: "检查已保留的结果后重试。",
      blockingReason: "已开始执行的原任务没有可安全重放的检查点。",
      verificationStatus: "pending",
    }),
  );
  host.schedulePersist();
}
