import { isRecord } from "../../../../shared/rules.ts";
import { InferenceAcceptance } from "../../../../shared/session/session-requests.ts";
import type { SessionQueueSnapshot, SessionSubmissionSnapshot } from "../../../../shared/session/submission.ts";
import { sanitizeInferenceAcceptance } from "../../../core/records/persisted-records.ts";
import { queueAround } from "../../queue/shorter-queues.ts";

const AcceptanceAlone = InferenceAcceptance.omit({ submission: true, queue: true });

/**
 * The answers that a session's prompts got, by mutation id. There is one for every prompt of the thread, and each repeats
 * its prompt, mostly in the state in which the queue holds it: that one was judged already and is shared.
 */
export function readAcceptances(
  stored: unknown,
  sessionId: string,
  queue: SessionQueueSnapshot | undefined,
): Map<string, InferenceAcceptance> | null {
  if (!isRecord(stored)) return null;
  const prompts = new Map<unknown, SessionSubmissionSnapshot>(queue?.items.map((item) => [item.submissionId, item]));
  // An answer is given with the queue as it is then, so that all can share what still waits now.
  const waiting = queue && queueAround(queue, null);
  const acceptances = new Map<string, InferenceAcceptance>();
  for (const [mutationId, answer] of Object.entries(stored)) {
    const submission = isRecord(answer) ? knownPrompt(answer.submission, prompts) : undefined;
    const { data } = submission ? AcceptanceAlone.safeParse(answer) : {};
    const acceptance =
      submission && waiting && data?.execution.sessionId === sessionId
        ? { ...data, submission, queue: waiting }
        : sanitizeInferenceAcceptance(answer, sessionId);
    if (acceptance) acceptances.set(mutationId, acceptance);
  }
  return acceptances;
}

/** Every change of a prompt raises its revision. */
function knownPrompt(stored: unknown, prompts: ReadonlyMap<unknown, SessionSubmissionSnapshot>) {
  if (!isRecord(stored)) return undefined;
  const prompt = prompts.get(stored.submissionId);
  return prompt?.revision === stored.revision ? prompt : undefined;
}
