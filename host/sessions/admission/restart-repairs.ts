// What the last run left in the middle: nothing of it goes on by itself, and none of it may be lost.

import type { SessionSubmissionSnapshot } from "../../../shared/session/queue/submission.ts";
import {
  activeStatuses,
  compareSubmissionPriority,
  isSubmissionMutable,
} from "../../../shared/session/queue/submission-rules.ts";
import type { InferenceAcceptance } from "../../../shared/session/session-requests.ts";
import { steeringProgress } from "../../context/recording/steering.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { dropInterruptedIntent, isPausedTurn, type PausedTurn } from "../pause/continuation-check.ts";
import { pendingApprovalOf } from "../settlement/pending-approval.ts";
import { recordTurnEnd } from "../settlement/turn-ends.ts";
import { fixRoute } from "../settlement/turn-route.ts";
import { consumePendingSteers } from "../steering/pending-steers.ts";
import { steeringAnchor } from "../steering/steerable-turn.ts";
import { requireSession } from "./session-operation.ts";

/** Pauses the prompts that were being worked on; returns true if there is anything new to store. */
export function pauseInterruptedSubmissions(host: CorvantaBackendHost): boolean {
  let hasChanged = false;
  for (const sessionId of sessionsWithWork(host)) {
    const inbox = host.getSessionInbox(sessionId);
    for (const { submissionId, operationId, status } of inbox.snapshot().items) {
      if (status !== "claimed" && status !== "running") continue;
      const mutationId = `recovery:${submissionId}:${operationId}:paused`;
      const paused = inbox.settle(submissionId, "paused", mutationId, operationId ?? undefined);
      if (!paused.ok) continue;
      host.recordSessionQueueSnapshot(sessionId, paused.snapshot, submissionId);
      hasChanged = true;
    }
    for (const item of inbox.snapshot().items.filter(isPausedTurn)) {
      dropInterruptedIntent(host, sessionId);
      const changes = [showLostPrompt(host, item), restoreSteers(host, item)];
      hasChanged ||= changes.includes(true);
      if (!pendingApprovalOf(host, sessionId)) recordTurnEnd(host, sessionId, "paused");
    }
    const queue = inbox.snapshot();
    const acceptances = [...(host.inferenceAcceptances.get(sessionId)?.values() ?? [])];
    for (const item of queue.items) {
      if (item.status !== "paused" || !acceptances.some((acceptance) => isOutdated(acceptance, item))) continue;
      host.refreshSubmissionAcceptance(sessionId, item.submissionId, "paused", item, queue);
      hasChanged = true;
    }
  }
  host.restoreUserPauses();
  holdQueuesBehindPausedTurns(host);
  return hasChanged;
}

/** A turn is on disk as running a moment before its prompt is in the thread. */
function showLostPrompt(host: CorvantaBackendHost, turn: PausedTurn): boolean {
  const { sessionId, turnMessageId, attachments } = turn;
  if (requireSession(host, sessionId).messages.some(({ id }) => id === turnMessageId)) return false;
  host.showPrompt(turn, turn, attachments);
  return true;
}

/** The history is written at once and the queue a little later, so a prompt may still wait that the model has been given. */
function restoreSteers(host: CorvantaBackendHost, { sessionId, operationId, turnMessageId }: PausedTurn): boolean {
  const inbox = host.getSessionInbox(sessionId);
  const { revision, items } = inbox.snapshot();
  for (const { submissionId } of items.filter(isSubmissionMutable)) {
    const progress = steeringProgress(host, sessionId, turnMessageId, submissionId);
    if (!progress) continue;
    const mutationId = (step: string) => `recovery:${submissionId}:${operationId}:${step}`;
    const steered = inbox.steer(submissionId, mutationId("steer"), steeringAnchor(host, sessionId, turnMessageId));
    if (steered.ok) host.recordSessionQueueSnapshot(sessionId, steered.snapshot, submissionId);
    if (progress === "answered") consumePendingSteers(host, sessionId, operationId, turnMessageId, [{ submissionId }]);
  }
  return inbox.snapshot().revision !== revision;
}

/** A follow-up that ran first would replace the checkpoint from which the interrupted turn resumes. */
function holdQueuesBehindPausedTurns(host: CorvantaBackendHost): void {
  for (const [sessionId, { items }] of host.sessionInboxSnapshots) {
    const hasPausedTurn = items.some(({ status, operationId }) => status === "paused" && operationId !== null);
    const isHeld = host.userPausedSessions.has(sessionId) || pendingApprovalOf(host, sessionId) !== null;
    if (hasPausedTurn && !isHeld) host.pausedPromptSessions.add(sessionId);
  }
}

/** True for an answer that still shows the paused prompt at work. */
function isOutdated({ submission, execution }: InferenceAcceptance, paused: SessionSubmissionSnapshot): boolean {
  if (submission?.submissionId !== paused.submissionId) return false;
  return (
    submission.status !== "paused" ||
    execution.activeSlot ||
    execution.operationId !== null ||
    execution.turnMessageId !== paused.turnMessageId ||
    !["paused", "awaiting_approval"].includes(execution.state)
  );
}

/** Lets the prompts that were waiting wait again; those of a session that something holds stay until it goes on. */
export function admitQueuedSubmissions(host: CorvantaBackendHost): void {
  if (sessionsWithWork(host).length === 0) return;
  // The account comes first: a turn needs its catalogue for the model's wire and reasoning effort.
  host
    .getAccountBootstrap()
    .catch((error) => console.warn("The account could not be restored before the waiting prompts.", error))
    .then(() => host.disposed || registerWaitingPrompts(host));
}

function registerWaitingPrompts(host: CorvantaBackendHost): void {
  for (const sessionId of sessionsWithWork(host)) {
    if (host.isSubmissionDispatchPaused(sessionId)) continue;
    const { items } = host.getSessionInbox(sessionId).snapshot();
    for (const item of items.toSorted(compareSubmissionPriority)) {
      const { submissionId, status } = item;
      if (status !== "queued" && status !== "steering") continue;
      host.registerSubmissionJob({
        sessionId,
        submissionId,
        operationId: `recovery-${submissionId}`,
        mutationIdPrefix: `recovery:${submissionId}`,
        frozenRoute: fixRoute(host, item),
      });
    }
  }
}

/** Where no prompt has work before it, the queue need not be taken into use. */
function sessionsWithWork(host: CorvantaBackendHost): string[] {
  return [...host.sessionInboxSnapshots]
    .filter(([, { items }]) => items.some(({ status }) => activeStatuses.includes(status)))
    .map(([sessionId]) => sessionId);
}
