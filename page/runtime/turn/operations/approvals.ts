// An approval is told of by the request, its action and its block in a message: each once, with the decision and the
// wording that are known best.
import type { ToolActionResult } from "../../../../shared/agent/tool-action-result.ts";
import type { ApprovalDecision } from "../../../../shared/approvals/approval-request.ts";
import { pendingTurnApproval, trimmedText } from "../turn-records.ts";
import type { TurnApproval, TurnRecords } from "../types.ts";
import {
  actionCandidate,
  approvalCandidate,
  approvalMessageCandidates,
  candidatesOf,
  candidateTime,
  metadataText,
  type OperationCandidate,
} from "./candidates.ts";
import { actionApprovalId, withoutApprovalOutcome } from "./keys.ts";

/**
 * One candidate's account of an approval. Decision and wording are ranked separately, so after
 * merging, the title and detail may come from another candidate than the rest.
 */
export interface ApprovalEntry {
  approvalId: string;
  decision: ApprovalDecision;
  title: string;
  detail: string;
  time: number;
  /** The id of the candidate that it comes from. */
  stableId: string;
  /** The higher, the better its title and detail. */
  copyPriority: 1 | 2 | 3;
}

export function collectApprovals(
  input: Pick<TurnRecords, "turnMessageId" | "messages" | "pendingApproval">,
  actions: readonly ToolActionResult[],
): TurnApproval[] {
  const pending = pendingTurnApproval(input);
  // The same approval may be in all three sources. Their order matters only for full ties, since
  // preferredApprovals compares the entries and sorts the result.
  const candidates = [
    ...actions.map(actionCandidate),
    ...(pending ? [approvalCandidate(pending)] : []),
    ...approvalMessageCandidates(input.messages, input.turnMessageId),
  ];
  const entries = candidates.flatMap((candidate) => approvalEntryFor(candidate) ?? []);
  return preferredApprovals(entries).map(({ approvalId, decision, title, detail }) => ({
    id: approvalId,
    decision,
    title,
    detail,
  }));
}

/**
 * Gives undefined for a candidate that says nothing about an approval, which callers drop through
 * flatMap with an empty list.
 */
export function approvalEntryFor(candidate: OperationCandidate): ApprovalEntry | undefined {
  const source = { time: candidateTime(candidate), stableId: candidate.id };
  switch (candidate.type) {
    case "pending_approval": {
      const { id, title, detail } = candidate.approval;
      // A request that is still open can only be pending. Its wording ranks above an action's
      // summary and below a message block.
      return { ...source, approvalId: id, decision: "pending", title, detail, copyPriority: 2 };
    }
    case "message_approval": {
      const { approvalId, decision, title, detail } = candidate.block;
      return {
        ...source,
        approvalId: trimmedText(approvalId) ?? candidate.id,
        decision,
        title,
        detail,
        copyPriority: 3,
      };
    }
    case "action": {
      const { approval, status, summary, error } = candidate.action;
      const approvalId = actionApprovalId(candidate.action);
      // An explicit decision comes first; without one, only an action that awaits approval counts
      // as pending. Any other status gives false, and the next line drops the action.
      const decision = approval?.decision || (status === "awaiting_approval" && "pending");
      if (!approvalId || !decision) return undefined;
      return {
        ...source,
        approvalId,
        decision: decision as ApprovalDecision,
        title: summary,
        detail: error?.message ?? "",
        copyPriority: 1,
      };
    }
    default:
      return undefined;
  }
}

/** One entry for each approval: decided ones first, then the newest. */
export function preferredApprovals(entries: readonly ApprovalEntry[]): ApprovalEntry[] {
  // Entries are folded pairwise by approval id, so a third account is compared with the merged
  // result of the first two.
  const held = new Map<string, ApprovalEntry>();
  for (const entry of entries) {
    const earlier = held.get(entry.approvalId);
    held.set(entry.approvalId, earlier ? bestOf(earlier, entry) : entry);
  }
  return [...held.values()].sort(compareApprovals);
}

/** What an operation's approval is called; members come newest first. */
export function preferredApprovalTitle(members: readonly OperationCandidate[]): string | undefined {
  const [block] = candidatesOf(members, "message_approval");
  const [pending] = candidatesOf(members, "pending_approval");
  const displayTitle = candidatesOf(members, "action")
    .filter(({ action }) => action.actionKind === "approval")
    .map(({ action }) => metadataText(action, "displayTitle"))
    .find(Boolean);
  // Blank titles of the block and the request are passed over by trimmedText, so a blank block
  // title doesn't hide a good request title.
  const title = [block?.block.title, pending?.approval.title].find(trimmedText) ?? displayTitle;
  if (title !== undefined) return withoutApprovalOutcome(title);

  const stepTitles = candidatesOf(members, "runtime")
    .filter(({ step }) => step.kind === "approval")
    .map(({ step }) => withoutApprovalOutcome(step.title))
    .filter(Boolean);
  // A step title that starts with this phrase is used only when no other step title is left.
  return stepTitles.find((stepTitle) => !/^ppt corvanta\b/i.test(stepTitle)) ?? stepTitles[0];
}

/**
 * Takes decision, time and stable id from one entry and the words from the better worded one. A
 * pending block (priority 3) and an approved action (priority 1) give "approved" with the block's
 * title and detail. The priority travels with the words, so a later entry of priority 2 can't
 * replace them.
 */
function bestOf(held: ApprovalEntry, entry: ApprovalEntry): ApprovalEntry {
  const decided = compareApprovals(entry, held) < 0 ? entry : held;
  // At equal priority the longer detail wins; at equal length the held entry keeps its words.
  const wording = entry.copyPriority - held.copyPriority || entry.detail.length - held.detail.length;
  const worded = wording > 0 ? entry : held;
  return { ...decided, title: worded.title, detail: worded.detail, copyPriority: worded.copyPriority };
}

/**
 * Negative when left goes first. A decided entry beats a pending one even if it is older: 0 - 1 =
 * -1 settles it before the times are read. The stable id makes the order of equal times
 * repeatable.
 */
function compareApprovals(left: ApprovalEntry, right: ApprovalEntry): number {
  return (
    Number(left.decision === "pending") - Number(right.decision === "pending") ||
    right.time - left.time ||
    left.stableId.localeCompare(right.stableId)
  );
}
