import { plannedRequests, push } from "../members.ts";

export const taskAttentionMembers = {
  ...plannedRequests("task-attention", [
    "getTaskAttentionSnapshot",
    "markTaskAttentionViewed",
    "requestTaskAttentionNavigation",
    "resolveTaskAttention",
    "upsertTaskAttention",
  ]),
  onTaskAttentionSnapshot: push<unknown>("task-attention:snapshot-changed"),
  onTaskAttentionDelivery: push<unknown>("task-attention:delivery"),
  onTaskAttentionNavigation: push<unknown>("task-attention:navigate"),
  onTaskAttentionApprovalAction: push<unknown>("task-attention:approval-action"),
};
