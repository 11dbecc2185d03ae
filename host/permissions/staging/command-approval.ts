/*
 * Turns a suggested command into the approval request shown to the user and into a sentence saying
 * that approval is needed. Both functions just build values; making the request pending and
 * running the command are left to the caller.
 */
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { nowIso, timedId } from "../../core/clock.ts";

/** Names the command by its id in the session's outline. */
export function buildCommandApproval(sessionId: string, { id, label, command }: CommandSuggestion): ApprovalRequest {
  return {
    id: timedId("approval"),
    kind: "command",
    title: label,
    detail: `Approval required before running: ${command}`,
    permissionLabel: "Command execution approval",
    sessionId,
    commandId: id,
    createdAt: nowIso(),
  };
}

export const approvalRequiredText = ({ command }: CommandSuggestion): string =>
  `Approval is required before running ${command}.`;
