// Whether the composer sends, stops or resumes. A thread whose turn is halted is never busy.
import { isSubmissionMutable } from "../../../shared/session/queue/submission-rules.ts";
import { isPermissionApproval } from "../../approvals/approval-identity.ts";
import { isComposerEmpty } from "../../composer/editing/composer-text.ts";
import { isSessionComposerBusy, resolveComposerStopMode } from "../../runtime/task-chain.ts";
import { isContentReviewApproval } from "../chrome/rail/content-review.ts";
import { currentSessionRuntimeActive, currentSessionUserPaused } from "../selectors.ts";
import { state } from "../state.ts";
import { pendingSubmissions, sessionRuntimeProjectionStore } from "../stores.ts";

/** By the user, or by a failure or a restart that cut it off. A prompt is also "paused" while its approval waits or runs. */
export function isTurnHalted(): boolean {
  // A pause by the user is checked first, so it halts the turn even while an approval or an unsent
  // message would answer no below.
  if (currentSessionUserPaused()) return true;
  const { session, pendingApproval, approvalResolution, pendingUserMessage } = state;
  if (!session || pendingApproval || approvalResolution || pendingUserMessage) return false;
  const { queue, execution } = sessionRuntimeProjectionStore.get(session.id) ?? {};
  // The status alone isn't enough: a paused item for which isSubmissionMutable holds doesn't count
  // as cut off. Without a projection there is no queue, and the result is false.
  const isCutOff = queue?.items.some((item) => item.status === "paused" && !isSubmissionMutable(item)) === true;
  return isCutOff && !execution?.activeSlot && !currentSessionRuntimeActive();
}

/**
 * The halt is asked before the flags, so a submitting or runningCommandId that is still set can't
 * make a halted thread busy.
 */
export function isComposerBusy(): boolean {
  const { session, operationSessionId, submitting, runningCommandId } = state;
  if (!session || isTurnHalted()) return false;
  return (
    currentSessionRuntimeActive() ||
    isSessionComposerBusy({
      viewedSessionId: session.id,
      operationSessionId,
      pendingSubmissions: pendingSubmissions.forSession(session.id).length,
      submitting,
      runningCommandId,
      resolvingApproval: state.approvalResolution !== null,
    })
  );
}

/**
 * Text in the composer rules out stopping, even while the thread works.
 */
export function isComposerStopMode(): boolean {
  const { session } = state;
  if (!session || isTurnHalted() || !isComposerEmpty()) return false;
  // A content review that waits for its answer offers no stop. Once the answer is being resolved,
  // the checks below decide again.
  if (isContentReviewApproval(state.pendingApproval) && !state.approvalResolution) return false;
  const compaction = sessionRuntimeProjectionStore.get(session.id)?.compaction;
  if (compaction?.queuePaused && compaction.state === "failed") return false;
  // A waiting permission approval counts as work even where isComposerBusy says no.
  const isAtWork = isComposerBusy() || isPermissionApproval(state.pendingApproval);
  return resolveComposerStopMode(isAtWork, state.taskChainBySession[session.id]);
}

/**
 * Never true together with isComposerStopMode, which refuses a halted turn. With text in the
 * composer both are false.
 */
export const isComposerResumeMode = (): boolean => isTurnHalted() && isComposerEmpty();
