// Which pending intent belongs to which command, so that a run or a rejection clears its own and no newer one.
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { PendingIntent } from "../../../shared/agent/pending-intent.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { isSamePlain } from "../../../shared/same-plain.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { approvalCommandSuggestion } from "./commands/command-approval.ts";
import { isSameCommand, pendingNativeFilesystemPlan } from "./commands/command-kinds.ts";

/** What lies in it is shared: the parts of an intent are replaced, never changed. */
export const capturePendingIntent = (intent: PendingIntent): PendingIntent => ({ ...intent });

export function matchesExecutedPendingIntent(
  current: PendingIntent | null | undefined,
  executed: PendingIntent | null | undefined,
): boolean {
  return !!current && current.id === executed?.id && isSamePlain(current, executed);
}

/** A copy of the session's intent when this suggestion carries it out. */
export function captureCommandPendingIntent(
  host: CorvantaBackendHost,
  session: Session,
  suggestion: CommandSuggestion,
): PendingIntent | null {
  const intent = session.pendingIntent;
  if (!intent) return null;
  const belongs =
    pendingNativeFilesystemPlan(host, session, suggestion) !== null ||
    (intent.kind === "confirm_command" && isSameCommand(intent.commandSuggestion, suggestion, session));
  return belongs ? capturePendingIntent(intent) : null;
}

/** The intent that the session keeps: none when it was the write that the cancelled approval asked for. */
export function pendingIntentAfterFileApprovalCancellation(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
): PendingIntent | null {
  const intent = session.pendingIntent;
  if (!intent || intent.kind === "confirm_command") return intent;
  if (!approval.filePermission || intent.turnMessageId !== approval.turnMessageId) return intent;
  const approved = approvalCommandSuggestion(host, approval, session);
  return approved && isSameCommand(intent.commandSuggestion, approved, session) ? null : intent;
}
