/*
 * Answers a request to revise the prompt behind generated media: it shows the request in the
 * thread, prepares it, asks the model for a proposal and adds the outcome as an assistant message.
 * Failed preparation and a failed model call yield the same kind of result as a proposal does, so
 * one path formats them and ends the turn. A stopped turn throws instead, before an answer is
 * added. A proposal is stored only while its target still has the version it was made for.
 */
import { targetIdOf } from "../../../shared/media/revision/identity.ts";
import type { PromptCorvantaRevisionResponse } from "../../../shared/media/revision/records.ts";
import { revisionsOf, withTarget } from "../../../shared/media/targets/change-targets.ts";
import { storedTarget } from "../../../shared/media/targets/read-targets.ts";
import type { MessageBlock } from "../../../shared/session/message-block.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { executionAbortContext } from "../../core/call-contexts.ts";
import { createMessage } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { PromptSubmission } from "../../sessions/admission/agent-turn.ts";
import { availableSession, changeSession } from "../../sessions/state/live-session.ts";
import { expertInstructionsWithSkills } from "../../skills/experts/dependency-facts.ts";
import { endTurn } from "../settlement/record-answer.ts";
import { ownExpertPreparation } from "../turn/expert-turn.ts";
import { showPrompt } from "../turn/preparation/prepare-turn.ts";
import type { TurnOwner } from "../turn/turn-record.ts";
import {
  createPromptCorvantaSkillError,
  type PreparedRevision,
  preparePromptCorvantaSkillRevision,
  sessionGone,
} from "./prepare.ts";

/** Answers with a proposal for the user to check. No tool runs and nothing is generated; a failure is an answer too. */
export async function answerPromptRevision(
  host: CorvantaBackendHost,
  submission: PromptSubmission,
  owner: TurnOwner,
): Promise<SessionResponse> {
  const { sessionId } = owner;
  const session = showPrompt(host, owner, submission);
  const prepared = preparePromptCorvantaSkillRevision(session, submission);
  // If preparation fails, the model isn't asked, and the response that explains why becomes the
  // result.
  const result = prepared.ok ? await propose(host, submission, owner, prepared) : prepared.response;

  const text = formatPromptCorvantaSkillResult(result);
  const proposal = result.kind === "proposal" ? result.proposal : null;
  const blocks: MessageBlock[] = proposal
    ? [
        { kind: "markdown", text },
        { kind: "prompt_corvanta_revision", proposal: { ...proposal } },
      ]
    : [];
  // Works on `live`, not on the `session` read before the model was asked, because the thread may
  // have changed during the wait. Proposal and message go in with one change. The summary and
  // messages follow the spread, since that can bring in a whole session with the old ones.
  changeSession(host, sessionId, (live) => ({
    ...(prepared.ok && persistPromptCorvantaSkillProposal(live, prepared, result)),
    summary: proposal ? "Prompt Corvanta 修订提案待检查。" : "Prompt Corvanta 调整需要恢复。",
    messages: [...live.messages, createMessage("assistant", "Prompt Corvanta", text, blocks)],
  }));
  host.setContinuationFocus(sessionId);
  // The answer has to be in the thread before the turn ends, as the response to the caller is
  // built from what `endTurn` returns.
  return { ...(await endTurn(host, sessionId)), promptCorvantaRevision: result };
}

/**
 * For a session that can't be used: it changes no thread and returns the error only in the
 * response.
 */
export function unavailableRevisionResponse(host: CorvantaBackendHost, sessionId: string): SessionResponse {
  const response = host.composeUnavailableResponse(sessionId || null, "Prompt Corvanta original session unavailable.");
  return { ...response, promptCorvantaRevision: createPromptCorvantaSkillError(sessionId, sessionGone) };
}

async function propose(
  host: CorvantaBackendHost,
  submission: PromptSubmission,
  owner: TurnOwner,
  { context, request }: PreparedRevision,
): Promise<PromptCorvantaRevisionResponse> {
  // Stands outside the `try`, so a failure here is thrown and not reported as an unavailable
  // service.
  await host.markExpertPreparationStarted(owner.sessionId);
  try {
    const abortSignal = executionAbortContext.getStore();
    const expert = submission.expertContext && expertExecution(host, submission, owner);
    const result = await host.proposePromptCorvantaRevision(context, request, { ...expert, abortSignal });
    // The service reports a stopped request as a failure of the model.
    abortSignal?.throwIfAborted();
    return result;
  } catch {
    // The check in the `try` throws into this `catch` too, so the abort is thrown once more.
    // Without this, stopping a turn would be answered with the advice to try again later.
    executionAbortContext.getStore()?.throwIfAborted();
    return createPromptCorvantaSkillError(
      owner.sessionId,
      "AI 调整暂时不可用，请稍后重试。",
      context,
      "provider_unavailable",
    );
  }
}

function expertExecution(host: CorvantaBackendHost, submission: PromptSubmission, owner: TurnOwner) {
  const { sessionId, turnMessageId } = owner;
  // If the turn has its own preparation, that decides the vision route and the attachments, even
  // where it holds none: the result is then null or an empty list, not the current values.
  const preparation = ownExpertPreparation(host, owner);
  // Attachments of this prompt come last, so for a repeated id they win, while the Map keeps the
  // first position: memory [a, b] with a new a gives [new a, b].
  const known = [...(availableSession(host, sessionId).attachmentMemory ?? []), ...(submission.attachments ?? [])];
  return {
    instructionFacts: expertInstructionsWithSkills(host.skillPromptContext(sessionId, turnMessageId)),
    frozenRoute: submission.frozenRoute ?? null,
    frozenVisionRoute: preparation
      ? (preparation.frozenVisionRoute ?? null)
      : host.providerService.captureVisionRoute(),
    attachments: preparation
      ? (preparation.revisionAttachments ?? [])
      : [...new Map(known.map((one) => [one.id, one])).values()],
  };
}

/** Makes a proposal the current one of the result that it revises. */
export function persistPromptCorvantaSkillProposal(
  session: Session,
  { context }: PreparedRevision,
  result: PromptCorvantaRevisionResponse,
): Session {
  // Looked up in the session as it is now. If the result has been deleted meanwhile, its version
  // is undefined, the comparison below fails and the session is returned unchanged.
  const target = storedTarget(revisionsOf(session), context.mediaType, targetIdOf(context));
  // The prompt may have changed while the model worked. A proposal for another version would make all targets unreadable.
  if (result.kind !== "proposal" || target?.context.contextVersion !== result.proposal.contextVersion) return session;
  // Replaces an earlier proposal of this result and leaves its context alone, so the prompt itself
  // changes only when the user applies the proposal.
  return withTarget(session, { ...target, proposal: { status: "current", proposal: result.proposal } });
}

export function formatPromptCorvantaSkillResult(result: PromptCorvantaRevisionResponse): string {
  if (result.kind === "recoverable_error") return result.message;
  if (result.kind === "clarification") {
    // Numbered from 1 for the reader: the options "warmer" and "darker" become "1. warmer" and "2.
    // darker".
    const options = result.options.map((option, index) => `${index + 1}. ${option}`);
    return [result.question, ...options, "", "尚未应用任何修改，也未生成媒体。"].join("\n");
  }
  // Only a proposal is left at this point, as the two other kinds have returned above.
  return [
    "Prompt Corvanta 已生成结构化修订提案。尚未应用，也未生成媒体或扣除次数。",
    "",
    "修订后的 Prompt：",
    result.proposal.prompt,
    "",
    "调整摘要：",
    ...result.proposal.changeSummary.map((change) => `- ${change}`),
    "",
    "请检查提案后，再通过 Prompt Corvanta 的“应用到 Prompt”操作确认。",
  ].join("\n");
}
