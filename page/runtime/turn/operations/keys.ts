// The keys by which records of one operation know each other. A prefix names what a key is.
import type { ToolActionResult } from "../../../../shared/agent/tool-action-result.ts";
import { trimmedText } from "../turn-records.ts";
import { artifactPathsFor } from "./artifacts.ts";
import { candidateCopy, type OperationCandidate } from "./candidates.ts";

// The stages of a presentation, by the words of their approvals and steps.
const presentationStages: readonly [words: RegExp, stage: string][] = [
  [/ppt corvanta outline|deck\s*大纲/, "ppt:outline"],
  [/ppt corvanta style|视觉风格/, "ppt:style"],
  [/ppt corvanta delivery|ppt corvanta html route|交付方式/, "ppt:delivery"],
];

export function pptWorkflowKey(candidate: OperationCandidate): string | undefined {
  const { title, detail } = candidateCopy(candidate);
  const copy = `${title} ${detail}`.toLowerCase();
  return presentationStages.find(([words]) => words.test(copy))?.[1];
}

/** Joins what is told of an approval without its id, from its request to its decision. */
export function approvalLifecycleKey(candidate: OperationCandidate): string | undefined {
  if (!tellsOfApproval(candidate)) return undefined;
  const { title, detail } = candidateCopy(candidate);
  const normalizedTitle = normalizedApprovalCopy(title);
  return normalizedTitle && `${normalizedTitle}:${normalizedApprovalCopy(detail)}`;
}

/** The host ends the titles of an approval's steps in what became of it. */
export function withoutApprovalOutcome(text: string): string {
  return text.trim().replace(/\s+(?:approved|rejected|staged)$/i, "");
}

export function actionApprovalId({ approval, approvalId }: ToolActionResult): string | undefined {
  return trimmedText(approval?.approvalId) ?? trimmedText(approvalId);
}

/** Candidates that share one of these are one operation. */
export function strongKeys(candidate: OperationCandidate): string[] {
  const keys = [
    ...identityKeys(candidate),
    ...key("workflow:", pptWorkflowKey(candidate)),
    ...key("approval-lifecycle:", approvalLifecycleKey(candidate)),
  ];
  return candidate.type === "runtime" && keys.length === 0 ? [`runtime:${candidate.step.id}`] : keys;
}

/** Everything by which a candidate can be named, its files included. */
export function candidateKeys(candidate: OperationCandidate): string[] {
  const strong = strongKeys(candidate);
  const paths = artifactPathsFor(candidate);
  if (candidate.type !== "action") return [...strong, ...paths.map((path) => `artifact:${path}`)];

  const { actionKind, actionId } = candidate.action;
  if (strong.length === 0) return [`action-kind-action:${actionKind}:${actionId}`];
  return [
    ...strong,
    ...strong.map((strongKey) => `action-kind-${strongKey}:${actionKind}`),
    ...paths.flatMap((path) => [`artifact:${path}`, `action-kind-artifact:${actionKind}:${path}`]),
  ];
}

function identityKeys(candidate: OperationCandidate): string[] {
  switch (candidate.type) {
    case "record":
      return key("execution:", candidate.record.executionId);
    case "action": {
      const { groupId, commandExecutionId } = candidate.action;
      return [
        ...key("group:", groupId),
        ...key("execution:", commandExecutionId),
        ...key("approval:", actionApprovalId(candidate.action)),
      ];
    }
    case "runtime": {
      const { groupId, commandExecutionIds = [] } = candidate.step;
      return [...key("group:", groupId), ...commandExecutionIds.flatMap((id) => key("execution:", id))];
    }
    case "pending_approval":
      return key("approval:", candidate.approval.id);
    case "message_approval":
      return key("approval:", candidate.block.approvalId);
    case "interruption":
      return [];
  }
}

function key(prefix: string, value: string | null | undefined): string[] {
  const text = trimmedText(value);
  return text ? [prefix + text] : [];
}

function tellsOfApproval(candidate: OperationCandidate): boolean {
  if (candidate.type === "action") return candidate.action.actionKind === "approval";
  if (candidate.type === "runtime") return candidate.step.kind === "approval";
  return candidate.type === "pending_approval" || candidate.type === "message_approval";
}

function normalizedApprovalCopy(text: string): string {
  return withoutApprovalOutcome(text).replace(/\s+/g, " ").toLowerCase();
}
