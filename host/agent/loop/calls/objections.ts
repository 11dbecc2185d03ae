// What stops a reply as a whole, before any of its calls is looked at.

import { toolErrorResult } from "../../../../shared/agent/tool-input.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { asksForPowerPoint } from "../../../context/recording/turn-input.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { hasApprovedDeck } from "../../../permissions/reviews/ppt-workflow.ts";
import { canonicalSecurityPath } from "../../../permissions/security/canonical-path.ts";
import { fileToolTargets } from "../../../permissions/security/file-targets.ts";
import type { ProviderCompletion } from "../../../providers/service/provider-completion.ts";
import { availableSession } from "../../../sessions/state/live-session.ts";
import { newestPicture } from "../../../sessions/state/newest-picture.ts";
import { isPptCorvantaOutlineConfirmationTurn, isPptCorvantaStyleConfirmationTurn } from "../../tools/ppt-stages.ts";
import { findDuplicateToolCallId } from "../../tools/tool-results.ts";
import { isImage } from "../../turn/preparation/prepare-turn.ts";
import { closeCalls } from "../answer-calls.ts";
import { forceFinalAnswer } from "../check-answer.ts";
import { unreadableCalls } from "../cut-replies.ts";
import { budgetExhausted, maxInformationalToolLoops } from "../limits.ts";
import { isBudgetSpent, type LoopingTurn } from "../loop-state.ts";
import { type LoopStep, nextRound, settleAsFailed } from "../loop-step.ts";
import { settleUnfinished } from "../unfinished-answer.ts";
import { changesSomething } from "./sort-calls.ts";

/**
 * The first check that yields a step decides, and null lets the reply go on to its calls. The
 * checks can close calls, push steps or set flags, so a later one must not run once an earlier one
 * has answered. Reordering them changes which refusal the model gets when several apply.
 */
export function objectToReply(
  host: CorvantaBackendHost,
  turn: LoopingTurn,
  reply: ProviderCompletion,
): LoopStep | null {
  return (
    unreadableCalls(host, turn, reply) ??
    spentBudget(host, turn, reply) ??
    duplicateIds(host, turn, reply) ??
    unusablePaths(host, turn, reply) ??
    editWithoutPicture(host, turn, reply) ??
    deckBeforeOutline(host, turn, reply)
  );
}

/** A model that gets no further must answer now. It may still make the one change for which it was looking. */
function spentBudget(host: CorvantaBackendHost, turn: LoopingTurn, reply: ProviderCompletion): LoopStep | null {
  // The calls are closed with the budget message before the turn moves on. If forceFinalAnswer has
  // no reason to ask for a last answer, for instance because that was done before, the turn is
  // settled as unfinished.
  if (!isBudgetSpent(turn.loop) || mayStillAct(host, turn, reply)) return null;
  closeCalls(host, turn, reply, [], budgetExhausted);
  return forceFinalAnswer(host, turn, reply) ?? settleUnfinished(host, turn, reply);
}

/**
 * Decides whether a reply may go past a spent budget. Without a change in it the answer is no; a
 * change that has to wait for the user may pass. A change that would run unasked has to meet the
 * stricter limits further down, since nobody would stop a row of them.
 */
function mayStillAct(host: CorvantaBackendHost, { sessionId, loop }: LoopingTurn, reply: ProviderCompletion): boolean {
  const acts = (reply.toolCalls ?? []).filter(changesSomething);
  const session = availableSession(host, sessionId);
  // One allowed command is enough to treat the whole reply as running unasked.
  const runsUnasked =
    host.permissionAccess.isFullAccess() ||
    acts.some((call) => host.providerCommandPermission(session, call)?.decision === "allow");
  // The user's answer gives the turn a new budget.
  if (acts.length === 0 || !runsUnasked) return acts.length > 0;

  const { lastExecutedToolCalls, toolLoopTerminalFallbackAttempted: wasToldToAnswer } = loop.progress;
  // A hard stop for unasked changes, whatever the last round did.
  if (loop.toolLoopCount > maxInformationalToolLoops) return false;
  // Before the model was told to answer, a change passes only if the last round made none: after a
  // round of read_file an edit_file goes through, after another edit_file it doesn't. Once it was
  // told, the reply may change things only through write_file or edit_file.
  return wasToldToAnswer
    ? acts.every(({ name }) => name === "write_file" || name === "edit_file")
    : !lastExecutedToolCalls.some(changesSomething);
}

/**
 * Results are tied to calls by id, so with two equal ids nobody could tell whose result is whose.
 * That is why the calls with unique ids are refused as well.
 */
function duplicateIds(host: CorvantaBackendHost, turn: LoopingTurn, reply: ProviderCompletion): LoopStep | null {
  const calls = reply.toolCalls ?? [];
  const id = findDuplicateToolCallId(calls);
  if (id === null) return null;
  const refusal = `Provider/host protocol error: duplicate tool call id '${id}'. No tools were executed.`;
  return nextRound(
    host,
    turn,
    reply,
    calls.map((call) => toolErrorResult(call, refusal)),
  );
}

/** The file rules judge a reply as a whole, and can't where one of its paths names no file. */
function unusablePaths(host: CorvantaBackendHost, turn: LoopingTurn, reply: ProviderCompletion): LoopStep | null {
  // One bad path sends the whole reply back, but only the calls at fault get an error here. A call
  // yields at most one, for the first of its paths that throws.
  const refusals = (reply.toolCalls ?? []).flatMap((call) => {
    try {
      // Called only for the error that it throws on an unusable path; its return value isn't
      // needed.
      for (const { path } of fileToolTargets(call, turn.workspacePath)) canonicalSecurityPath(path);
      return [];
    } catch (error) {
      return toolErrorResult(call, `Provider tool call rejected: ${errorMessage(error)}`);
    }
  });
  return refusals.length > 0 ? nextRound(host, turn, reply, refusals) : null;
}

/** The user would pay for a new picture that has nothing of the one that they mean. */
function editWithoutPicture(host: CorvantaBackendHost, turn: LoopingTurn, reply: ProviderCompletion): LoopStep | null {
  const edits = (reply.toolCalls ?? []).filter(({ name, input }) => name === "image_gen" && input.edit === true);
  // Kept as a function so that the session is searched only when the reply does ask for an edit,
  // and only if no image is attached to the prompt.
  const hasPicture = () =>
    turn.frame.promptAttachments.some(isImage) || newestPicture(availableSession(host, turn.sessionId));
  if (edits.length === 0 || hasPicture()) return null;
  const refusal = "This chat has no picture to edit. Ask the user to attach the one that they mean.";
  return nextRound(
    host,
    turn,
    reply,
    edits.map((call) => toolErrorResult(call, refusal)),
  );
}

const deckRequest = /\/ppt-corvanta|PPT Corvanta|Three-Stage Confirmation/i;
const outlineFirst =
  "PPT Corvanta stage gate: this is the initial deck request. Do NOT call tools, write_file, write_files, run_command, image_gen, Python, PPTX, HTML, manifests, or delivery files in this turn. Return ONLY the Stage 1/3 outline proposal inline: title, audience, goal, narrative arc, page count, and slide list. End by asking the user to confirm the outline.";

/** A request for a deck is answered with an outline, also where the staged workflow has not taken it up. */
function deckBeforeOutline(host: CorvantaBackendHost, turn: LoopingTurn, reply: ProviderCompletion): LoopStep | null {
  const { sessionId, turnMessageId, prompt, frame, loop } = turn;
  const calls = reply.toolCalls ?? [];
  // Replies that merely look things up pass, and so do internal turns, whose prompts may mention a
  // deck without a user asking for one.
  if (frame.internalTurn || !deckRequest.test(prompt) || !calls.some(changesSomething)) return null;
  const { messages } = availableSession(host, sessionId);
  // The prompt itself can hold the skill's text as well.
  if (asksForPowerPoint(messages.find(({ id }) => id === turnMessageId)?.content ?? "")) return null;
  // A turn that confirms the outline or the style is past the first request. Where the host holds
  // a stage fact for this turn, the gate in sortCalls judges the calls one by one instead.
  const confirms =
    isPptCorvantaOutlineConfirmationTurn(prompt, messages) || isPptCorvantaStyleConfirmationTurn(prompt, messages);
  // A deck that is there may be changed.
  if (confirms || hasApprovedDeck(host, sessionId) || host.pptCorvantaStageGateFact(sessionId, turnMessageId))
    return null;

  // The first offence sends the demand back to the model; the second closes the calls and fails
  // the turn with no_outline, so the two can't go back and forth without end.
  if (loop.isOutlineDemanded) {
    closeCalls(host, turn, reply, [], outlineFirst);
    return settleAsFailed(
      host,
      reply,
      { code: "no_outline" },
      "PPT Corvanta stage gate blocked direct file generation before outline approval. Please retry the deck request; the first response must be an editable outline approval.",
    );
  }
  loop.isOutlineDemanded = true;
  const detail =
    "Initial PPT Corvanta turns must return the Stage 1 outline inline before any generated files are written.";
  host.pushRuntimeStep("provider", "PPT Corvanta stage gate enforced", detail, "done");
  // Reads in the same reply get the demand too, so none of its calls runs.
  return nextRound(
    host,
    turn,
    reply,
    calls.map((call) => toolErrorResult(call, outlineFirst)),
  );
}
