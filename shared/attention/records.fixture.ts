/*
 * Builds attention requests for tests. The id is computed from status and target by the same
 * function that `parseRequest` compares against, so a request passes there as long as its kind,
 * status and target also fit together.
 */
import { expectedId } from "./record-ids.ts";
import type { TaskAttentionRequest, TaskAttentionTarget } from "./records.ts";

export function attentionRequest(
  kind: TaskAttentionRequest["kind"],
  status: TaskAttentionRequest["status"],
  target: TaskAttentionTarget,
): TaskAttentionRequest {
  return { id: expectedId(status, target), kind, status, title: "Title", message: "Message", target };
}

export const imageRequest = (batchId = "batch") =>
  attentionRequest("prompt-image-terminal", "succeeded", { kind: "prompt-image-result", sessionId: "thread", batchId });

export const approvalRequest = (approvalId = "approval") =>
  attentionRequest("thread-approval-required", "approval-required", {
    kind: "thread-approval",
    sessionId: "thread",
    approvalId,
    turnMessageId: null,
  });
