// The send path: from the draft in the composer to a prompt in the host's queue.

import type { SessionQueueSnapshot } from "../../../../shared/session/queue/submission.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { FirstPromptRequest, InferenceAcceptance } from "../../../../shared/session/session-requests.ts";
import { acknowledgeContentReviewAnswer, contentReviewAnswer } from "../../../approvals/review/review-rail.ts";
import { composerAttachmentsUnderWay } from "../../../composer/attachments/attachment-list.ts";
import { getComposerText, isComposerEmpty, setComposerText } from "../../../composer/editing/composer-text.ts";
import { neighbours } from "../../../composer/neighbours.ts";
import { findConversationSkill } from "../../../composer/skills/active-skill.ts";
import { titleBesideCard } from "../../../composer/starter/catalog/lookups.ts";
import { createLatestOnlyGuard } from "../../../controls/latest-only.ts";
import { conversationScrollFollower } from "../../../conversation/frame/scrolling.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { findCommandSurfaceAction, runCommandSurfaceAction } from "../../chrome/palette/slash-commands.ts";
import { clearRuntimeError, setRuntimeError } from "../../notices.ts";
import { render } from "../../render.ts";
import { isViewedSession, viewedThreadArrival } from "../../selectors.ts";
import { promoteSidebarSessionToWorkspaceTop } from "../../sidebar/arrange/thread-order.ts";
import { state } from "../../state.ts";
import { sessionRuntimeProjectionStore } from "../../stores.ts";
import { refreshAfterChange } from "../../threads/bootstrap-refresh.ts";
import { noteUsedThread } from "../../threads/drafts.ts";
import { isWelcomeSession } from "../../threads/new-thread.ts";
import { applySessionView } from "../../threads/session-view.ts";
import { syncViewingSessionOperation } from "../../threads/turn-state.ts";
import { isComposerBusy } from "../composer-mode.ts";
import { syncSessionQueue } from "../queue/queue-sync.ts";
import { admitControlCommand } from "../requests/control-commands.ts";
import { applyAssistantDelta } from "../stream/assistant-stream.ts";
import { composePrompt } from "./compose-prompt.ts";
import { moveOpeningPrompt, nameOpeningPrompt, showOpeningPrompt, withdrawOpeningPrompt } from "./sent-prompts.ts";
import { takeDraft } from "./submitted-draft.ts";

const t = defineTexts({
  notSent: { "zh-CN": "提示未能发送", "en-US": "Failed to submit the prompt" },
  queueFull: {
    "zh-CN": "等待中的提示太多了，请稍后再试，或先取消一些。",
    "en-US": "Too many prompts are waiting. Try again later, or cancel some.",
  },
  refused: { "zh-CN": "这个对话现在无法接收提示。", "en-US": "This chat can't take a prompt right now." },
});

/**
 * Waits first and reads the session and text afterwards, so that what goes out is what the
 * composer holds once the waits are over. A wait that resolves to false ends the attempt without a
 * message and leaves the text in place.
 */
export async function handleSubmit(): Promise<void> {
  if (isComposerEmpty()) return;
  for (const underWay of [viewedThreadArrival(), composerAttachmentsUnderWay()]) {
    if (underWay && !(await isStillMeant(underWay))) return;
  }
  const { session } = state;
  if (!session) return;
  const isBehindFirst = threadsToCome.has(session.id);
  if (!isBehindFirst && neighbours.submitThreadStarterPoster()) return;

  const text = getComposerText().trim();
  // A slash command counts only on its own: the same text with one attachment or an active skill
  // goes out as a prompt.
  const isBare = state.composerAttachments.length === 0 && state.activeComposerSkillId === null;
  const command = isBare ? findCommandSurfaceAction(text) : undefined;
  if (!command) {
    await sendDraft(session, text);
  } else if (isBehindFirst) {
    // A command acts on a thread, which isn't there yet.
    return;
  } else if (command.kind === "local" || admitControlCommand(command.command)) {
    // Emptied before the command runs, so what the user types while it is under way isn't wiped
    // when it ends. A control command that isn't admitted doesn't get here and keeps its text.
    setComposerText("");
    await runCommandSurfaceAction(command);
  }
}

/**
 * One guard for all waiting submissions: if the user sends twice during the same upload, the first
 * call finds itself outdated and only the second goes on, so the draft leaves once.
 */
const waits = createLatestOnlyGuard();

/** For a draft that waits for its thread or its attachments: whoever types on, or goes elsewhere, isn't done with it. */
async function isStillMeant(underWay: Promise<boolean>): Promise<boolean> {
  const sessionId = state.session?.id;
  const text = getComposerText();
  const isLatest = waits.begin();
  return (await underWay) && isLatest() && isViewedSession(sessionId) && getComposerText() === text;
}

/** Those that a first prompt is creating, by the welcome surface on which it was sent. Further prompts wait for them. */
const threadsToCome = new Map<string, Promise<string>>();

/**
 * The skill, the content review answer and opensTurn are read ahead of takeDraft, which empties
 * the composer. A prompt that isn't composed, or a preflight that resolves to false, returns
 * before that and leaves the draft in place.
 */
async function sendDraft(session: Session, text: string): Promise<void> {
  const skill = findConversationSkill(state.activeComposerSkillId);
  const composed = neighbours.routeVideoPrompt(composePrompt(text, skill), session.id, text);
  if (!composed) return;
  const preflight = composed.skillId && neighbours.skillPreflight?.(composed.skillId);
  if (preflight && !(await preflight)) return;
  const contentReview = contentReviewAnswer();
  const threadToCome = threadsToCome.get(session.id);
  const opensTurn = !isComposerBusy() && !state.pendingApproval;
  const { attachments, expert: expertContext, workspacePath, restoreSubmittedDraft } = takeDraft(session);
  const request = { ...composed, attachments, expertContext, mutationId: crypto.randomUUID() };

  if (opensTurn) showOpeningPrompt(session.id, request);
  clearRuntimeError();
  conversationScrollFollower.follow(true);
  render();
  try {
    // Has to be asked first: until the thread exists the session is still the welcome surface, and
    // a second prompt would otherwise create a second thread. The first prompt opens the turn, so
    // this one passes false; if creating the thread fails, the await throws and this draft goes
    // through the catch as well.
    if (threadToCome) {
      takeAcceptance(await corvantaApi.enqueuePrompt({ ...request, sessionId: await threadToCome }), false);
    } else if (isWelcomeSession(session)) {
      const thread = openThread(session.id, { ...request, workspacePath, title: titleBesideCard(text, attachments) });
      // No await lies between the call and this line, so a further submission can't run before the
      // thread is registered. Removing it in finally lets a new attempt follow a failure, while
      // prompts already waiting hold the promise itself.
      threadsToCome.set(session.id, thread);
      await thread.finally(() => threadsToCome.delete(session.id));
    } else {
      const promptCorvantaRevisionTarget = neighbours.revisionTarget(composed.prompt, session);
      const queued = { ...request, sessionId: session.id, contentReview, promptCorvantaRevisionTarget };
      takeAcceptance(await corvantaApi.enqueuePrompt(queued), opensTurn);
      noteUsedThread(session.id);
      promoteSidebarSessionToWorkspaceTop(session.workspacePath, session.id);
    }
    if (contentReview) acknowledgeContentReviewAnswer(contentReview);
  } catch (error) {
    if (opensTurn) withdrawOpeningPrompt(session.id);
    const isBack = restoreSubmittedDraft();
    // Told in whatever thread the user is by now: nothing else says that the prompt is lost. One that comes back because
    // the first of its thread has failed leaves that one's text on the screen.
    if (!threadToCome || !isBack) setRuntimeError(t("notSent"), error, isBack ? "" : text);
  }
  syncViewingSessionOperation();
  render();
}

/** Resolves to the id of the thread. */
async function openThread(welcomeId: string, request: FirstPromptRequest): Promise<string> {
  const modelPreference = neighbours.currentAccountModelPreference() ?? undefined;
  const { session, acceptance } = await corvantaApi.createSessionAndEnqueuePrompt({ ...request, modelPreference });
  // During the request the user may have gone elsewhere. The thread is then not opened for them,
  // yet its acceptance still counts, and the id comes from the queue, which doesn't depend on a
  // session being returned.
  if (session && isViewedSession(welcomeId)) {
    enterCreatedThread(session);
    moveOpeningPrompt(welcomeId, session.id);
  } else {
    withdrawOpeningPrompt(welcomeId);
  }
  takeAcceptance(acceptance, true);
  // Not awaited, so prompts waiting for the id don't wait for the refresh as well.
  void listCreatedThread(acceptance.queue);
  return acceptance.queue.sessionId;
}

/**
 * Turns a refusal into an exception, so the catch in sendDraft treats it like a failed request. A
 * prompt that opens a turn gets the submission's id if it runs at once; with another accepted
 * status its opening prompt is withdrawn, and the synced queue tells of it.
 */
function takeAcceptance(acceptance: InferenceAcceptance, opensTurn: boolean): void {
  const { status, reason, submission, queue } = acceptance;
  if (status === "rejected" || !submission) throw new Error(t(reason === "queue_full" ? "queueFull" : "refused"));
  sessionRuntimeProjectionStore.applyAcceptance(acceptance);
  if (opensTurn && status === "running") nameOpeningPrompt(queue.sessionId, submission.submissionId);
  else if (opensTurn) withdrawOpeningPrompt(queue.sessionId);
  syncSessionQueue(queue);
}

/** The welcome surface becomes the thread: what the user has begun to draft stays, and so does what was streamed. */
function enterCreatedThread(thread: Session): void {
  // Comes before applySessionView because state.session must still be the welcome surface here,
  // whose id is passed along.
  noteUsedThread(thread.id, state.session?.id);
  applySessionView(thread);
  // Only after the thread's view is applied, as applyAssistantDelta is meant for events of the
  // viewed session.
  for (const event of sessionRuntimeProjectionStore.get(thread.id)?.events ?? []) applyAssistantDelta(event);
}

async function listCreatedThread(queue: SessionQueueSnapshot): Promise<void> {
  await refreshAfterChange();
  syncSessionQueue(queue);
  render();
}
