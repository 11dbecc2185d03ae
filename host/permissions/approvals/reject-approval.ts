import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { toolErrorResult } from "../../../shared/agent/tool-input.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { cancelledPhases } from "../../../shared/session/progress/runtime-summary.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { recordAssistantAnswer } from "../../context/recording/continuation.ts";
import { firstText } from "../../context/recording/items.ts";
import { executionContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { currentResponse } from "../../sessions/state/live-session.ts";
import { isContentReview } from "../reviews/content-review.ts";
import { completeResults, resultOfRun } from "../staging/tool-answers.ts";
import { recordDecision } from "./approval-history.ts";
import { approvedCommandId } from "./pending-approval.ts";
import { changeThread, failTaskChain } from "./thread-updates.ts";

const declined = "The user declined the requested action.";
const notInstalled = "[host] The missing package was not installed. Go on without it, or tell the user.";
const withdrawn = "This tool call was not executed: the user sent a new prompt instead of approving it.";

/**
 * The run that found a package missing, for which the approval would install it. Whatever becomes of the package, the model
 * gets the output of that run.
 */
export function runBeforeInstall(
  host: CorvantaBackendHost,
  { sessionId, retrySuggestion, providerContinuation }: ApprovalRequest,
): ExecutionRecord | null {
  const { executionHistory = [] } = host.sessions.get(sessionId) ?? {};
  const record = providerContinuation && executionHistory.find(({ commandId }) => commandId === retrySuggestion?.id);
  return record ? { ...record, stderr: [record.stderr, notInstalled].filter(Boolean).join("\n") } : null;
}

/** True for a refusal that leaves the turn nothing to go on with. */
export const refusalEndsTurn = (host: CorvantaBackendHost, approval: ApprovalRequest): boolean =>
  host.userPausedSessions.has(approval.sessionId) || !runBeforeInstall(host, approval);

/** Lets go of everything that waited for the approval. */
export async function rejectApproval(host: CorvantaBackendHost, approval: ApprovalRequest): Promise<SessionResponse> {
  const { sessionId } = approval;
  if (approval.kind === "skill_install") host.cancelExpertPreparation(sessionId, approval);
  if (approval.knowledgeBase) host.forgetKnowledgeBaseWrite(approval.knowledgeBase);
  if (approval.nodeProject) await host.discardStagedEvidence(approval.id);
  refuseCalls(host, approval, declined);
  // The calls for pictures were answered when the user was asked.
  if (approval.kind === "image_gen" && approval.turnMessageId) {
    recordAssistantAnswer(host, sessionId, approval.turnMessageId, `${declined} No image was generated.`);
  }
  showDeclined(host);
  changeThread(host, sessionId, { summary: `Approval declined for ${approval.title}.` });
  host.endCloneTask(sessionId, "user-cancelled");
  failTaskChain(host, sessionId, "approval-rejected");
  return currentResponse(host, sessionId);
}

/** For a turn that a new prompt replaces: its question would hold that prompt back. A review stays open. */
export function withdrawApprovalOf(host: CorvantaBackendHost, sessionId: string, submissionId: string): void {
  const approval = pendingApprovalOf(host, sessionId);
  if (approval?.submissionId !== submissionId || isContentReview(approval)) return;
  executionContext.run(sessionId, () => {
    host.clearPendingApproval(sessionId, approval.id);
    recordDecision(host, approval, "rejected");
    refuseCalls(host, approval, withdrawn);
    dropIntentOf(host, approval);
    host.endCloneTask(sessionId, "user-cancelled");
    if (approval.nodeProject) void host.discardStagedEvidence(approval.id);
  });
}

/** The next prompt's model has to know that its call was refused, and not lost. */
function refuseCalls(host: CorvantaBackendHost, approval: ApprovalRequest, reason: string): void {
  const { sessionId, turnMessageId, providerContinuation } = approval;
  // The calls for a project's files were answered when they were collected.
  const intent = host.sessions.get(sessionId)?.pendingIntent;
  if (turnMessageId && intent?.approvalScope && intent.commandSuggestion?.id === approval.commandId) {
    recordAssistantAnswer(host, sessionId, turnMessageId, `${reason} No file of the project was written.`);
  }
  if (!providerContinuation || !turnMessageId) return;
  const run = runBeforeInstall(host, approval);
  const answers = completeResults(providerContinuation, (call) =>
    run ? resultOfRun(call, run) : toolErrorResult(call, reason),
  );
  host.recordContinuation(sessionId, turnMessageId, answers);
}

/**
 * A refusal is in the history a moment before it is saved. If the last run ended in between, its card is back, and the
 * action could be approved although the model is told for good that it didn't run. So the refusal is completed.
 */
export function rejectRefusedApprovals(host: CorvantaBackendHost): void {
  for (const approval of [...host.pendingApprovalBySession.values()].filter((one) => wasRefused(host, one))) {
    host
      .resolveApproval({ sessionId: approval.sessionId, approvalId: approval.id, decision: "reject" })
      .catch((error) => console.warn(`The refusal of approval ${approval.id} could not be completed.`, error));
  }
}

function wasRefused(host: CorvantaBackendHost, approval: ApprovalRequest): boolean {
  const { sessionId, turnMessageId, providerContinuation } = approval;
  if (!providerContinuation || !turnMessageId) return false;
  host.ensureContextHistory(sessionId);
  return host.contextManager
    .turnItems(sessionId, turnMessageId)
    .some(
      (item) =>
        item.type === "function_call_output" &&
        providerContinuation.previousToolCalls.some(({ id }) => id === item.callId) &&
        [declined, withdrawn].includes(firstText(item) ?? ""),
    );
}

export function showDeclined(host: CorvantaBackendHost): void {
  host.setRuntimeSummary("failed", {
    currentPhase: cancelledPhases.declined,
    nextStep: "Continue with a new request when ready.",
    blockingReason: declined,
    verificationStatus: "idle",
  });
}

/** An intent that outlived its approval would keep the turn from being resumed, and could be run by a later one. */
export function dropIntentOf(host: CorvantaBackendHost, approval: ApprovalRequest): void {
  const session = host.sessions.get(approval.sessionId);
  if (!session?.pendingIntent) return;
  const isOwn = session.pendingIntent.commandSuggestion?.id === (approvedCommandId(approval) ?? null);
  if (!isOwn) return;
  const isFileIntent = approval.filePermission && session.pendingIntent.kind !== "confirm_command";
  const pendingIntent = isFileIntent ? host.pendingIntentAfterFileApprovalCancellation(session, approval) : null;
  changeThread(host, session.id, { pendingIntent });
}
