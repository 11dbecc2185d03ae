// What became of an approval, in the three places that show it: the history, the thread's messages and the timeline.
import type {
  ApprovalDecision,
  ApprovalHistoryEntry,
  ApprovalRequest,
} from "../../../shared/approvals/approval-request.ts";
import type { MessageBlock } from "../../../shared/session/message-block.ts";
import { buildApprovalBlocks } from "../../actions/results/approval-block.ts";
import { buildToolActionResultFromApproval } from "../../actions/results/tool-action-result.ts";
import { buildStructuredReceiptFromApprovalResolution } from "../../context/receipts/receipt-builders.ts";
import { nowIso } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { recordRuntimeStep } from "../../sessions/events/steps/record-runtime-step.ts";
import { taskTimelineStoreForSession } from "../../sessions/timeline/session-timelines.ts";
import { changeThread } from "./thread-updates.ts";

type Answer = Pick<ApprovalHistoryEntry, "commandApprovalScope" | "reviewedText" | "resolutionReason">;

/**
 * Adds the pending entry and the timeline step; it leaves the thread's messages alone.
 */
export function recordRequest(host: CorvantaBackendHost, approval: ApprovalRequest): void {
  enterInHistory(host, approval, "pending");
  const result = buildToolActionResultFromApproval(approval, "pending");
  host.pushToolActionStep("approval_requested", result, approval.title, approval.detail);
}

export function recordDecision(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  decision: "approved" | "rejected",
  answer: Answer = {},
): void {
  const { id, sessionId, kind, title, detail } = approval;
  enterInHistory(host, approval, decision, answer);
  // Only undefined means that no text was reviewed. An empty string is an answer too and replaces
  // the block's text.
  const text = answer.reviewedText === undefined ? {} : { editableText: answer.reviewedText };
  replaceBlocks(host, approval, (block) => [{ ...block, decision, ...text }]);
  settleAnnouncements(host, approval, decision);
  host.pushToolActionStep("approval_resolved", buildToolActionResultFromApproval(approval, decision), title, detail);
  host.logDebugEvent("approval_decision", sessionId, {
    approvalId: id,
    kind,
    decision,
    reason: answer.resolutionReason,
  });
  const workspacePath = host.sessions.get(sessionId)?.workspacePath;
  // The receipt names a workspace, so a session that has none, or is gone, gets all of the above
  // but no receipt.
  if (!workspacePath) return;
  const resolution = { sessionId, workspacePath, approval, decision, resolvedAt: nowIso() };
  host.workspaceMemory.append(buildStructuredReceiptFromApprovalResolution(resolution));
}

/** A step that said "approval staged" before there was an approval has a timeline row of its own, which waits too. */
function settleAnnouncements(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId }: ApprovalRequest,
  decision: "approved" | "rejected",
): void {
  for (const entry of taskTimelineStoreForSession(host, sessionId).entries) {
    // An id such as "notice:abc" yields the step id "abc"; an entry with another form of id yields
    // undefined and is skipped.
    const stepId = /^notice:(.+)/.exec(entry.id)?.[1];
    const waits = entry.kind === "approval" && entry.status === "pending" && entry.turnMessageId === turnMessageId;
    if (!stepId || !waits) continue;
    const { title = "", detail = "" } = entry;
    // Recording under the step's own id ties the decision to the announcement. Entries of other
    // turns, or already settled, were skipped above.
    recordRuntimeStep(host, { id: stepId, kind: "approval", title, detail, status: "done", decision });
  }
}

/** Nobody decided on a stale approval: its successor takes its place in the thread. */
export function recordReplacement(host: CorvantaBackendHost, stale: ApprovalRequest, next: ApprovalRequest): void {
  // The stale entry is dropped instead of being marked as rejected, since the history would
  // otherwise show a refusal that the user never gave.
  host.approvalHistory = host.approvalHistory.filter(({ id }) => id !== stale.id);
  replaceBlocks(host, stale, () => buildApprovalBlocks(next, "pending"));
  const closed = buildToolActionResultFromApproval(stale, "rejected");
  // The step closes as "rejected", so `replacedBy` is what tells a replacement from a real
  // refusal.
  const result = { ...closed, metadata: { ...closed.metadata, replacedBy: next.id } };
  host.pushToolActionStep("approval_resolved", result, stale.title, next.detail);
}

/**
 * Keeps one entry for each id, newest first: with history [b, a], deciding on a gives [a, b],
 * where a is the new entry. An approval without `createdAt` gets the present time.
 */
export function enterInHistory(
  host: CorvantaBackendHost,
  { id, sessionId, kind, title, detail, permissionLabel, createdAt = nowIso() }: ApprovalRequest,
  decision: ApprovalDecision,
  answer: Answer = {},
): void {
  // Null for as long as the question is open; any other decision is stamped now.
  const resolvedAt = decision === "pending" ? null : nowIso();
  // The answer is spread last, so its members win over those of the same name.
  const entry = { id, sessionId, kind, title, detail, permissionLabel, decision, createdAt, resolvedAt, ...answer };
  host.approvalHistory = [entry, ...host.approvalHistory.filter((other) => other.id !== id)];
}

type ApprovalBlock = Extract<MessageBlock, { kind: "approval" }>;

function replaceBlocks(
  host: CorvantaBackendHost,
  { id, sessionId }: ApprovalRequest,
  replace: (block: ApprovalBlock) => MessageBlock[],
): void {
  // Matches by approval id, so blocks of other approvals in the same message stay untouched.
  const isOwn = (block: MessageBlock): block is ApprovalBlock => block.kind === "approval" && block.approvalId === id;
  // Messages without an own block keep their identity. Elsewhere flatMap lets one block give way
  // to several, as recordReplacement needs, in the same position.
  const messages = (host.sessions.get(sessionId)?.messages ?? []).map((message) =>
    message.blocks?.some(isOwn)
      ? { ...message, blocks: message.blocks.flatMap((block) => (isOwn(block) ? replace(block) : block)) }
      : message,
  );
  changeThread(host, sessionId, { messages });
}
