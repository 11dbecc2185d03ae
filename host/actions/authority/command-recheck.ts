// A run waits between the decision and the start, and meanwhile the user may change rules or grants.
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { boundCommandNeedsApproval } from "../../permissions/gate/commands/bound-command.ts";
import type { CommandPermissionDecision } from "../../permissions/gate/commands/command-permission.ts";
import type { CommandRun } from "../run/command-run.ts";

/** The check after the binding: null when the run may go on, else the response with which it ends. */
export async function recheckCommandPermission(
  host: CorvantaBackendHost,
  run: CommandRun,
): Promise<SessionResponse | null> {
  const session = host.sessions.get(run.sessionId);
  if (!session) return host.composeUnavailableResponse(run.sessionId, "The requested session is no longer available.");
  const verdict = judgeAgain(host, session, run);
  if (verdict !== "refused") return verdict;
  const { id, label, command } = run.suggestion;
  const reason = "Command permission changed before execution; request approval again.";
  return host.finalizeCommandFailure(session, id, label, command, reason, run.capturedIntent);
}

/** The check right before the start: null when the command may start, a new approval request, or a throw. */
export function recheckBeforeStart(host: CorvantaBackendHost, run: CommandRun): SessionResponse | null {
  if (!run.permission) return null;
  const session = host.cancelledSessions.has(run.sessionId) ? undefined : host.sessions.get(run.sessionId);
  const verdict = session ? judgeAgain(host, session, run) : "refused";
  if (!session || verdict === "refused") throw new Error("Command permission changed before execution.");
  if (verdict) return verdict;
  const policyError = host.rawTerminalValidationError(session, run.suggestion);
  if (policyError) throw new Error(policyError);
  return null;
}

/** Null when nothing has changed; where the user can still allow the command, they are asked. */
function judgeAgain(host: CorvantaBackendHost, session: Session, run: CommandRun): SessionResponse | "refused" | null {
  const { permission, unboundSuggestion, suggestion, turnMessageId } = run;
  if (!permission) return null;
  const { decision, grantRevision, ticketConsumed } = permission;
  const current = host.commandPermission(session, unboundSuggestion);
  const bound = suggestion === unboundSuggestion ? current : host.commandPermission(session, suggestion);
  if (current?.decision === "deny" || bound?.decision === "deny") return "refused";

  const isUnchanged = current && grantRevision === host.permissionAccess.revision && haveSameBasis(current, decision);
  if (boundCommandNeedsApproval(unboundSuggestion, decision, suggestion, bound, ticketConsumed)) {
    if (!bound?.matchedRule) return "refused";
    return host.requestCommandPermissionApproval(session, suggestion, turnMessageId);
  }
  return isUnchanged ? null : host.requestCommandPermissionApproval(session, unboundSuggestion, turnMessageId);
}

function haveSameBasis(left: CommandPermissionDecision, right: CommandPermissionDecision): boolean {
  return (
    left.canonicalWorkingDirectory === right.canonicalWorkingDirectory &&
    left.workspacePath === right.workspacePath &&
    left.policy?.revision === right.policy?.revision &&
    left.globalSecurityRevision === right.globalSecurityRevision &&
    left.fingerprint === right.fingerprint
  );
}
