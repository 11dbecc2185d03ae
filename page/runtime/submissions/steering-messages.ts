// Prompts that were sent into a running turn: they stand inside it, after the entries that it had when they came.

import type { SessionSubmissionSnapshot, SteeringMessageAnchor } from "../../../shared/session/queue/submission.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";
import { messageTimeLabel } from "../time-labels.ts";

export interface SteeringItem extends SteeringMessageAnchor {
  message: SessionMessage;
  /** The model hasn't been given it yet. */
  isWaiting?: boolean;
}

/** A steering prompt that the page shows before the host's queue holds it. */
export interface OptimisticSteeringMessage extends SteeringItem {
  sessionId: string;
  submissionId: string;
}

/** The steering of the session that the page shows: what its queue holds, then what is still on its way there. */
export function steeringMessagesForSession(
  sessionId: string | null,
  submissions: readonly SessionSubmissionSnapshot[],
  optimisticMessages: readonly OptimisticSteeringMessage[],
): SteeringItem[] {
  if (!sessionId) return [];
  const queued = projectSteeringMessages(submissions, sessionId);
  const queuedIds = new Set(queued.map(({ message }) => message.id));
  const onTheirWay = optimisticMessages.filter(
    (optimistic) => optimistic.sessionId === sessionId && !queuedIds.has(optimistic.message.id),
  );
  return [...queued, ...onTheirWay];
}

/** False for a steering prompt that its turn never answered, and that has become a turn of its own. */
export function standsInSteeredTurn({ steeringMessage, turnMessageId }: SessionSubmissionSnapshot): boolean {
  return (
    steeringMessage !== undefined && (turnMessageId ?? steeringMessage.turnMessageId) === steeringMessage.turnMessageId
  );
}

/** The steering of one session, or of all. A prompt that has done its steering keeps its place. */
export function projectSteeringMessages(
  submissions: readonly SessionSubmissionSnapshot[],
  sessionId?: string,
): SteeringItem[] {
  return submissions
    .filter((submission) => sessionId === undefined || submission.sessionId === sessionId)
    .filter(({ status }) => status !== "failed" && status !== "cancelled" && status !== "hidden")
    .flatMap((submission) =>
      submission.steeringMessage && standsInSteeredTurn(submission)
        ? [
            {
              ...submission.steeringMessage,
              message: steeringMessage(submission, submission.steeringMessage),
              ...(submission.status === "steering" && { isWaiting: true }),
            },
          ]
        : [],
    )
    .sort(
      (left, right) =>
        left.afterSequence - right.afterSequence || Date.parse(left.submittedAt) - Date.parse(right.submittedAt),
    );
}

function steeringMessage(
  { submissionId, displayPrompt, prompt }: SessionSubmissionSnapshot,
  { submittedAt }: SteeringMessageAnchor,
): SessionMessage {
  return {
    id: `steering-${submissionId}`,
    role: "user",
    title: "You",
    content: displayPrompt || prompt,
    timestampLabel: messageTimeLabel(submittedAt),
  };
}
