// The host reports one operation in several records: a command leaves its run, an action and runtime steps. Each record
// of a turn becomes a candidate, and the candidates of one operation are then joined.
import type { ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import type { ToolActionResult } from "../../../../shared/agent/tool-action-result.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { MessageBlock } from "../../../../shared/session/message-block.ts";
import type { TaskRuntimeStep } from "../../../../shared/session/progress/runtime-step.ts";
import type { SessionMessage } from "../../../../shared/session/session.ts";
import { labelTime, recordTime } from "../../time-labels.ts";
import { turnReplies, workTime } from "../turn-records.ts";
import type { TurnInterruption } from "../types.ts";

/**
 * The type field tells which payload is there. The prefix in each id keeps records of different
 * types apart even when their own ids are equal.
 */
export type OperationCandidate = { id: string } & (
  | { type: "record"; record: ExecutionRecord }
  | { type: "action"; action: ToolActionResult }
  | { type: "runtime"; step: TaskRuntimeStep }
  | { type: "pending_approval"; approval: ApprovalRequest }
  | { type: "message_approval"; message: SessionMessage; block: Extract<MessageBlock, { kind: "approval" }> }
  | { type: "interruption"; interruption: TurnInterruption }
);

export const recordCandidate = (record: ExecutionRecord): OperationCandidate => ({
  id: `record:${record.executionId}`,
  type: "record",
  record,
});

export const actionCandidate = (action: ToolActionResult): OperationCandidate => ({
  id: `action:${action.actionId}`,
  type: "action",
  action,
});

export const runtimeCandidate = (step: TaskRuntimeStep): OperationCandidate => ({
  id: `runtime:${step.id}`,
  type: "runtime",
  step,
});

export const approvalCandidate = (approval: ApprovalRequest): OperationCandidate => ({
  id: `approval:${approval.id}`,
  type: "pending_approval",
  approval,
});

/**
 * The time of the interruption serves as its id, since that is what sets several of them in a turn
 * apart.
 */
export const interruptionCandidate = (interruption: TurnInterruption): OperationCandidate => ({
  id: `interruption:${interruption.at}`,
  type: "interruption",
  interruption,
});

/** The approval blocks in the answers of a turn. */
export function approvalMessageCandidates(
  messages: readonly SessionMessage[],
  turnMessageId: string,
): OperationCandidate[] {
  // Blocks are checked inside flatMap instead of being filtered beforehand, so position is the
  // block's place among all blocks of the message.
  return turnReplies(messages, turnMessageId).flatMap((message) =>
    (message.blocks ?? []).flatMap((block, position) => {
      if (block.kind !== "approval") return [];
      // An empty or missing approval id is replaced by the position, so two such blocks in one
      // message still differ: the third block of message "m" gets "message-approval:m:2". The
      // message id is part of it, so the same approval in two messages makes two candidates.
      const id = `message-approval:${message.id}:${block.approvalId || position}`;
      return [{ id, type: "message_approval" as const, message, block }];
    }),
  );
}

/** The members of one type, in their order. */
export function candidatesOf<Type extends OperationCandidate["type"]>(
  members: readonly OperationCandidate[],
  type: Type,
): Extract<OperationCandidate, { type: Type }>[] {
  // The type predicate narrows the result, so callers can read the payload of that type without
  // checking again.
  return members.filter((member): member is Extract<OperationCandidate, { type: Type }> => member.type === type);
}

/** Milliseconds since the epoch; 0 without a readable time. */
export function candidateTime(candidate: OperationCandidate): number {
  // Runs and actions share workTime, steps and messages share recordTime, and the two kinds that
  // carry a single time field have it read by labelTime. This brings all types onto one scale,
  // which lets approvals from different sources be sorted by age.
  switch (candidate.type) {
    case "record":
      return workTime(candidate.record);
    case "action":
      return workTime(candidate.action);
    case "runtime":
      return recordTime(candidate.step);
    case "pending_approval":
      return labelTime(candidate.approval.createdAt);
    case "message_approval":
      return recordTime(candidate.message);
    case "interruption":
      return labelTime(candidate.interruption.at);
  }
}

/**
 * Steps, approvals and blocks are returned as the objects themselves because they already have a
 * title and a detail. The result may therefore carry more fields than the type says, and changing
 * it would change the record.
 */
export function candidateCopy(candidate: OperationCandidate): { title: string; detail: string } {
  switch (candidate.type) {
    case "record":
      return { title: candidate.record.label, detail: candidate.record.summary };
    case "action": {
      const { action } = candidate;
      // With ?? a blank or empty text set for the action is kept, and the summary steps in only
      // where no text was set. An action with neither text has its summary as both title and
      // detail.
      return {
        title: metadataText(action, "displayTitle") ?? action.summary,
        detail: metadataText(action, "progressDetail") ?? action.summary,
      };
    }
    case "runtime":
      return candidate.step;
    case "pending_approval":
      return candidate.approval;
    case "message_approval":
      return candidate.block;
    case "interruption":
      // These are the raw reason, such as "user_cancelled", and the raw time, not wording for
      // display.
      return { title: candidate.interruption.reason, detail: candidate.interruption.at };
  }
}

/** A text that the host set for an action, blank ones included. */
export function metadataText(action: ToolActionResult, key: "displayTitle" | "progressDetail"): string | undefined {
  // Metadata values needn't be strings, so other types count as absent. An empty string is
  // returned as such, which leaves it to the caller to skip it with || or keep it with ??.
  const value = action.metadata[key];
  return typeof value === "string" ? value : undefined;
}
