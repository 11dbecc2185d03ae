import type { SessionQueueSnapshot, SessionSubmissionSnapshot } from "../../../shared/session/queue/submission.ts";
import { activeStatuses, type SubmissionStatus } from "../../../shared/session/queue/submission-rules.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";

/** A prompt that the page sent and shows until the session's own messages hold it. */
export interface PendingSubmission {
  /** The page's own id until the host's is known. */
  submissionId: string;
  sessionId: string;
  message: SessionMessage;
  /** Whatever the sender wants back. */
  token: unknown;
  status: SubmissionStatus;
}

/** Waiting prompts stand in the queue card or in the turn that they steer, and cancelled ones nowhere. */
const withoutMessage: readonly SubmissionStatus[] = ["queued", "steering", "cancelled", "hidden"];

export class PendingSubmissionStore {
  readonly #submissions = new Map<string, PendingSubmission>();
  readonly #queueRevisions = new Map<string, number>();

  set(
    submissionId: string,
    sessionId: string,
    message: SessionMessage,
    token: unknown,
    status: SubmissionStatus = "queued",
  ): void {
    this.#submissions.set(submissionId, { submissionId, sessionId, message, token, status });
  }

  get(submissionId: string): SessionMessage | null {
    return this.#submissions.get(submissionId)?.message ?? null;
  }

  token(submissionId: string): unknown {
    return this.#submissions.get(submissionId)?.token ?? null;
  }

  /** A prompt that has ended stays so, whatever a late report says. */
  markStatus(submissionId: string, status: SubmissionStatus): void {
    const submission = this.#submissions.get(submissionId);
    if (submission && submission.status !== "completed" && submission.status !== "failed") submission.status = status;
  }

  /** Those that are still under way. */
  forSession(sessionId: string): PendingSubmission[] {
    return [...this.#submissions.values()].filter(
      (submission) => submission.sessionId === sessionId && activeStatuses.includes(submission.status),
    );
  }

  /** The messages that the conversation shows, of one session or of all. */
  values(sessionId?: string): SessionMessage[] {
    return [...this.#submissions.values()]
      .filter((submission) => sessionId === undefined || submission.sessionId === sessionId)
      .filter(({ status }) => !withoutMessage.includes(status))
      .map(({ message }) => message);
  }

  bindTurn(submissionId: string, sessionId: string, turnMessageId: string): void {
    const submission = this.#submissions.get(submissionId);
    if (submission?.sessionId === sessionId) submission.message = { ...submission.message, id: turnMessageId };
  }

  rekey(submissionId: string, nextSubmissionId: string, message?: SessionMessage): void {
    const submission = this.#submissions.get(submissionId);
    if (!submission) return;
    if (nextSubmissionId !== submissionId) this.#submissions.delete(submissionId);
    this.#submissions.set(nextSubmissionId, {
      ...submission,
      submissionId: nextSubmissionId,
      message: message ?? submission.message,
    });
  }

  /** Takes over what the host's queue says; a prompt that it no longer lists stays as it is. */
  reconcileQueue({ sessionId, revision, items }: SessionQueueSnapshot): void {
    if (revision < (this.#queueRevisions.get(sessionId) ?? -1)) return;
    this.#queueRevisions.set(sessionId, revision);
    for (const queued of items) {
      const submission = this.#submissions.get(queued.submissionId);
      if (submission?.sessionId !== sessionId) continue;
      if (leavesNothingToShow(queued)) {
        this.#submissions.delete(queued.submissionId);
        continue;
      }
      submission.status = hasNotStarted(queued) ? "queued" : queued.status;
      submission.message = {
        ...submission.message,
        id: queued.turnMessageId ?? submission.message.id,
        content: queued.displayPrompt || queued.prompt,
      };
    }
  }

  delete(submissionId: string): void {
    this.#submissions.delete(submissionId);
  }

  deleteByMessageIds(messageIds: ReadonlySet<string>): void {
    for (const { submissionId, message } of this.#submissions.values()) {
      if (messageIds.has(message.id)) this.#submissions.delete(submissionId);
    }
  }
}

function leavesNothingToShow({ status, turnMessageId }: SessionSubmissionSnapshot): boolean {
  if (status === "hidden" || status === "cancelled") return true;
  return turnMessageId === null && (status === "completed" || status === "failed");
}

/** Paused before any work on it began. */
function hasNotStarted({ status, operationId, turnMessageId }: SessionSubmissionSnapshot): boolean {
  return status === "paused" && operationId === null && turnMessageId === null;
}
