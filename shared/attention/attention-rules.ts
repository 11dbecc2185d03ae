/*
 * Decides whether a record still calls for the user: an approval does until it is resolved, even
 * if it was read, and every other record until it is read.
 */
import type { TaskAttentionKind, TaskAttentionRecord } from "./records.ts";

export const MESSAGE_LIMIT = 1000;

export const isApprovalRecord = ({ kind }: { kind: TaskAttentionKind }): boolean => kind === "thread-approval-required";

export const needsAttention = (record: TaskAttentionRecord): boolean =>
  isApprovalRecord(record) ? record.resolvedAtMs === null : record.unread;
