/*
 * Takes a submitted prompt to a response by trying the routes in a fixed order, the ones without a
 * model first. Revisions and answers that are already finished return before anything is prepared.
 * After that `prepareTurn` puts the prompt into the thread and yields the turn record that the
 * remaining routes share. What no route claims goes to the model for a first reply, which the tool
 * loop then continues.
 */
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { isExplicitVideoCorvantaPrompt } from "../../../shared/video/skill-prompt.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { PromptSubmission, TurnOptions } from "../../sessions/admission/agent-turn.ts";
import { createLoopState } from "../loop/loop-state.ts";
import { continueProviderToolLoopForHost } from "../loop/tool-loop.ts";
import { answerPromptRevision, unavailableRevisionResponse } from "../prompt-revision/answer.ts";
import { isExplicitPromptCorvantaSkillPrompt } from "../prompt-revision/instruction.ts";
import { localActionOf, settleLocalAction } from "../settlement/local-action.ts";
import { askFirst, askVisionModel, goesToVisionModel, pauseUnanswered } from "./first-reply.ts";
import { internalTurnOf, prepareTurn } from "./preparation/prepare-turn.ts";
import { stageProjectApproval } from "./project-approvals.ts";
import { hasFinishedAnswer, recoverFinishedAnswer } from "./resuming/resume-turn.ts";
import { type Turn, turnOwner } from "./turn-record.ts";

/** A turn from its prompt on: what the host answers itself, else the model's first reply and the tool loop. */
export async function submitPromptForHostCore(
  host: CorvantaBackendHost,
  submission: PromptSubmission,
  options: TurnOptions,
): Promise<SessionResponse> {
  // Needed before the lookup, since a revision may fall back to the active session.
  const isRevision = isExplicitPromptCorvantaSkillPrompt(submission.prompt);
  const session = sessionOf(host, submission, isRevision);
  if (!session) {
    if (isRevision) return unavailableRevisionResponse(host, submission.sessionId);
    return host.composeUnavailableResponse(
      submission.sessionId || null,
      "The requested session is no longer available.",
    );
  }

  const owner = turnOwner(session.id, options.turnMessageId, options);
  host.setRuntimeTurnMessageId(owner.turnMessageId);
  logPrompt(host, session, submission);
  // The lookup may have found another session than the one submitted, so its id replaces the
  // submitted one.
  if (isRevision) return answerPromptRevision(host, { ...submission, sessionId: session.id }, owner);
  // A turn that is submitted again after its answer was finished gets that answer back instead of
  // asking the model twice.
  if (!internalTurnOf(submission) && hasFinishedAnswer(host, owner)) return recoverFinishedAnswer(host, owner);

  host.fetchUrl403Domains.delete(session.id);
  // The phases belong to the host, not to a session; an internal turn leaves them as they are.
  if (!internalTurnOf(submission)) host.planPhases = [];
  const turn = await prepareTurn(host, submission, owner);
  // The prompt of a confirmed video quotes the chat, whose words must not send it down another route.
  if (isExplicitVideoCorvantaPrompt(turn.prompt)) return askAndLoop(host, turn, askFirst);
  // For an internal turn this is false without the command being staged at all.
  const knowledgeWrite =
    !turn.frame.internalTurn && host.stageKnowledgeCommand(session, submission, owner.turnMessageId);
  if (knowledgeWrite) return knowledgeWrite;
  // Both flags come from `prepareTurn`, which leaves them false for internal turns.
  if (turn.frame.isGameLiveDemoTurn || turn.frame.isWebsiteClonerTurn) return stageProjectApproval(host, turn);
  // Checked before the choice of a model, so that a prompt the host can settle makes no request.
  const localAction = localActionOf(host, turn);
  if (localAction) return settleLocalAction(host, turn, localAction);
  return askAndLoop(host, turn, goesToVisionModel(host, turn) ? askVisionModel : askFirst);
}

/**
 * Serves both kinds of first reply, as `ask` is the only difference. The result of
 * `pauseUnanswered` isn't used, so the loop starts unless that call throws. Each call gives the
 * turn a loop state of its own.
 */
async function askAndLoop(host: CorvantaBackendHost, turn: Turn, ask: typeof askFirst): Promise<SessionResponse> {
  await host.markExpertPreparationStarted(turn.sessionId);
  const reply = await ask(host, turn);
  pauseUnanswered(host, turn, reply);
  return continueProviderToolLoopForHost(host, { ...turn, loop: createLoopState() }, reply);
}

/**
 * A cancelled session is refused first and has no fallback. The active session stands in only
 * where no id was given or the prompt is a revision; an unknown id otherwise yields undefined, so
 * a prompt can't land in the wrong chat.
 */
function sessionOf(
  host: CorvantaBackendHost,
  { sessionId }: PromptSubmission,
  isRevision: boolean,
): Session | undefined {
  if (host.cancelledSessions.has(sessionId)) return undefined;
  const mayUseActive = !sessionId || isRevision;
  return host.sessions.get(sessionId) ?? (mayUseActive ? host.sessions.get(host.activeSessionId ?? "") : undefined);
}

/**
 * Logs the prompt as submitted, before its references are resolved, and just three fields of each
 * attachment.
 */
function logPrompt(host: CorvantaBackendHost, session: Session, { prompt, attachments = [] }: PromptSubmission): void {
  host.logDebugEvent("prompt_submit", session.id, {
    prompt,
    workspacePath: session.workspacePath,
    attachments: attachments.map(({ kind, path, name }) => ({ kind, path, name })),
    activeProviderId: host.providerSettings.activeProviderId,
  });
}
