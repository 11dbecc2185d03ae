// A prompt stands in the conversation from the moment it is sent, under an id of the page's own, until the thread is read
// again with the host's message. In between the host names its submission and then its turn, by events that may come
// before or after its answer.

import type { SessionQueueSnapshot, SessionSubmissionSnapshot } from "../../../../shared/session/queue/submission.ts";
import type { SessionMessage } from "../../../../shared/session/session.ts";
import { messageTimeLabel } from "../../../../shared/text/time-labels.ts";
import { standsInSteeredTurn } from "../../../runtime/submissions/steering-messages.ts";
import { isViewedSession, latestUserMessageId } from "../../selectors.ts";
import { state } from "../../state.ts";
import { pendingSubmissions, sessionRuntimeProjectionStore } from "../../stores.ts";
import { startOperation } from "../operation.ts";
import { startClientExecutionWaterfall } from "./client-steps.ts";
import { migrateTurnProjectionId } from "./turn-migration.ts";

type Prompt = Pick<SessionSubmissionSnapshot, "prompt" | "displayPrompt" | "attachments" | "expertContext">;

interface OpeningPrompt {
  prompt: string;
  /** The page's id of the turn, and of the submission until the host's is known. */
  turnId: string;
  submissionId: string;
  /** What the queue held before the prompt was sent. */
  earlierIds: ReadonlySet<string>;
  previousTurnId: string | null;
}

/** By session: only a thread that is idle gets a prompt that opens its turn at once. */
const openingPrompts = new Map<string, OpeningPrompt>();

export const isOpeningTurn = (sessionId: string, submissionId: string): boolean =>
  openingPrompts.get(sessionId)?.submissionId === submissionId;

function userMessage(id: string, { prompt, displayPrompt, attachments, expertContext }: Prompt): SessionMessage {
  const content = displayPrompt || prompt;
  const shelf = attachments.map(({ kind, path, name: label }) =>
    kind === "image" ? { kind, path, label } : { kind: "file" as const, path, label, added: null, removed: null },
  );
  const blocks = [{ kind: "markdown" as const, text: content }, ...shelf];
  return { id, role: "user", title: "You", content, timestampLabel: messageTimeLabel(), expertContext, blocks };
}

/** Shows a prompt as the viewed thread's next turn. The caller renders. */
export function showOpeningPrompt(sessionId: string, sent: Prompt): void {
  const turnId = `pending-${crypto.randomUUID()}`;
  const message = userMessage(turnId, sent);
  const earlierIds = new Set(state.submissionQueue?.items.map(({ submissionId }) => submissionId));
  const previousTurnId = latestUserMessageId();
  openingPrompts.set(sessionId, { prompt: sent.prompt, turnId, submissionId: turnId, earlierIds, previousTurnId });
  pendingSubmissions.set(turnId, sessionId, message, null, "claimed");
  state.pendingUserMessage = message;
  state.submitting = true;
  startOperation(sessionId, turnId);
  startClientExecutionWaterfall(sent.attachments.length, turnId);
}

/** For the first prompt of a thread, which the welcome surface has shown until the host made the thread. */
export function moveOpeningPrompt(welcomeId: string, sessionId: string): void {
  const opening = openingPrompts.get(welcomeId);
  const message = opening && pendingSubmissions.get(opening.submissionId);
  if (!opening || !message) return;
  openingPrompts.delete(welcomeId);
  openingPrompts.set(sessionId, opening);
  pendingSubmissions.set(opening.submissionId, sessionId, message, null, "claimed");
  state.pendingUserMessage = message;
}

export function nameOpeningPrompt(sessionId: string, submissionId: string): void {
  const opening = openingPrompts.get(sessionId);
  if (!opening) return;
  pendingSubmissions.rekey(opening.submissionId, submissionId);
  opening.submissionId = submissionId;
}

/** For a prompt that was refused, or has to wait after all. */
export function withdrawOpeningPrompt(sessionId: string): void {
  const opening = openingPrompts.get(sessionId);
  if (!opening) return;
  openingPrompts.delete(sessionId);
  pendingSubmissions.delete(opening.submissionId);
  state.runtimeSteps = state.runtimeSteps.filter(({ turnMessageId }) => turnMessageId !== opening.turnId);
  if (state.pendingUserMessage?.id === opening.turnId) state.pendingUserMessage = null;
}

/** Brings the prompts that the conversation shows ahead of the host's messages up to date with a session's queue. */
export function followSentPrompts(queue: SessionQueueSnapshot): void {
  const { sessionId, items } = queue;
  const opening = openingPrompts.get(sessionId);
  if (opening && opening.submissionId === opening.turnId) {
    const own = items.find((item) => item.prompt === opening.prompt && !opening.earlierIds.has(item.submissionId));
    if (own) nameOpeningPrompt(sessionId, own.submissionId);
  }
  pendingSubmissions.reconcileQueue(queue);
  for (const item of items) {
    if (standsInSteeredTurn(item)) pendingSubmissions.delete(item.submissionId);
    else if (item.submissionId === queue.activeSubmissionId) showStartedPrompt(item);
  }
  if (opening) handOverToHostTurn(sessionId, opening);
}

/** Also for a prompt that waited in the queue, or that was sent before the page was loaded. */
function showStartedPrompt(item: SessionSubmissionSnapshot): void {
  const { sessionId, submissionId, status } = item;
  const events = sessionRuntimeProjectionStore.get(sessionId)?.events;
  const turnId =
    item.turnMessageId ??
    events?.findLast((event) => event.submissionId === submissionId && event.turnMessageId)?.turnMessageId;
  if (!turnId) return;
  if (pendingSubmissions.get(submissionId)) pendingSubmissions.bindTurn(submissionId, sessionId, turnId);
  else if (isViewedSession(sessionId) && !state.session?.messages.some(({ id }) => id === turnId)) {
    pendingSubmissions.set(submissionId, sessionId, userMessage(turnId, item), null, status);
  }
}

function handOverToHostTurn(sessionId: string, { submissionId, turnId, previousTurnId }: OpeningPrompt): void {
  // A thread that was read again may hold the message before any event has named it.
  const storedTurnId = isViewedSession(sessionId) ? latestUserMessageId() : null;
  if (storedTurnId && storedTurnId !== previousTurnId)
    pendingSubmissions.bindTurn(submissionId, sessionId, storedTurnId);
  const hostTurnId = pendingSubmissions.get(submissionId)?.id;
  if (hostTurnId === turnId) return;
  openingPrompts.delete(sessionId);
  if (!isViewedSession(sessionId)) return;
  if (hostTurnId) migrateTurnProjectionId(turnId, hostTurnId);
  state.pendingUserMessage = null;
}
