/*
 * Turns the joined candidates of one operation into a flat list of evidence. Runs, steps and
 * interruptions map one to one, while files, sources and approvals are gathered over all members
 * first, because several members may tell of the same one. Settling open approvals is a separate
 * pass that takes the operation's status.
 */
import type { ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import type { StepEvidence, TurnProcessStep } from "../types.ts";
import { approvalEntryFor, preferredApprovals } from "./approvals.ts";
import { artifactEvidence, artifactsOf, sourceEvidence, workOf } from "./artifacts.ts";
import type { OperationCandidate } from "./candidates.ts";

/** What stands behind an operation: its runs and steps, then its files, sources and approvals, each once. */
export function evidenceFor(members: readonly OperationCandidate[]): StepEvidence[] {
  // Only runs and actions carry artifacts and summaries; the other members drop out here and
  // contribute through their own evidence or the approvals.
  const work = members.flatMap((member) => workOf(member) ?? []);
  const artifacts = artifactEvidence(work.flatMap(artifactsOf));
  const summaries = work.map(({ resultSummary }) => resultSummary);
  const approvals = preferredApprovals(members.flatMap((member) => approvalEntryFor(member) ?? []));
  // An artifact's kind moves to artifactKind because kind already tells the sorts of evidence
  // apart.
  return [
    ...members.flatMap(ownEvidence),
    ...artifacts.map(({ kind, ...artifact }) => ({ kind: "artifact" as const, artifactKind: kind, ...artifact })),
    ...sourceEvidence(summaries, artifacts).map((source) => ({ kind: "source" as const, ...source })),
    ...approvals.map(({ approvalId, decision, title, detail }) => ({
      kind: "approval" as const,
      approvalId,
      decision,
      title,
      detail,
    })),
  ];
}

/** An operation that is over has settled its approvals, even where no record of the decision came. */
export function withSettledApprovals(
  evidence: readonly StepEvidence[],
  status: TurnProcessStep["status"],
): StepEvidence[] {
  // A pending approval of a finished operation becomes "approved", that of a failed one
  // "rejected"; with any other status it stays pending.
  const decision = status === "done" ? "approved" : status === "failed" ? "rejected" : "pending";
  // A decision that is already known is never overwritten, even if the status suggests otherwise.
  // Changed items are copies, so the given evidence stays as it was.
  return evidence.map((item) =>
    item.kind === "approval" && item.decision === "pending" ? { ...item, decision } : item,
  );
}

function ownEvidence(member: OperationCandidate): StepEvidence[] {
  switch (member.type) {
    case "record":
      return [commandEvidence(member.record)];
    case "runtime":
      return [{ kind: "runtime", step: member.step }];
    case "interruption":
      return [{ kind: "interruption", interruption: member.interruption }];
    // Actions and approvals have no entry of their own: evidenceFor already lists what they tell
    // as artifacts, sources and approvals.
    default:
      return [];
  }
}

/**
 * Picks the fields of the run itself. Its artifacts and result summary are left out, since
 * evidenceFor lists those as separate items.
 */
function commandEvidence(record: ExecutionRecord): StepEvidence {
  const { executionId, label, command, status, exitCode, stdout, stderr, summary, startedAt, finishedAt } = record;
  return {
    kind: "command",
    executionId,
    label,
    command,
    status,
    exitCode,
    stdout,
    stderr,
    summary,
    startedAt,
    finishedAt,
  };
}
