/*
 * Connects a page to the host's record of tasks that want attention. The page reads and changes
 * the record by requests that resolve to a whole snapshot, while pushes bring later snapshots,
 * single deliveries, navigations and approval actions. Asking to navigate resolves only to a
 * boolean; the navigation record has a push of its own.
 */
import type {
  TaskAttentionApprovalAction,
  TaskAttentionNavigation,
  TaskAttentionRecord,
  TaskAttentionRequest,
  TaskAttentionSnapshot,
} from "../../shared/attention/records.ts";
import { push, request } from "../members.ts";

/**
 * Attach the listeners before asking for the first snapshot, since that request counts as the sign
 * that they are in place.
 */
export const taskAttentionMembers = {
  /** Also tells the host that the page has subscribed to the pushes. */
  getTaskAttentionSnapshot: request<[], TaskAttentionSnapshot>("task-attention:get-snapshot"),
  /** Takes approval records only. */
  upsertTaskAttention: request<[request: TaskAttentionRequest], TaskAttentionSnapshot>("task-attention:upsert"),
  markTaskAttentionViewed: request<[id: string], TaskAttentionSnapshot>("task-attention:mark-viewed"),
  resolveTaskAttention: request<[id: string], TaskAttentionSnapshot>("task-attention:resolve"),
  requestTaskAttentionNavigation: request<[id: string], boolean>("task-attention:request-navigation"),
  onTaskAttentionSnapshot: push<TaskAttentionSnapshot>("task-attention:snapshot-changed"),
  onTaskAttentionDelivery: push<TaskAttentionRecord>("task-attention:delivery"),
  onTaskAttentionNavigation: push<TaskAttentionNavigation>("task-attention:navigate"),
  onTaskAttentionApprovalAction: push<TaskAttentionApprovalAction>("task-attention:approval-action"),
};
