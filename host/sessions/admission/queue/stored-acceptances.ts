// An acceptance is stored without its queue and names its prompt instead of repeating it: the queue is stored beside it.
import { isRecord } from "../../../../shared/rules.ts";
import type { SessionQueueSnapshot } from "../../../../shared/session/queue/submission.ts";
import { InferenceAcceptance } from "../../../../shared/session/session-requests.ts";
import { sanitizeInferenceAcceptance } from "../../../core/records/persisted-records.ts";
import { queueAround, unfinishedOrLatest } from "../../queue/shorter-queues.ts";

type Acceptances = Map<string, InferenceAcceptance>;

/**
 * Judges an answer without the two parts that the queue supplies on reading.
 */
const AcceptanceAlone = InferenceAcceptance.omit({ submission: true, queue: true });

export function storedAcceptances(acceptances: Acceptances): Record<string, unknown> {
  // Takes the queue out and leaves only the prompt's id, or null for an answer without a prompt.
  const entries = [...acceptances].map(([mutationId, { submission, queue: _, ...acceptance }]) => [
    mutationId,
    { ...acceptance, submissionId: submission?.submissionId ?? null },
  ]);
  return Object.fromEntries(entries);
}

/** The answers that a session's prompts got, by mutation id. Earlier releases stored them whole. */
export function readAcceptances(
  stored: unknown,
  sessionId: string,
  queue: SessionQueueSnapshot | undefined,
): Acceptances | null {
  if (!isRecord(stored)) return null;
  const prompts = new Map(queue?.items.map((item) => [item.submissionId as unknown, item]));
  // An answer stored whole names its prompt at submission.submissionId, a shorter one at
  // submissionId; both lead to the queue's own item.
  const promptOf = (answer: unknown) =>
    isRecord(answer)
      ? prompts.get(isRecord(answer.submission) ? answer.submission.submissionId : answer.submissionId)
      : undefined;
  const acceptances: Acceptances = new Map();
  for (const [mutationId, answer] of unfinishedOrLatest(Object.entries(stored), ([, answer]) => promptOf(answer))) {
    const submission = promptOf(answer) ?? null;
    const { data } = AcceptanceAlone.safeParse(answer);
    // A rejected answer may lack a prompt in the queue. Any other without one, or with another
    // session's id, goes to the sanitizer, as does every answer when there is no queue.
    const fitsQueue = queue && data?.execution.sessionId === sessionId && (submission || data.status === "rejected");
    const acceptance = fitsQueue
      ? { ...data, submission, queue: queueAround(queue, submission?.submissionId ?? null) }
      : sanitizeInferenceAcceptance(answer, sessionId);
    // An answer that can be read neither way is left out, and the rest are kept.
    if (acceptance) acceptances.set(mutationId, acceptance);
  }
  return acceptances;
}
