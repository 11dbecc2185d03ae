// What the user does to a prompt that waits.
import type { SessionQueueSnapshot, SessionSubmissionSnapshot } from "../../../../shared/session/queue/submission.ts";
import { messageTimeLabel } from "../../../../shared/text/time-labels.ts";
import { clearRuntimeError, setRuntimeError, showToast } from "../../notices.ts";
import { render } from "../../render.ts";
import { isViewedSession } from "../../selectors.ts";
import { state } from "../../state.ts";
import { syncSessionQueue } from "./queue-sync.ts";
import { t } from "./texts.ts";

type Submission = SessionSubmissionSnapshot;

/**
 * An empty displayPrompt falls back to prompt too, not just a missing one. If both are empty, the
 * queue card names the attachments instead.
 */
export const shownPrompt = ({ displayPrompt, prompt }: Submission): string => displayPrompt || prompt;

/**
 * Each call draws a new mutationId, so a cancel and its later restore go out as two separate
 * changes.
 */
const addressOf = ({ sessionId, submissionId }: Submission) => ({
  sessionId,
  submissionId,
  mutationId: crypto.randomUUID(),
});

/** Returns true if the host made the change. */
async function changeQueue(sessionId: string, change: Promise<SessionQueueSnapshot>, lead = t("notChanged")) {
  try {
    // The await stands inside the try, so a refusal by the host and an error while its queue is
    // applied both end as false.
    syncSessionQueue(await change);
    clearRuntimeError(lead);
    return true;
  } catch (error) {
    // The user may have moved to another thread during the wait, and a failure of this one isn't
    // reported there.
    if (isViewedSession(sessionId)) setRuntimeError(lead, error);
    return false;
  } finally {
    // syncSessionQueue leaves the drawing to its caller. After a failed steer this render also
    // takes the message back off the screen.
    if (isViewedSession(sessionId)) render();
  }
}

export async function handleSubmissionQueueAction(action: "steer" | "unsteer" | "cancel", item: Submission) {
  if (action === "steer") await steer(item);
  else if (action === "cancel") await cancel(item);
  else await changeQueue(item.sessionId, corvantaApi.unsteerQueuedSubmission(addressOf(item)));
}

/** The prompt moves into the running turn at once, and back if the host doesn't take it there. */
async function steer(item: Submission): Promise<void> {
  const { sessionId, submissionId } = item;
  const turnMessageId = state.operationTurnMessageId;
  if (turnMessageId) {
    // Entries of other turns count as 0, and the extra 0 below covers an empty timeline, where
    // Math.max alone would give -Infinity. Sequences 4 and 9 of this turn beside 12 of another
    // become 4, 9, 0, so the message stands after 9.
    const sequences = state.taskTimeline.map((entry) => (entry.turnMessageId === turnMessageId ? entry.sequence : 0));
    const submittedAt = new Date().toISOString();
    const content = shownPrompt(item);
    state.optimisticSteeringMessages = [
      ...state.optimisticSteeringMessages,
      {
        sessionId,
        submissionId,
        turnMessageId,
        afterSequence: Math.max(0, ...sequences),
        submittedAt,
        message: {
          id: `steering-${submissionId}`,
          role: "user",
          title: "You",
          content,
          timestampLabel: messageTimeLabel(),
        },
      },
    ];
    render();
  }
  // The host's answer is final either way, and must not be read as the steer that the page hoped for.
  const answer = corvantaApi.steerQueuedSubmission(addressOf(item)).finally(() => {
    // This runs before changeQueue receives the answer. Were the entry still there,
    // syncSessionQueue would lay the steer over the host's queue again.
    state.optimisticSteeringMessages = state.optimisticSteeringMessages.filter(
      (one) => one.submissionId !== submissionId,
    );
  });
  await changeQueue(sessionId, answer);
}

/** The host keeps a cancelled prompt for as long as the notice shows. */
async function cancel(item: Submission): Promise<void> {
  if (!(await changeQueue(item.sessionId, corvantaApi.cancelQueuedSubmission(addressOf(item))))) return;
  const restore = () => changeQueue(item.sessionId, corvantaApi.restoreQueuedSubmission(addressOf(item)));
  showToast(t("cancelled"), "neutral", { label: t("restore"), run: restore });
}

export function editQueuedPrompt(
  item: Submission,
  edited: { prompt: string; displayPrompt: string },
): Promise<boolean> {
  const change = { ...addressOf(item), ...edited, attachments: item.attachments };
  return changeQueue(item.sessionId, corvantaApi.editQueuedSubmission(change));
}

export async function reorderQueue(sessionId: string, orderedSubmissionIds: string[]): Promise<void> {
  // The host gets the complete new order of the ids, not a single move.
  const change = { sessionId, orderedSubmissionIds, mutationId: crypto.randomUUID() };
  await changeQueue(sessionId, corvantaApi.reorderQueuedSubmissions(change), t("notReordered"));
}
