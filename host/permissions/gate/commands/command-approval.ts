// Asks the user about a command, and asks again when the answer would no longer be about the same thing.
import { randomUUID } from "node:crypto";
import type { CommandSuggestion } from "../../../../shared/agent/command-suggestion.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { executionContext } from "../../../core/call-contexts.ts";
import { nowIso } from "../../../core/clock.ts";
import { getLatestUserTurnMessageId } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { commandPermissionDisplay } from "./command-display.ts";
import { refersToSuggestion } from "./command-kinds.ts";
import { commandPermission, rawTerminalValidationError } from "./command-permission.ts";

/**
 * Finds the command an approval is about. A suggestion carried by the approval itself wins;
 * otherwise its commandId is looked up in the session's outline and then in the pending intent.
 * Null means that the id is no longer known in either place.
 */
export function approvalCommandSuggestion(
  host: CorvantaBackendHost,
  { directSuggestion, commandId }: ApprovalRequest,
  session: Session,
): CommandSuggestion | null {
  if (directSuggestion) return directSuggestion;
  // The session's own runtime is asked first; the host's outline serves only when there is no
  // runtime or it gives no outline.
  const outline = host.sessionRuntimeRegistry.get(session.id)?.getExecutionOutline() ?? host.executionOutline;
  const known = [...outline.suggestedCommands, session.pendingIntent?.commandSuggestion];
  return known.find((suggestion) => suggestion && suggestion.id === commandId) ?? null;
}

export function requestCommandPermissionApproval(
  host: CorvantaBackendHost,
  session: Session,
  suggestion: CommandSuggestion,
  turnMessageId?: string | null,
): SessionResponse {
  // The outline is read and replaced under this session's id. An entry with the same id is dropped
  // and the new one goes first: [a, b] with a new b becomes [b, a]. Without this, a later lookup
  // by commandId could miss the command or find its old form.
  executionContext.run(session.id, () => {
    const others = host.executionOutline.suggestedCommands.filter(({ id }) => id !== suggestion.id);
    host.executionOutline = { ...host.executionOutline, suggestedCommands: [suggestion, ...others] };
  });
  const continuing = host.approvalContinuationsBySession.get(session.id);
  // An approval already being continued for this same command is staged again rather than built
  // anew, which keeps its other fields, such as a provider continuation.
  if (continuing && refersToSuggestion(continuing, suggestion)) {
    return refreshStaleCommandApproval(host, continuing, session);
  }
  return stageAndRespond(host, session, {
    id: `approval-${randomUUID()}`,
    kind: "command",
    title: suggestion.label,
    detail: `Approval required before running: ${suggestion.command}`,
    permissionLabel: "Command execution approval",
    sessionId: session.id,
    commandId: suggestion.id,
    turnMessageId: turnMessageId ?? getLatestUserTurnMessageId(session),
    createdAt: nowIso(),
  });
}

/** Stages the approval again under a new id, with the decision as it is now. */
export function refreshStaleCommandApproval(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  session: Session,
): SessionResponse {
  const id = `approval-${randomUUID()}`;
  // The old decision is left out of the copy, since its fingerprint and revisions describe the
  // state that has just gone stale.
  const { commandPermission: _stale, ...unchanged } = approval;
  return stageAndRespond(host, session, {
    ...unchanged,
    id,
    askedAgain: true,
    detail: "Command or workspace permissions changed. Review the current command again before approving.",
    createdAt: nowIso(),
  });
}

/** Whether a staged approval may still be acted on. */
export function commandApprovalIsCurrent(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  session: Session,
): boolean {
  if (approval.kind !== "command") return true;
  const { commandPermission: recorded, permissionApproval: offer } = approval;
  // An offer of lasting permissions holds only for the revision of the access rules it was made
  // under.
  if (offer && offer.revision !== host.permissionAccess.revision) return false;
  const suggestion = approvalCommandSuggestion(host, approval, session);
  if (suggestion && rawTerminalValidationError(host, session, suggestion) !== null) return false;
  const current = suggestion && commandPermission(host, session, suggestion);
  if (!current) return !recorded;
  if (current.decision === "deny") return false;

  const policyRevision = current.policy?.revision ?? 0;
  // An approval that recorded no decision stays current only while both revisions are still 0; the
  // first revised policy or global setting makes it stale.
  if (!recorded) return policyRevision === 0 && current.globalSecurityRevision === 0;
  // An offered command permission names a working directory, so one option pointing to a different
  // folder is enough to reject the approval. Without an offer this is undefined and counts as not
  // moved.
  const folderMoved = offer?.options.some(
    ({ resource }) => resource.kind === "command" && resource.workingDirectory !== current.canonicalWorkingDirectory,
  );
  // Everything recorded must equal the present decision, down to the command text as displayed.
  // Two fields may be absent: a missing workspaceRevision takes the present value and passes,
  // while a missing globalSecurityRevision counts as 0, so it fails once the present one is 3.
  return (
    !folderMoved &&
    recorded.workspacePath === current.workspacePath &&
    recorded.policyRevision === policyRevision &&
    (recorded.workspaceRevision ?? policyRevision) === policyRevision &&
    (recorded.globalSecurityRevision ?? 0) === current.globalSecurityRevision &&
    recorded.commandFingerprint === current.fingerprint &&
    recorded.command === commandPermissionDisplay(suggestion)
  );
}

export function stageAndRespond(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
): SessionResponse {
  host.createPendingApproval(approval);
  host.schedulePersist();
  // The session is read from the map again after staging, because the caller's object may no
  // longer be the one the host holds; the caller's serves when the map has none.
  return host.composeResponse(host.sessions.get(session.id) ?? session);
}
