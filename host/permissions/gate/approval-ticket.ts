/*
 * Turns a command suggestion and the permission decision now in force into a ticket, and checks a
 * held ticket by building a second one and comparing the two. The held ticket travels in async
 * context rather than as an argument. A change of session, suggestion, workspace, revision or
 * fingerprint between the two builds therefore makes the check fail.
 */
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { canonicalJson } from "../../../shared/canonical-json.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { type CommandApprovalTicket, commandApprovalTicketContext } from "./call-contexts.ts";
import { approvalCommandSuggestion } from "./commands/command-approval.ts";
import { commandPermission } from "./commands/command-permission.ts";

/** The ticket under which the answer to this approval runs; null for an approval that runs no terminal command. */
export function commandApprovalTicket(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  session: Session,
): CommandApprovalTicket | null {
  const suggestion = approval.kind === "command" ? approvalCommandSuggestion(host, approval, session) : null;
  return suggestion && freshTicket(host, session, suggestion);
}

/** True when the running work holds an unused ticket for exactly this command under the present rules. */
export function validCommandApprovalTicket(
  host: CorvantaBackendHost,
  session: Session,
  suggestion: CommandSuggestion,
): boolean {
  const ticket = commandApprovalTicketContext.getStore();
  // A fresh ticket has consumed set to false, so one already marked consumed no longer matches,
  // even if all else is equal.
  return !!ticket && canonicalJson(ticket) === canonicalJson(freshTicket(host, session, suggestion));
}

function freshTicket(
  host: CorvantaBackendHost,
  session: Session,
  suggestion: CommandSuggestion,
): CommandApprovalTicket | null {
  const permission = commandPermission(host, session, suggestion);
  if (!permission) return null;
  // A workspace without a policy counts as revision 0; if a policy with revision 1 appears later,
  // 0 against 1 voids the ticket.
  return {
    sessionId: session.id,
    suggestionId: suggestion.id,
    workspacePath: permission.workspacePath,
    workspaceRevision: permission.policy?.revision ?? 0,
    globalSecurityRevision: permission.globalSecurityRevision,
    fingerprint: permission.fingerprint,
    consumed: false,
  };
}
