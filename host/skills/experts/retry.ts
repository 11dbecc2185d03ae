// An install that failed after the user approved it is tried again without asking again.
import { isNonBlank } from "../../../shared/rules.ts";
import type { ExpertPreparationRetry } from "../../../shared/session/session.ts";
import type { InferenceAcceptance, ResumePausedSubmissionRequest } from "../../../shared/session/session-requests.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { newOperationId } from "../../sessions/admission/agent-turn.ts";
import { knownAcceptance } from "../../sessions/admission/queue/acceptances.ts";
import { runtimeOfSession } from "../../sessions/admission/session-operation.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { currentOperationId } from "./dependency-facts.ts";
import { areGranted } from "./preparation/install-coverage.ts";
import type { ExpertPreparation } from "./preparation/preparation-record.ts";
import { changePreparation } from "./preparation/preparation-state.ts";
import { isRecoveryHeld, providerIdOf, registerExpertPreparationRecovery } from "./recovery-job.ts";

/**
 * One code covers an unknown session, a blank mutation id, a preparation that is not the session's
 * current one and a record that fails `isRetryable`.
 */
const notRetryable = "EXPERT_PREPARATION_NOT_RETRYABLE";

/** What the page needs to offer a retry; null when there can be none. */
export function expertPreparationRetry(host: CorvantaBackendHost, sessionId: string): ExpertPreparationRetry | null {
  const preparation = host.expertPreparations.get(sessionId);
  if (!preparation || !failedBeforeModel(preparation) || !areGranted(host, preparation.previews)) return null;
  // A current operation or an open approval withholds the offer, even from a preparation that
  // qualifies by itself.
  if (currentOperationId(host, sessionId) || pendingApprovalOf(host, sessionId)) return null;
  const { id: preparationId, submissionId, operationId, turnMessageId, attempt } = preparation;
  return { preparationId, submissionId, operationId, turnMessageId, attempt };
}

/** Every request for the same attempt gets the first one's answer. */
export async function retryExpertPreparation(
  host: CorvantaBackendHost,
  request: ResumePausedSubmissionRequest,
): Promise<InferenceAcceptance> {
  const { sessionId, mutationId } = request;
  if (!host.sessions.has(sessionId) || !isNonBlank(mutationId)) throw new Error(notRetryable);
  // The lookup and the start of the attempt share one `runExclusive` call, so a second request for
  // the same attempt finds the `retryMutationId` that the first one wrote.
  const acceptance = await runtimeOfSession(host, sessionId).runExclusive(async () => {
    const preparation = host.expertPreparations.get(sessionId);
    const retry = request.expertPreparationRetry;
    if (!preparation || preparation.id !== retry?.preparationId) throw new Error(notRetryable);
    const { retryFromAttempt, retryMutationId } = preparation;
    // Example: retrying failed attempt 1 under mutation id m1 stores attempt 2, `retryFromAttempt`
    // 1 and `retryMutationId` m1. A later request that still expects attempt 1 is a repeat, even
    // under another mutation id, and gets the answer remembered for m1. If that answer is no
    // longer known, it goes on to `startAttempt`, which refuses it because 1 is not 2.
    const isRepeat = retryMutationId && retryFromAttempt === retry.expectedAttempt;
    return (isRepeat && knownAcceptance(host, sessionId, retryMutationId)) || startAttempt(host, preparation, request);
  });
  await host.saved();
  return acceptance;
}

async function startAttempt(
  host: CorvantaBackendHost,
  preparation: ExpertPreparation,
  request: ResumePausedSubmissionRequest,
): Promise<InferenceAcceptance> {
  const { sessionId, submissionId, mutationId, expectedOperationId } = request;
  if (!isRetryable(host, preparation, request)) throw new Error(notRetryable);
  host.validateExpertSelection(preparation.submission.expertContext);
  if (!areGranted(host, preparation.previews)) throw new Error("EXPERT_PREPARATION_AUTHORIZATION_REQUIRED");
  // Reopening comes after the checks and before the record changes. If the inbox refuses, this
  // throws while the preparation still counts as failed, so it can be retried later.
  reopenSubmission(host, request);

  const { attempt } = preparation;
  const next = {
    state: "installing",
    attempt: attempt + 1,
    retryFromAttempt: attempt,
    retryMutationId: mutationId,
  } as const;
  changePreparation(host, preparation, next);
  const operationId = newOperationId();
  // The record read earlier is overlaid with `next`, so the job is registered for the new attempt
  // and not for the failed one.
  const { status, reason } = registerExpertPreparationRecovery(host, { ...preparation, ...next }, operationId);
  if (status === "rejected") {
    // The submission was reopened above, so a rejected job has to settle it as failed again. The
    // suffix keeps this mutation apart from the `:reopen` one. The caller still gets an acceptance
    // with the rejected status, not an error.
    const settlement = { submissionId, mutationId: `${mutationId}:rejected`, expectedOperationId };
    await host.settleSubmission(sessionId, { ...settlement, status: "failed" });
  }

  // Read after a possible settlement, so that the acceptance shows the queue as it is now.
  const inbox = host.getSessionInbox(sessionId);
  const queued = { submission: inbox.get(submissionId) ?? null, queue: inbox.snapshot() };
  const acceptance = host.queueAcceptance({
    status,
    reason,
    ...queued,
    operationId,
    providerId: providerIdOf(preparation),
  });
  // Stored under the id that `retryMutationId` holds, which is where a repeat looks for it.
  host.rememberInferenceAcceptance(sessionId, mutationId, acceptance);
  return acceptance;
}

/**
 * Both approval fields must be set, because the retry asks the user nothing, and the provider must
 * not have started.
 */
function failedBeforeModel({ state, providerStartedAt, approvedAt, approvalId }: ExpertPreparation): boolean {
  return state === "failed" && providerStartedAt === null && approvedAt !== null && approvalId !== null;
}

/**
 * Compares the record with what the request expects, so a page that shows an older state can't
 * start an attempt. The session must also still have its workspace and the user message of the
 * turn. The upper limit keeps `attempt + 1` an exact integer.
 */
function isRetryable(
  host: CorvantaBackendHost,
  preparation: ExpertPreparation,
  request: ResumePausedSubmissionRequest,
) {
  const { sessionId, submissionId, operationId, turnMessageId, attempt } = preparation;
  const session = host.sessions.get(sessionId);
  return (
    failedBeforeModel(preparation) &&
    submissionId === request.submissionId &&
    operationId === request.expectedOperationId &&
    attempt === request.expertPreparationRetry?.expectedAttempt &&
    attempt < Number.MAX_SAFE_INTEGER &&
    session?.workspacePath === preparation.workspacePath &&
    session.messages.some(({ id, role }) => id === turnMessageId && role === "user") &&
    !isRecoveryHeld(host, preparation) &&
    !host.approvalContinuationsBySession.has(sessionId) &&
    !host.pendingCompactionsBySession.has(sessionId)
  );
}

function reopenSubmission(host: CorvantaBackendHost, request: ResumePausedSubmissionRequest): void {
  const { sessionId, submissionId, mutationId, expectedOperationId } = request;
  const inbox = host.getSessionInbox(sessionId);
  // A submission that has left the inbox needs no reopening, and the retry goes on without it.
  if (!inbox.get(submissionId)) return;
  const reopened = inbox.retryFailedPreparation(submissionId, {
    mutationId: `${mutationId}:reopen`,
    expectedOperationId,
  });
  if (!reopened.ok) throw new Error("EXPERT_PREPARATION_RETRY_CONFLICT");
  host.recordSessionQueueSnapshot(sessionId, reopened.snapshot, submissionId);
  host.refreshSubmissionAcceptance(sessionId, submissionId, "paused", reopened.submission, reopened.snapshot);
}
