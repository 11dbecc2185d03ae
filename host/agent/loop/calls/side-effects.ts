// Hands the calls that need somebody's leave to those who stage approvals.

import type { ProviderContinuation, ToolCallResult, ToolCallUse } from "../../../../shared/agent/tool-records.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { executionAbortContext } from "../../../core/call-contexts.ts";
import { textStart } from "../../../core/cut-text.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { providerContinuationBudgetContext } from "../../../permissions/gate/call-contexts.ts";
import type { ProviderCompletion } from "../../../providers/service/provider-completion.ts";
import { availableSession } from "../../../sessions/state/live-session.ts";
import { failedCompletion } from "../../model-call/model-call.ts";
import { settlePreparationFailure } from "../../settlement/failures.ts";
import { recordAnswer } from "../../settlement/record-answer.ts";
import { logImageCalls } from "../../settlement/settle-turn.ts";
import { isImage } from "../../turn/preparation/prepare-turn.ts";
import type { Turn } from "../../turn/turn-record.ts";
import { closeCalls } from "../answer-calls.ts";
import { forceFinalAnswer } from "../check-answer.ts";
import { maxNoProgressInformationalToolRounds } from "../limits.ts";
import { checkpointBeforeActing } from "../loop-checkpoints.ts";
import type { LoopingTurn } from "../loop-state.ts";
import { handedOver, type LoopStep, nextRound } from "../loop-step.ts";
import { settleUnfinished } from "../unfinished-answer.ts";
import { showRound } from "./informational-round.ts";

/** Returns a response when a file that the reply names needs the user, is denied, or a grant ran the whole reply. */
export async function askForFileAccess(
  host: CorvantaBackendHost,
  turn: LoopingTurn,
  reply: ProviderCompletion,
  acts: readonly ToolCallUse[],
): Promise<SessionResponse | null> {
  // The turn comes back from an approval through its checkpoint, so even a first round of reads needs one.
  if (acts.length > 0 || turn.loop.toolLoopCount === 0) await checkpointBeforeActing(host, turn, reply, []);
  // Fetched after the wait for the checkpoint, so the approval builds on the session as it is by
  // then.
  const session = availableSession(host, turn.sessionId);
  const continuation = providerContinuation(host, turn, reply, []);
  // Staging can also run calls under an existing grant, so it needs the budget around it.
  return withinBudget(turn, () => host.stageFileAccessApproval(session, reply, continuation, turn.evidenceLedger));
}

/** Returns a response when a read found that WeCom has yet to be authorized. */
export async function askForWecomAuthorization(
  host: CorvantaBackendHost,
  turn: LoopingTurn,
  reply: ProviderCompletion,
  results: readonly ToolCallResult[],
  binding: string | null,
): Promise<SessionResponse | null> {
  // The results of the reads travel as an argument of their own; the continuation's list of prior
  // results stays empty.
  const session = availableSession(host, turn.sessionId);
  const continuation = providerContinuation(host, turn, reply, []);
  return host.stageWecomReadAuthorization(session, continuation, results, turn.turnMessageId, binding);
}

/** Stages at most one approval, or runs what is allowed; calls that can be neither go back to the model. */
export async function stageSideEffects(
  host: CorvantaBackendHost,
  turn: LoopingTurn,
  reply: ProviderCompletion,
  acts: readonly ToolCallUse[],
  results: ToolCallResult[],
): Promise<LoopStep> {
  // After an abort nothing new is staged or run, but the results gathered so far still go into the
  // next round.
  if (executionAbortContext.getStore()?.aborted) return nextRound(host, turn, reply, results);
  // This goes first because it closes the calls and records the answer itself. Once it has
  // returned a response, neither the checkpoint nor the general staging below may follow.
  const ownApproval = await stageImageApproval(host, turn, reply, acts, results);
  if (ownApproval) return handedOver(ownApproval);

  await checkpointBeforeActing(host, turn, reply, results);
  const origin = turn.frame.hasActed ? "continuation" : "tool";
  const { correction } = turn.loop;
  // The correction object is handed to the staging, which can raise this count. The earlier value
  // is kept to tell afterwards whether an edit failed in this round: 0 before and 1 after shows
  // one failed edit.
  const earlierFailedEdits = correction.editCorrectionRounds;
  const staging = await withinBudget(turn, () =>
    host.stageProviderContinuationSideEffectApproval({
      session: availableSession(host, turn.sessionId),
      continuation: providerContinuation(host, turn, reply, results),
      completion: reply,
      promptContext: turn.providerPromptContext,
      evidence: results,
      precomputedResults: results,
      turnMessageId: turn.turnMessageId,
      ledger: turn.evidenceLedger,
      correction,
      origin,
    }),
  );
  switch (staging.type) {
    case "approval":
      return handedOver(staging.response);
    case "feedback":
      if (correction.editCorrectionRounds > earlierFailedEdits) showRound(host, turn.loop, { failedEdits: 1 });
      // Only replays count here, while other feedback leaves the number as it is. A count equal to
      // the limit still gets another round; the first replay beyond it ends the loop. Once that
      // happens, the results are closed instead of being sent on as a normal round.
      if (staging.reason === "replay") turn.loop.replayRounds += 1;
      if (turn.loop.replayRounds <= maxNoProgressInformationalToolRounds)
        return nextRound(host, turn, reply, [...results, ...staging.results]);
      closeCalls(host, turn, reply, [...results, ...staging.results]);
      // Has to be set before the next line, since forceFinalAnswer reads it as one of its reasons
      // to demand an answer.
      turn.loop.progress.noProgressBudgetExhausted = true;
      return forceFinalAnswer(host, turn, reply) ?? settleUnfinished(host, turn, reply);
    case "terminal":
      closeCalls(host, turn, reply, results, staging.content);

      return handedOver(await settlePreparationFailure(host, turn, reply, staging.content));
    case "none": {
      // Only results that belong to one of the acts count as rejections. With none, the turn goes
      // on with the results it already had; with at least one, it settles as failed and the model
      // isn't asked again.
      const rejected = staging.results.filter((result) => acts.some(({ id }) => id === result.tool_use_id));
      if (rejected.length === 0) return nextRound(host, turn, reply, results);
      closeCalls(host, turn, reply, [...results, ...rejected]);
      return { next: "settle", answer: { reply: buildCorrectionExhaustedCompletion(host, turn, reply, rejected) } };
    }
  }
}

/**
 * Calls that keep a reply out of the picture approval. A wecom_read stands among the acts only
 * when it needs a grant, so it has to be staged like the writes.
 */
const remoteWrites = ["feishu_doc_create", "wecom_write", "wecom_read"];

/** Pictures have an approval of their own. Its card may be discussed, so no call stays open meanwhile. */
async function stageImageApproval(
  host: CorvantaBackendHost,
  turn: LoopingTurn,
  reply: ProviderCompletion,
  acts: readonly ToolCallUse[],
  results: readonly ToolCallResult[],
): Promise<SessionResponse | null> {
  const has = (...tools: string[]) => acts.some(({ name }) => tools.includes(name));
  // A reply that mixes image_gen with one of the remote calls returns null here and takes the
  // general staging, which handles its acts together.
  if (has(...remoteWrites) || !has("image_gen")) return null;

  const staged = acts.filter(({ name }) => name === "image_gen");
  const waiting = staged.map(({ id }) => ({
    tool_use_id: id,
    content: "The request was put to the user for approval.",
  }));
  // The order matters: the calls are closed first, then the answer is recorded, and the session
  // that comes out of the recording is the one on which the approval is staged.
  closeCalls(host, turn, reply, [...results, ...waiting]);
  logImageCalls(host, turn, reply);
  const { session } = recordAnswer(host, turn, { reply });
  const { turnMessageId, frame } = turn;
  const images = frame.promptAttachments.filter(isImage);
  const { imageAttachmentIntent: intent } = frame;
  // The continuation carries the acts, not the looks, and marks only the pictures as approved. For
  // a reply with read_file, edit_file and image_gen it holds the last two calls, with the id of
  // image_gen alone in the approved list.
  const continuation = {
    ...providerContinuation(host, turn, { ...reply, toolCalls: [...acts] }, []),
    approvedToolCallIds: staged.map(({ id }) => id),
  };
  return host.stageImageGenApprovalFromCompletion(session, reply, images, intent, turnMessageId, continuation);
}

/** What an approval carries, so that its action's outcome returns to this turn. */
function providerContinuation(
  host: CorvantaBackendHost,
  { prompt, frame, submitStartedAt, frozenRoute, evidenceLedger, providerPromptContext, loop }: LoopingTurn,
  { content, toolCalls = [] }: ProviderCompletion,
  priorToolResults: ToolCallResult[],
): ProviderContinuation {
  // An approval can wait while the turn's state moves on. The policy context is therefore cloned
  // and the evidence taken as a snapshot, so that the action is later judged by what held when it
  // was staged. Both may be undefined.
  return {
    turn: { prompt, frame, submitStartedAt },
    prompt: frame.providerPromptWithStagePreflight,
    previousAssistantContent: content,
    previousToolCalls: toolCalls,
    priorToolResults,
    frozenRoute,
    policyContext: structuredClone(host.providerToolPolicyContextByPromptContext.get(providerPromptContext)),
    evidenceSnapshot: evidenceLedger?.snapshot(),
    htmlDelivery: loop.htmlDelivery,
  };
}

/** What runs without asking counts against the rounds of this turn. */
function withinBudget<Result>({ sessionId, turnMessageId, loop }: LoopingTurn, stage: () => Result): Result {
  // The budget travels as context and not as an argument, so the staging has to start inside this
  // call. A promise that was begun earlier and passed in would not see it.
  const budget = { sessionId, turnMessageId, rounds: loop.toolLoopCount };
  return providerContinuationBudgetContext.run(budget, stage);
}

function buildCorrectionExhaustedCompletion(
  host: CorvantaBackendHost,
  { sessionId }: Turn,
  reply: ProviderCompletion,
  rejected: readonly ToolCallResult[],
): ProviderCompletion {
  // Equal reasons are merged and blank ones dropped, so three calls refused with the same text
  // give one reason, while the log still counts three.
  const reasons = [...new Set(rejected.map(({ content }) => content.trim()).filter(Boolean))];
  host.logDebugEvent("runtime_step", sessionId, {
    probe: "provider_tool_rejection",
    phase: "correction_exhausted",
    correctionAttempt: 2,
    rejectedToolCount: rejected.length,
    rejectionReasons: reasons.map((reason) => textStart(reason, 500)),
  });
  const lines = ["Provider tool call rejected after correction.", ...reasons, "No local action was staged."];
  // A rule that denied a command is the more exact cause and wins over the general code. The whole
  // reply is searched for it, not just the rejected calls.
  const failure = deniedCommand(host, sessionId, reply) ?? { code: "calls_rejected", reason: reasons.join("\n") };
  return failedCompletion(host, reply, failure, lines.join("\n"));
}

/** The first command of the reply that a rule of the user's refuses: no other model would get further. */
function deniedCommand(host: CorvantaBackendHost, sessionId: string, { toolCalls = [] }: ProviderCompletion) {
  const session = availableSession(host, sessionId);
  for (const call of toolCalls) {
    // Both fields stay undefined for a call on which the host has no verdict. A denial without a
    // matched rule is passed over as well, because the failure has to name the rule.
    const { decision, matchedRule } = host.providerCommandPermission(session, call) ?? {};
    if (decision === "deny" && matchedRule) {
      return { code: "command_denied", name: matchedRule, reason: String(call.input.command) } as const;
    }
  }
  return null;
}
