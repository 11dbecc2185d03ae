import type { ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import { actionStepStatus, recordStepStatus } from "../step-status.ts";
import type { TurnProcessStep } from "../types.ts";
import { preferredApprovalTitle } from "./approvals.ts";
import { candidatesOf, type OperationCandidate } from "./candidates.ts";
import { evidenceFor, withSettledApprovals } from "./evidence.ts";
import { candidateKeys } from "./keys.ts";

// In the order in which they name a step. Entries of the tool timeline are found by the ids that this gives.
const namingPrefixes = ["group:", "execution:", "approval:", "workflow:", "approval-lifecycle:", "artifact:"] as const;

/** The step that shows one operation; its members come newest first. */
export function stepFor(members: readonly OperationCandidate[]): TurnProcessStep {
  const keys = members.flatMap(candidateKeys);
  const keyUnder = (prefix: (typeof namingPrefixes)[number]) => keys.find((key) => key.startsWith(prefix));
  const valueUnder = (prefix: (typeof namingPrefixes)[number]) => keyUnder(prefix)?.slice(prefix.length);

  const record = finishedRecord(members) ?? candidatesOf(members, "record")[0]?.record;
  const action = candidatesOf(members, "action")[0]?.action;
  const runtimeSteps = candidatesOf(members, "runtime").map(({ step }) => step);
  const block = candidatesOf(members, "message_approval")[0]?.block;
  const interruption = candidatesOf(members, "interruption")[0]?.interruption;
  const isApproval =
    keyUnder("approval:") !== undefined ||
    keyUnder("approval-lifecycle:") !== undefined ||
    block !== undefined ||
    runtimeSteps.some(({ kind }) => kind === "approval");

  const status = stepStatus(members);
  const evidence = withSettledApprovals(evidenceFor(members), status);
  return {
    id: `operation:${namingPrefixes.map(keyUnder).find(Boolean) ?? members[0]?.id}`,
    kind: interruption ? "interruption" : action ? "action" : record ? "command" : "runtime",
    status,
    // An empty label is the host's choice too.
    title:
      record?.label ??
      (isApproval ? preferredApprovalTitle(members) : undefined) ??
      action?.summary ??
      runtimeSteps[0]?.title ??
      block?.title ??
      interruption?.reason ??
      "",
    detail:
      record?.summary ??
      action?.error?.message ??
      action?.command?.command ??
      block?.detail ??
      runtimeSteps[0]?.detail ??
      interruption?.at ??
      "",
    groupId: valueUnder("group:"),
    commandExecutionId: valueUnder("execution:"),
    approvalId: valueUnder("approval:"),
    actionKind: isApproval ? "approval" : action?.actionKind,
    artifactPaths: evidence.flatMap((item) => (item.kind === "artifact" ? [item.path] : [])),
    evidence,
  };
}

/** A run that is over decides; else what was told last. */
export function stepStatus(members: readonly OperationCandidate[]): TurnProcessStep["status"] {
  const record = finishedRecord(members);
  if (record) return recordStepStatus[record.status];
  const [newest] = members;
  switch (newest?.type) {
    case undefined:
      return "done";
    case "record":
      return recordStepStatus[newest.record.status];
    case "action":
      return actionStepStatus[newest.action.status];
    case "runtime":
      return newest.step.status;
    case "pending_approval":
      return "pending";
    case "message_approval":
      return ({ approved: "done", rejected: "failed", pending: "pending" } as const)[newest.block.decision];
    case "interruption":
      return "failed";
  }
}

function finishedRecord(members: readonly OperationCandidate[]): ExecutionRecord | undefined {
  return candidatesOf(members, "record").find(({ record }) => record.status !== "running")?.record;
}
