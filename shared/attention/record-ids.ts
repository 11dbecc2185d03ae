// Every outcome of a job is a record of its own; an approval keeps one id from waiting to resolved.
import { sha256 } from "../sha256.ts";
import type { TaskAttentionStatus as Status, TaskAttentionTarget } from "./records.ts";

/**
 * The same inputs always give the same id, so one outcome reported twice doesn't become two
 * records. Hashing them as a JSON array keeps their borders, so "a", "bc" and "ab", "c" differ,
 * and null differs from the text "null". Changing the tag, the inputs or their order changes the
 * ids of records that exist already.
 */
const derive = (tag: string, ...inputs: (string | null)[]) => `attention-${tag}-${sha256(JSON.stringify(inputs))}`;

export const taskAttentionImageId = (sessionId: string | null, batchId: string, status: Status) =>
  derive("image", sessionId, batchId, status);

export const taskAttentionVideoId = (sessionId: string, jobId: string, status: Status) =>
  derive("video", sessionId, jobId, status);

export const taskAttentionImageToUiId = (jobId: string, status: Status) => derive("image-to-ui", jobId, status);

export const taskAttentionDramaId = (projectId: string, attemptId: string, status: Status) =>
  derive("drama", projectId, attemptId, status);

/**
 * Takes the same number of inputs as a shot's id; the separate tag keeps a film and a shot apart
 * even if their ids were equal.
 */
export const taskAttentionDramaDeliveryId = (projectId: string, productionId: string, status: Status) =>
  derive("drama-delivery", projectId, productionId, status);

export const taskAttentionApprovalId = (approvalId: string) => derive("approval", approvalId);

/**
 * Goes through the same functions as above, so the id can be worked out again from the record's
 * own fields. The status plays no part for an approval.
 */
export function expectedId(status: Status, target: TaskAttentionTarget): string {
  switch (target.kind) {
    case "prompt-image-result":
      return taskAttentionImageId(target.sessionId, target.batchId, status);
    case "prompt-video-result":
      return taskAttentionVideoId(target.sessionId, target.jobId, status);
    case "image-to-ui-result":
      return taskAttentionImageToUiId(target.jobId, status);
    case "prompt-drama-result":
      // With a productionId the attempt doesn't enter the id.
      return target.productionId
        ? taskAttentionDramaDeliveryId(target.projectId, target.productionId, status)
        : taskAttentionDramaId(target.projectId, target.attemptId, status);
    case "thread-approval":
      return taskAttentionApprovalId(target.approvalId);
  }
}
