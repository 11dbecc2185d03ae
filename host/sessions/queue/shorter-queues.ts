// A queue holds every prompt that its thread ever had. Where it is repeated again and again, only some of them matter.
import type { SessionQueueSnapshot, SessionSubmissionSnapshot } from "../../../shared/session/queue/submission.ts";
import { activeStatuses } from "../../../shared/session/queue/submission-rules.ts";
import type { InferenceAcceptance } from "../../../shared/session/session-requests.ts";

/**
 * The queue without its ended prompts, but for the one concerned: what acceptances and log events keep, so that they
 * don't grow with the thread.
 */
export function queueAround(queue: SessionQueueSnapshot, submissionId: string | null): SessionQueueSnapshot {
  return withItems(queue, (item) => isActive(item) || item.submissionId === submissionId);
}

const longPrompt = 4_000;

/**
 * The same for the thread's log, which tells the queue anew at every change. A long prompt stands there whole when it is
 * queued or edited; once its turn has begun, the thread's message has it.
 */
export function queueForLog(queue: SessionQueueSnapshot, submissionId: string | null): SessionQueueSnapshot {
  const shorter = queueAround(queue, submissionId);
  const isNews = (item: SessionSubmissionSnapshot) => item.submissionId === submissionId && !item.turnMessageId;
  const items = shorter.items.map((item) => ({ ...promptForLog(item), ...(isNews(item) && { prompt: item.prompt }) }));
  return { ...shorter, items };
}

/** For what is logged beside the queue. */
export const promptForLog = (item: SessionSubmissionSnapshot): SessionSubmissionSnapshot => ({
  ...item,
  prompt: item.prompt.slice(0, longPrompt),
  displayPrompt: item.displayPrompt.slice(0, longPrompt),
});

/** The page reads a thread again when a prompt of it has ended; until then it knows the prompt from the queue alone. */
const endedLately = 3;

/** The queue as every event carries it: of the ended prompts those that the page still shows something of. */
export function queueForPage(queue: SessionQueueSnapshot, submissionId: string | null): SessionQueueSnapshot {
  const latest = queue.items.filter((item) => !isActive(item)).slice(-endedLately);
  const shown = withItems(
    queue,
    (item) =>
      isActive(item) ||
      // It can be restored for a moment.
      item.status === "cancelled" ||
      // It keeps its place inside the turn that it steered.
      item.steeringMessage !== undefined ||
      item.submissionId === submissionId ||
      latest.includes(item),
  );
  return { ...shown, items: shown.items.map(withoutRepeatedPrompt) };
}

/** The page shows the prompt itself where there is no other text for it. */
const withoutRepeatedPrompt = (item: SessionSubmissionSnapshot): SessionSubmissionSnapshot =>
  item.displayPrompt === item.prompt ? { ...item, displayPrompt: "" } : item;

/** What has become of the prompts. By its revision it is older than any queue, so no page takes it for the thread's. */
export function withoutPrompts(queue: SessionQueueSnapshot): SessionQueueSnapshot {
  return { ...queue, revision: -1, items: queue.items.map((item) => ({ ...item, prompt: "", displayPrompt: "" })) };
}

export function acceptanceForPage(acceptance: InferenceAcceptance): InferenceAcceptance {
  const { submission, queue } = acceptance;
  return {
    ...acceptance,
    submission: submission && withoutRepeatedPrompt(submission),
    queue: queueForPage(queue, submission?.submissionId ?? null),
  };
}

const isActive = ({ status }: SessionSubmissionSnapshot) => activeStatuses.includes(status);

function withItems(queue: SessionQueueSnapshot, isKept: (item: SessionSubmissionSnapshot) => boolean) {
  return { ...queue, items: queue.items.filter(isKept) };
}

/** Enough for every repeat of a request that can still be on its way when its prompt has ended. */
const latestAnswers = 8;

/** Of the answers that a thread's requests got, those that are worth keeping: for unfinished prompts, and the last few. */
export function unfinishedOrLatest<Answer>(
  answers: readonly Answer[],
  promptOf: (answer: Answer) => SessionSubmissionSnapshot | null | undefined,
): Answer[] {
  return answers.filter((answer, position) => {
    const prompt = promptOf(answer);
    return position >= answers.length - latestAnswers || (prompt && isActive(prompt));
  });
}
