// An approved command runs, and its output returns to the model turn that asked for it.

import type { CommandSuggestion } from "../../../../shared/agent/command-suggestion.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { recordOfCommand } from "../../../actions/executor/execution-history.ts";
import type { CommandExecutionOptions } from "../../../actions/executor/execution-options.ts";
import { endUnverifiedRun } from "../../../actions/executor/runtime-summary-after-run.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { commandApprovalTicketContext } from "../../gate/call-contexts.ts";
import { RUN_WITHIN_MODEL_TURN } from "../../gate/commands/allowed-provider-command.ts";
import { keepTurnWaiting } from "../pending-approval.ts";
import { runBeforeInstall } from "../reject-approval.ts";
import { approvalGone } from "../thread-updates.ts";

/**
 * Passes the run as a function, so that for a project write the host receives the approval and
 * intent before anything has run. Other commands run at once.
 */
export function continueCommandApproval(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
): Promise<SessionResponse> {
  const intent = session.pendingIntent;
  const run = () => runApprovedCommand(host, session, approval);
  // The pending intent may belong to another command, so its suggestion must carry the id of the
  // approved one.
  const writesProject = intent?.approvalScope && intent.commandSuggestion?.id === approval.commandId;
  return writesProject ? host.continueProjectWriteApproval(approval, intent, run) : run();
}

async function runApprovedCommand(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
): Promise<SessionResponse> {
  const { directSuggestion, retrySuggestion, providerContinuation } = approval;
  // An approval with a provider continuation came from a model's tool call, so its command gets
  // the options for a run within that turn.
  const options: CommandExecutionOptions = {
    turnMessageId: approval.turnMessageId,
    ...(providerContinuation && RUN_WITHIN_MODEL_TURN),
  };
  const runDirectly = (owner: Session, suggestion: CommandSuggestion) =>
    host.executeSuggestedCommandInternal(owner, suggestion, options);
  // Names the command whose record handOn will look up. With an install "a" and a retry "b", it
  // starts as "a" and becomes "b" once the install has completed. If the install fails it stays
  // "a", which is how handOn recognises the failure.
  let commandId = directSuggestion?.id ?? approval.commandId ?? "";
  let response = directSuggestion
    ? await runDirectly(session, directSuggestion)
    : await host.runSuggestedCommand({ sessionId: session.id, commandId, approved: true }, options);
  // What was missing is installed now. The answer allowed the command that missed it too.
  if (retrySuggestion && !response.pendingApproval && recordOfCommand(response, commandId)?.status === "completed") {
    commandId = retrySuggestion.id;
    const { session: owner } = response;
    // The ticket is made for the retried command, not for the install, and holds for the calls
    // made inside this context.
    const ticket = host.commandApprovalTicket({ ...approval, directSuggestion: retrySuggestion }, owner);
    response = await commandApprovalTicketContext.run(ticket, () => runDirectly(owner, retrySuggestion));
  }
  return handOn(host, approval, commandId, response);
}

/**
 * Decides where the outcome goes: nowhere if the thread is gone, on hold if another approval came
 * up, back to the model if there is a record and a waiting turn, and otherwise to the end of the
 * run.
 */
async function handOn(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  commandId: string,
  response: SessionResponse,
): Promise<SessionResponse> {
  const { sessionId, providerContinuation } = approval;
  const owner = host.getLiveContinuationOwner(sessionId);
  if (!owner) return approvalGone(host, sessionId);
  if (response.pendingApproval) return keepTurnWaiting(host, response, providerContinuation);
  const hasFailedToInstall = approval.retrySuggestion && approval.retrySuggestion.id !== commandId;
  // After a failed install the model gets the record of the run that missed the package, as that
  // is the command it asked for. The install's own record serves when there is no such run.
  const record = (hasFailedToInstall && runBeforeInstall(host, approval)) || recordOfCommand(response, commandId);
  if (record && providerContinuation) return host.continueRunCommandApproval(owner.session, approval, record);
  return endUnverifiedRun(host, response);
}
