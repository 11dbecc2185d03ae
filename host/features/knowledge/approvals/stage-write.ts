/*
 * Turns a request to write to the knowledge base into a proposal and an approval, whether it comes
 * from a model's plan, a typed command or a panel. The two exported functions work out what to
 * write and where the request came from, and both end in stageWrite. That makes the proposal and
 * either puts it to the user or returns a response that makes the approval needless. A proposal
 * that isn't staged is forgotten again.
 */
import type { ProviderContinuation } from "../../../../shared/agent/tool-records.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import {
  normalizeKnowledgeBaseMemoryFragment,
  normalizeKnowledgeBaseWritePlan,
} from "../../../agent/plans/knowledge-plan.ts";
import type { KnowledgeBaseWritePlan } from "../../../agent/plans/plan-records.ts";
import { executionContext } from "../../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { tryAutoContinueRoutineApproval } from "../../../permissions/staging/routine-tasks.ts";
import type { PromptSubmission } from "../../../sessions/admission/agent-turn.ts";
import { pendingApprovalOf } from "../../../sessions/settlement/pending-approval.ts";
import { currentResponse } from "../../../sessions/state/live-session.ts";
import { buildCanonicalLlmWikiRememberIntent } from "../intents/remembered-fact.ts";
import { knowledgeCommandArgument } from "../intents/skill-prompt.ts";
import { buildLlmWikiSlashWriteIntent } from "../intents/slash-command.ts";
import type { KnowledgeWriteIntent } from "../intents/write-intent.ts";
import {
  buildWriteApproval,
  forgetProposals,
  proposeKnowledgeWrite,
  stageKnowledgeApproval,
} from "./write-approval.ts";

/**
 * What stageWrite needs to know about the request besides its content.
 */
interface WriteOrigin {
  /**
   * Names the command in the failure report if the proposal can't be made.
   */
  commandId: string;
  /** Null for a write that the user starts in a panel. */
  turnMessageId: string | null;
  /**
   * Travels on the approval, so the model's turn can be taken up after the user's answer.
   */
  providerContinuation?: ProviderContinuation;
}

/** With a continuation, the model's turn goes on once the article is written. */
export function stageKnowledgeBaseWriteApproval(
  host: CorvantaBackendHost,
  session: Session,
  plan: KnowledgeBaseWritePlan,
  turnMessageId: string | null,
  providerContinuation?: ProviderContinuation,
): Promise<SessionResponse> {
  const origin = { commandId: plan.toolCall.id, turnMessageId, providerContinuation };
  // Without a turn the plan is taken as it stands; the adjustments below are only for plans made
  // in a turn.
  if (!turnMessageId) return stageWrite(host, session, plan, origin);
  const agentRun = host.normalizeAgentRunWrite(session, plan);
  // The fields of an agent run override those of the plan, as they are spread last. Any other plan
  // is normalised, with a way to build a remembered fact from its content.
  const intent = agentRun
    ? { ...plan, ...agentRun }
    : normalizeKnowledgeBaseWritePlan(plan, (judged) =>
        buildCanonicalLlmWikiRememberIntent(normalizeKnowledgeBaseMemoryFragment(plan.content), judged),
      );
  return stageWrite(host, session, intent, origin);
}

/** Null unless the prompt is a "/doz-ariz" command that asks for a write, which needs no model. */
export function stageKnowledgeCommand(
  host: CorvantaBackendHost,
  session: Session,
  submission: PromptSubmission,
  turnMessageId: string,
): Promise<SessionResponse> | null {
  // Without an argument there is no intent, and the null tells the caller to treat the prompt in
  // the usual way.
  const argText = knowledgeCommandArgument(submission);
  const intent =
    argText && buildLlmWikiSlashWriteIntent(argText, session, host.buildPromptCorvantaAgentRunRecord(session));
  // No tool call supplies an id here, so one is derived from the message of the turn.
  return intent ? stageWrite(host, session, intent, { commandId: `kb-write-${turnMessageId}`, turnMessageId }) : null;
}

/**
 * Both branches before the approval return a response: a failed proposal ends the command with its
 * message, and a request that needs no new approval drops its proposal.
 */
function stageWrite(
  host: CorvantaBackendHost,
  session: Session,
  intent: KnowledgeWriteIntent,
  { commandId, turnMessageId, providerContinuation }: WriteOrigin,
): Promise<SessionResponse> {
  host.openSessionRuntime(session);
  // Everything inside, the staging included, runs with this session's id as its execution context.
  return executionContext.run(session.id, async () => {
    const write = await proposeKnowledgeWrite(host, intent).catch(errorMessage);
    if (typeof write === "string")
      return host.finalizeCommandFailure(session, commandId, "Prepare DOZ Ariz write", "kb_propose_write", write);

    // Built before it is known whether the user has to be asked, because the check for routine
    // approvals works on the finished request.
    const approval = {
      ...buildWriteApproval(session.id, write, turnMessageId),
      ...(providerContinuation && { providerContinuation }),
    };
    // Only the write of a turn may go ahead unasked.
    const response = turnMessageId
      ? await tryAutoContinueRoutineApproval(host, session, approval)
      : pendingApprovalOf(host, session.id) && currentResponse(host, session.id);
    // No response means that the user has to decide. For a panel this is the case if no approval
    // is pending in the session; if one is, the current response is returned and the new write is
    // not queued.
    if (!response) return stageKnowledgeApproval(host, approval);
    // Nothing will refer to this proposal any more, so it must not stay pending.
    forgetProposals(host, write);
    return response;
  });
}
