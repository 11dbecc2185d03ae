/*
 * Works out the permission summary anew from the host's present state and writes it back to the
 * host. Suggested commands that need approval, plus one if a commit is possible, make up the
 * count. A pending approval takes over the summary text but leaves that count as it is.
 */
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { commandRequiresApproval } from "./commands/guarded-commands.ts";

/** Counts what would ask the user among the actions that the workbench suggests. */
export function refreshPermissionPolicy(host: CorvantaBackendHost): void {
  const guardedCommands = host.executionOutline.suggestedCommands.filter(
    ({ permissionLevel, command }) => permissionLevel === "approval_required" || commandRequiresApproval(command),
  );
  // Two guarded commands and a possible commit give 3.
  const guardedActionCount = guardedCommands.length + (host.commitHelper.canCommit ? 1 : 0);
  const waiting = host.pendingApproval;
  host.permissionPolicy = {
    ...host.permissionPolicy,
    summary: waiting
      ? `A blocked action is waiting in the harness rail under ${waiting.permissionLabel}.`
      : guardedActionsSummary(guardedActionCount),
    guardedActionCount,
    pendingApprovals: waiting ? 1 : 0,
    lastDecision: host.approvalHistory[0]?.decision ?? "none",
  };
}

function guardedActionsSummary(count: number): string {
  if (count === 0) return "Current runbook actions are safe to execute immediately.";
  return `${count} action(s) currently require approval or guarded review before execution.`;
}
