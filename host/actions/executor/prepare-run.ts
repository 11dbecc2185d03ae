// Everything before a command starts: whether it still may, whose it is, and what exactly will run.

import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { buildSideEffectPlanFromPendingIntent } from "../../agent/plans/pending-intent.ts";
import type { ToolCallHandlingPlan } from "../../agent/plans/plan-records.ts";
import { nowIso } from "../../core/clock.ts";
import { getLatestUserTurnMessageId } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { clearApprovalOfCommand } from "../../permissions/approvals/pending-approval.ts";
import { commandApprovalTicketContext } from "../../permissions/gate/call-contexts.ts";
import type { CommandPermissionDecision } from "../../permissions/gate/commands/command-permission.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { currentResponse } from "../../sessions/state/live-session.ts";
import { recheckCommandPermission } from "../authority/command-recheck.ts";
import { authorizeDocumentRead } from "../authority/document-read.ts";
import { bindCommand } from "../platform/bind-command.ts";
import { newExecutionId } from "../results/run-record.ts";
import type { CommandRun } from "../run/command-run.ts";
import { logPhoneCommand } from "../run/phone-commands.ts";
import type { CommandExecutionOptions } from "./execution-options.ts";

/**
 * What `prepareRun` settles once and the later stages read, so that they needn't derive it again
 * from a session that may have changed during the run.
 */
export interface PreparedRun extends CommandRun {
  options: CommandExecutionOptions;
  /** What the session waited to do, when this run does it. */
  plan: ToolCallHandlingPlan | null;
  /**
   * The approval that waited, or the one being continued, when the run was prepared. It is null
   * when there was neither.
   */
  approvalId: string | null;
  /**
   * Taken from the session as the caller passed it, before the first wait, so it can differ from
   * the path of the live session.
   */
  workspacePathAtEntry: string;
  grantRevision: number;
  /** Why the command's Python is not to be had. */
  bindingError: string | undefined;
}

/** A response means that the command doesn't run. */
export async function prepareRun(
  host: CorvantaBackendHost,
  { id: sessionId, workspacePath: workspacePathAtEntry }: Session,
  unboundSuggestion: CommandSuggestion,
  options: CommandExecutionOptions,
): Promise<PreparedRun | SessionResponse> {
  // The pause comes before any check, since the user may call the session off or change it while
  // it lasts. What follows works on the session as it is afterwards.
  const resumed = await whenResumed(host, sessionId);
  if (!resumed) return currentResponse(host, sessionId);
  const interruption = host.interruptedRoutineTask(resumed);
  if (interruption) return interruption;
  // The result has either a `response`, which ends the preparation, or a `guard`, which goes into
  // the run.
  const document = await authorizeDocumentRead(host, resumed, unboundSuggestion, options.turnMessageId);
  if ("response" in document) return document.response;

  // Reading the document may have taken a while, so the session is looked up again. The earlier
  // copy serves only when the host no longer holds one.
  const session = host.sessions.get(sessionId) ?? resumed;
  const { id, label, command } = unboundSuggestion;
  // Captured before the refusal is worked out, because a failure has to be told with the intent
  // that it ends.
  const capturedIntent = host.captureCommandPendingIntent(session, unboundSuggestion);
  const decision = host.commandPermission(session, unboundSuggestion);
  // An error of the terminal check goes before the rule's reason. A decision other than "deny"
  // gives false here and goes on to the ticket.
  const refusal =
    host.rawTerminalValidationError(session, unboundSuggestion) ?? (decision?.decision === "deny" && decision.reason);
  if (refusal) return host.finalizeCommandFailure(session, id, label, command, refusal, capturedIntent);
  // Only after the refusal, so that a denied command doesn't use up the user's approval. A valid
  // ticket is consumed even when the decision wouldn't have asked for it.
  const ticketConsumed = consumeTicket(host, session, unboundSuggestion);
  if (decision && !ticketConsumed && needsTicket(decision)) {
    return host.requestCommandPermissionApproval(session, unboundSuggestion, options.turnMessageId);
  }
  // Nothing is awaited between the decision and this line, so the revision belongs to the rules
  // that were judged.
  const grantRevision = host.permissionAccess.revision;
  const permission = decision && { decision, grantRevision, ticketConsumed };

  // Must be read before `clearApprovalOfCommand` below, since the turn and `approvalId` are taken
  // from it.
  const approval = pendingApprovalOf(host, sessionId) ?? host.approvalContinuationsBySession.get(sessionId);
  // The caller's turn goes first, then that of the approval, then that of the intent. The latest
  // user message is only the last resort, as it may belong to a newer request.
  const turnMessageId =
    options.turnMessageId ??
    approval?.turnMessageId ??
    capturedIntent?.turnMessageId ??
    getLatestUserTurnMessageId(session);
  // The start is noted before the binding, so the time that the binding takes falls after it.
  const identity = { sessionId, executionId: newExecutionId(), startedAt: nowIso(), turnMessageId };
  host.setRuntimeTurnMessageId(turnMessageId);
  clearApprovalOfCommand(host, sessionId, id);

  const plan = buildSideEffectPlanFromPendingIntent(capturedIntent);
  // A binding error doesn't stop the preparation. It is carried as `bindingError`, from which
  // `settleRun` decides whether to offer a retry.
  const { suggestion, environment, error } = await bindCommand(host, unboundSuggestion, sessionId);
  // The user may have paused or cancelled while the command was being bound, so the session is
  // checked a second time.
  if (!(await whenResumed(host, sessionId))) return currentResponse(host, sessionId);
  const run: PreparedRun = {
    ...identity,
    unboundSuggestion,
    suggestion,
    environment,
    capturedIntent,
    permission,
    documentGuard: document.guard,
    runtimePhase: host.websiteClonerBuildVerificationRuntimePhase(suggestion),
    retainedArtifacts: [],
    options,
    plan,
    approvalId: approval?.id ?? null,
    workspacePathAtEntry,
    grantRevision,
    bindingError: error,
  };
  // The decision above was made before the binding and a possible pause. The rules are asked again
  // with the bound command, as the last step that can still refuse it.
  const refused = await recheckCommandPermission(host, run);
  if (refused) return refused;
  logPhoneCommand(host, "execution_started", sessionId, suggestion, { executionId: run.executionId });
  return run;
}

/** The session as it is once the user lets it go on; null when it was called off instead. */
async function whenResumed(host: CorvantaBackendHost, sessionId: string): Promise<Session | null> {
  await host.waitForSessionResume(sessionId);
  // A cancelled session gives false and a removed one undefined. Both become null, so callers need
  // only one check.
  return (!host.cancelledSessions.has(sessionId) && host.sessions.get(sessionId)) || null;
}

/** One approval is one run. */
function consumeTicket(host: CorvantaBackendHost, session: Session, suggestion: CommandSuggestion): boolean {
  // The ticket comes from the async context of the call and not from a parameter. Outside such a
  // context there is none, and the result is false.
  const ticket = commandApprovalTicketContext.getStore();
  if (!ticket || !host.validCommandApprovalTicket(session, suggestion)) return false;
  // The object in the context is changed itself, so whoever else holds this ticket sees that it is
  // spent.
  ticket.consumed = true;
  return true;
}

/** Where only the built-in default asks and the user has never changed a rule, the caller's word is enough. */
function needsTicket({
  decision,
  matchedRule,
  allowSession,
  policy,
  globalSecurityRevision,
}: CommandPermissionDecision) {
  // With "ask", no matched rule, `allowSession` true and both revisions 0, this is true and no
  // ticket is needed. Once either revision is 1, the same command needs one.
  const asksByDefault = !matchedRule && allowSession && !policy?.revision && !globalSecurityRevision;
  return decision === "ask" && !asksByDefault;
}
