/*
 * Admits a prompt to a session's queue and answers once the admission is saved. Repeats are merged
 * by session and mutation id, admissions to one session follow each other, and each admission ends
 * a paused turn before the prompt goes into the inbox and its job is registered. The answer is
 * remembered before the save, so a failed save has to remove it again together with the job and
 * the queued item.
 */
import type { FrozenProviderRoute } from "../../../../shared/providers/frozen-provider-route.ts";
import type { ReviewContinuation } from "../../../../shared/session/queue/submission.ts";
import type { EnqueuePromptRequest, InferenceAcceptance } from "../../../../shared/session/session-requests.ts";
import { digestAhead } from "../../../core/session-log/shared-texts.ts";
import { encodeAhead } from "../../../core/storage/encode-json.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { isQueueSubmissionInput } from "../../queue/submission-input.ts";
import { keepPastedFiles } from "../../threads/pasted-files.ts";
import { newOperationId, submissionJobId } from "../agent-turn.ts";
import { knownAcceptance } from "../queue/acceptances.ts";
import { requireSession } from "../session-operation.ts";
import { reviewAnswerOf } from "./review-answer.ts";

export interface PromptRequest extends EnqueuePromptRequest {
  /** Fixed by the host's own callers. */
  frozenRoute?: FrozenProviderRoute | null;
}

/**
 * Takes a prompt into the session's queue. A repeat of the request, while the first is under way or later, takes in
 * nothing and gets the first answer.
 */
export async function enqueuePrompt(
  host: CorvantaBackendHost,
  request: PromptRequest,
  reviewContinuation?: ReviewContinuation,
): Promise<InferenceAcceptance> {
  const { sessionId, mutationId } = request;
  const expertContext = host.validateExpertSelection(request.expertContext);
  // Encoding the pair as JSON keeps its parts distinct: `["a","b:c"]` and `["a:b","c"]` give
  // different keys, where joining them with a colon would give `a:b:c` for both.
  const key = JSON.stringify([sessionId, mutationId]);
  const admission = host.promptAdmissionsInFlight.run(
    key,
    async () =>
      knownAcceptance(host, sessionId, mutationId) ??
      admitAndSave(host, { ...request, expertContext }, reviewContinuation),
  );
  // Callers that share one admission each get an outer object of their own; the submission and
  // queue inside it are still shared.
  return { ...(await admission) };
}

async function admitAndSave(
  host: CorvantaBackendHost,
  request: PromptRequest,
  continuation?: ReviewContinuation,
): Promise<InferenceAcceptance> {
  const { sessionId } = request;
  // In turn, or a prompt would overtake one that waits for a stopping turn to end.
  const admission = Promise.resolve(host.lastEnqueueBySession.get(sessionId)).then(async () => {
    const keptFiles = keepPastedFiles(host, sessionId, request.attachments);
    // Only the attachments are used from the result. The other two are awaited so that the work on
    // the prompt's text is over before `admit` runs.
    const [attachments] = await Promise.all([keptFiles, encodeAhead(request.prompt), digestAhead(request.prompt)]);
    return admit(host, { ...request, attachments }, continuation);
  });
  // Nothing is awaited between reading the previous entry and setting this one, so two calls can't
  // line up behind the same predecessor. `allSettled` lets the next prompt proceed when this
  // admission fails. The entry covers the admission only, so the next one need not wait for this
  // save.
  if (host.sessions.has(sessionId))
    host.lastEnqueueBySession.set(
      sessionId,
      Promise.allSettled([admission]).then(() => {}),
    );
  const acceptance = await admission;
  try {
    await host.saved();
  } catch (error) {
    takeBack(host, request, acceptance);
    throw error;
  }
  return acceptance;
}

/** A prompt that isn't on disk was not accepted: nothing of it runs, and a repeat of its request starts afresh. */
function takeBack(
  host: CorvantaBackendHost,
  { sessionId, mutationId }: PromptRequest,
  { submission }: InferenceAcceptance,
): void {
  // This comes before the early return because a refusal is remembered too, although it has no
  // submission to withdraw.
  host.inferenceAcceptances.get(sessionId)?.delete(mutationId);
  if (!submission || !host.sessions.has(sessionId)) return;
  const jobId = submissionJobId(submission.submissionId);
  host.inferenceScheduler.cancel(jobId);
  host.registeredSubmissionJobs.delete(jobId);
  const inbox = host.getSessionInbox(sessionId);
  inbox.withdraw(submission.submissionId);
  // The snapshot taken after the withdrawal replaces the one that `admit` recorded with the prompt
  // in it.
  host.recordSessionQueueSnapshot(sessionId, inbox.snapshot());
}

async function admit(
  host: CorvantaBackendHost,
  request: PromptRequest,
  continuation?: ReviewContinuation,
): Promise<InferenceAcceptance> {
  const { sessionId, mutationId, prompt, displayPrompt, attachments, skillId, expertContext } = request;
  requireSession(host, sessionId);
  // The session and the route are checked before a paused turn is ended, so a request that fails
  // here leaves that turn paused.
  host.assertVelmoraLlmRoute();
  const frozenRoute = request.frozenRoute ?? host.resolveFrozenProviderRoute(sessionId);
  // A continuation passed by the caller wins over one worked out from the request.
  const reviewContinuation = continuation ?? reviewAnswerOf(host, request);
  const input = {
    mutationId,
    prompt,
    displayPrompt,
    attachments,
    skillId,
    expertContext,
    promptCorvantaRevisionTarget: request.promptCorvantaRevisionTarget,
    reviewContinuation,
    frozenRoute,
  };
  // Input that doesn't pass this check ends no paused turn and holds no review. The paused turn
  // has to end first, because the new prompt takes its place.
  if (isQueueSubmissionInput(input)) {
    await host.endPausedTurnForNewPrompt(sessionId);
    if (reviewContinuation) await host.holdReviewForTurn(reviewContinuation);
  }
  // It may have been deleted while its paused turn came to an end.
  requireSession(host, sessionId);

  const queued = host.getSessionInbox(sessionId).enqueue(input);
  if (!queued.ok) {
    const refusal = { status: "rejected", reason: "queue_full", submission: null, queue: queued.snapshot } as const;
    // The refusal is remembered under the mutation id just as an acceptance is.
    return remember(host, request, host.queueAcceptance(refusal));
  }
  // Set only after the inbox has taken the prompt, so a full queue leaves the session's route as
  // it was.
  host.frozenRouteBySession.set(sessionId, frozenRoute);
  const { submission, snapshot: queue } = queued;
  const { submissionId } = submission;
  const operationId = newOperationId();
  const job = { sessionId, submissionId, operationId, mutationIdPrefix: mutationId, frozenRoute };
  const { status, reason } = host.registerSubmissionJob(job);
  host.recordSessionQueueSnapshot(sessionId, queue, submissionId);
  const providerId = frozenRoute?.providerId ?? "default";
  return remember(host, request, host.queueAcceptance({ status, reason, submission, queue, operationId, providerId }));
}

function remember(
  host: CorvantaBackendHost,
  { sessionId, mutationId }: PromptRequest,
  acceptance: InferenceAcceptance,
): InferenceAcceptance {
  host.rememberInferenceAcceptance(sessionId, mutationId, acceptance);
  return acceptance;
}
