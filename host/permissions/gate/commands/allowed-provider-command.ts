/*
 * Runs a model's command directly through the host and then takes one of three ways out. A run
 * that stopped to ask is staged as an approval, a run with no record or in a cancelled session
 * returns its response unchanged, and otherwise the record goes to the host to continue the model.
 * All of this happens inside a continuation budget that belongs to the session and turn.
 */
import { randomUUID } from "node:crypto";
import type { CommandSuggestion } from "../../../../shared/agent/command-suggestion.ts";
import type { ProviderContinuation } from "../../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { createProviderContinuationBudget, providerContinuationBudgetContext } from "../call-contexts.ts";
import { stageAndRespond } from "./command-approval.ts";

/** The model goes on after such a run, so the host adds no closing words or follow-up work of its own. */
export const RUN_WITHIN_MODEL_TURN = {
  suppressWorkspaceVerification: true,
  suppressUserFacingCompletionMessages: true,
  suppressRunnableArtifactFollowUp: true,
};

/** Runs a command of the model that needs no approval, and returns its output to the same turn. */
export async function executeAllowedProviderCommand(
  host: CorvantaBackendHost,
  session: Session,
  suggestion: CommandSuggestion,
  providerContinuation: ProviderContinuation,
  turnMessageId: string,
): Promise<SessionResponse> {
  const budget = providerContinuationBudgetContext.getStore();
  // Without a budget, or with one from another session or turn, the function calls itself inside a
  // new budget of 0 rounds; the second pass matches and falls through. A nested call for the same
  // turn keeps the budget it finds, so its rounds do not start over.
  if (budget?.sessionId !== session.id || budget.turnMessageId !== turnMessageId) {
    return providerContinuationBudgetContext.run(createProviderContinuationBudget(session.id, turnMessageId), () =>
      executeAllowedProviderCommand(host, session, suggestion, providerContinuation, turnMessageId),
    );
  }

  // The host's checkpoint and continuation calls take an approval, so this one carries the ids and
  // the continuation to them without being put before the user.
  const neverStaged: ApprovalRequest = {
    id: `command-auto-${randomUUID()}`,
    kind: "command",
    title: suggestion.label,
    detail: suggestion.reason,
    permissionLabel: "Command permission policy",
    sessionId: session.id,
    commandId: suggestion.id,
    turnMessageId,
    providerContinuation,
    createdAt: nowIso(),
  };
  const response = await host.executeSuggestedCommandInternal(session, suggestion, {
    turnMessageId,
    ...RUN_WITHIN_MODEL_TURN,
    onPausedFileAction: (record) => host.checkpointRun(neverStaged, record),
  });
  if (response.pendingApproval) {
    // The continuation is added to the staged approval so that the answer can still lead back to
    // the model's turn.
    return stageAndRespond(host, session, { ...response.pendingApproval, providerContinuation });
  }
  const record = response.executionHistory.find(({ commandId }) => commandId === suggestion.id);
  // The cancel check comes after the run because the session may have been cancelled while the
  // command was awaited.
  if (!record || host.cancelledSessions.has(session.id)) return response;
  return host.continueRunCommandApproval(response.session, neverStaged, record);
}
