import { state } from "../../shell/state.ts";

/** What became of an approval, by the newest that the page knows; `fallback` is what its block was stored with. */
export function effectiveApprovalDecision(approvalId: string | undefined, fallback: string): string {
  if (!approvalId) return fallback;
  const { approvalResolution: resolution, pendingApproval, approvalHistory, toolActionResults } = state;
  if (resolution?.approvalId === approvalId) return resolution.decision === "approve" ? "approved" : "rejected";
  if (pendingApproval?.id === approvalId) return "pending";
  return (
    approvalHistory.find(({ id, decision }) => id === approvalId && decision !== "pending")?.decision ??
    toolActionResults.find((result) => result.approvalId === approvalId && result.approval?.decision !== "pending")
      ?.approval?.decision ??
    fallback
  );
}

/** True when the turn's feed tells of the approval: with its card while it waits, and with one row afterwards. */
export const isToldByFeed = (approvalId: string | undefined): boolean =>
  approvalId !== undefined && state.taskTimeline.some(({ approvalRef }) => approvalRef?.approvalId === approvalId);
