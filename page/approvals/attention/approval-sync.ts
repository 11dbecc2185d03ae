// Mirrors the approvals that wait, in whatever thread, into the host's attention records.
import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { taskAttentionApprovalId } from "../../../shared/attention/record-ids.ts";
import type { TaskAttentionRequest, TaskAttentionSnapshot } from "../../../shared/attention/records.ts";
import { APPROVAL_ENDING, APPROVAL_TITLE, UNNAMED_OPERATION } from "../../../shared/attention/wording.ts";
import { localizeApprovalPolicy } from "../approval-texts.ts";

export type WaitingApproval = Pick<ApprovalRequest, "id" | "sessionId" | "permissionLabel" | "turnMessageId">;

export function approvalAttentionRecord(approval: WaitingApproval): TaskAttentionRequest | null {
  const { id: approvalId, sessionId, permissionLabel, turnMessageId } = approval;
  if (!sessionId) return null;
  return {
    id: taskAttentionApprovalId(approvalId),
    kind: "thread-approval-required",
    status: "approval-required",
    title: APPROVAL_TITLE,
    message: (localizeApprovalPolicy(permissionLabel.trim()) || UNNAMED_OPERATION) + APPROVAL_ENDING,
    target: { kind: "thread-approval", sessionId, approvalId, turnMessageId: turnMessageId ?? null },
  };
}

export function createApprovalAttentionSync(api: Pick<CorvantaApi, "upsertTaskAttention" | "resolveTaskAttention">) {
  /** The approvals that wait now, by id. Replaced by every sync, and null before the first. */
  let current: Map<string, WaitingApproval> | null = null;
  /** Those for which the host holds a waiting record. */
  let persisted = new Set<string>();
  /** A resolved approval is never recorded again. */
  const resolved = new Set<string>();
  let queue = Promise.resolve();

  async function resolveRecord(approvalId: string): Promise<void> {
    try {
      await api.resolveTaskAttention(taskAttentionApprovalId(approvalId));
      persisted.delete(approvalId);
      resolved.add(approvalId);
    } catch {
      // It stays persisted, so the next reconciliation tries again.
    }
  }

  /** Gives way as soon as a newer sync has happened, whose reconciliation is queued behind. */
  async function reconcile(approvals: Map<string, WaitingApproval>): Promise<void> {
    for (const id of [...persisted]) if (!current?.has(id)) await resolveRecord(id);
    for (const [id, approval] of approvals) {
      if (approvals !== current) return;
      const record = !persisted.has(id) && !resolved.has(id) && approvalAttentionRecord(approval);
      if (!record) continue;
      await api.upsertTaskAttention(record);
      persisted.add(id);
      if (!current.has(id)) await resolveRecord(id);
    }
  }

  function queueReconciliation(): Promise<void> {
    const approvals = current;
    // A record that the host didn't take is sent again by the next one.
    if (approvals) queue = queue.then(() => reconcile(approvals)).catch(() => {});
    return queue;
  }

  return {
    /** Takes the approvals of all threads at once: whatever is left out counts as answered. */
    syncAll(approvals: readonly WaitingApproval[]): Promise<void> {
      current = new Map(approvals.map((approval) => [approval.id, approval]));
      return queueReconciliation();
    },

    /** Learns what the host holds, also from before the page was loaded. */
    hydrate({ records }: Pick<TaskAttentionSnapshot, "records">): Promise<void> {
      persisted = new Set();
      for (const { target, resolvedAtMs } of records) {
        if (target.kind === "thread-approval") (resolvedAtMs === null ? persisted : resolved).add(target.approvalId);
      }
      return queueReconciliation();
    },

    isCurrentApproval: (approvalId: string): boolean => current?.has(approvalId) ?? true,
  };
}
