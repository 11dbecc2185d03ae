// Whether the composer sends, stops or resumes. A thread that the user has paused is never busy.
import { isPermissionApproval } from "../../approvals/approval-identity.ts";
import { isComposerEmpty } from "../../composer/editing/composer-text.ts";
import { isSessionComposerBusy, resolveComposerStopMode } from "../../runtime/task-chain.ts";
import { isContentReviewApproval } from "../chrome/rail/content-review.ts";
import { currentSessionRuntimeActive, currentSessionUserPaused } from "../selectors.ts";
import { state } from "../state.ts";
import { pendingSubmissions, sessionRuntimeProjectionStore } from "../stores.ts";

export function isComposerBusy(): boolean {
  const { session, operationSessionId, submitting, runningCommandId } = state;
  if (!session || currentSessionUserPaused()) return false;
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

export function isComposerStopMode(): boolean {
  const { session } = state;
  if (!session || currentSessionUserPaused() || !isComposerEmpty()) return false;
  if (isContentReviewApproval(state.pendingApproval) && !state.approvalResolution) return false;
  const compaction = sessionRuntimeProjectionStore.get(session.id)?.compaction;
  if (compaction && (compaction.queuePaused || !["requested", "completed", "failed"].includes(compaction.state))) {
    return false;
  }
  const isAtWork = isComposerBusy() || isPermissionApproval(state.pendingApproval);
  return resolveComposerStopMode(isAtWork, state.taskChainBySession[session.id]);
}

export const isComposerResumeMode = (): boolean => currentSessionUserPaused() && isComposerEmpty();
