// An attention record is one occasion to bring the user back: work that has ended, or an approval that waits.
import { z } from "zod";
import { MESSAGE_LIMIT } from "./attention-rules.ts";

export const SCHEMA_VERSION = 1;
export const ID_LIMIT = 512;
export const TITLE_LIMIT = 200;
export const MODEL_LABEL_LIMIT = 120;
export const SESSION_LOCATOR_LIMIT = 100;

const required = (limit: number) => z.string().min(1).max(limit);
const id = required(ID_LIMIT);
const amount = z.number().min(0);

export const AttentionId = id;

const sessionIds = z
  .array(id)
  .min(1)
  .max(SESSION_LOCATOR_LIMIT)
  .refine((ids) => new Set(ids).size === ids.length, "must not repeat an id");

export const TaskAttentionTarget = z.union([
  z.object({ kind: z.literal("prompt-image-result"), sessionId: id, batchId: id }),
  // A batch that spans several sessions.
  z.object({ kind: z.literal("prompt-image-result"), sessionId: z.null(), sessionIds, batchId: id }),
  z.object({ kind: z.literal("prompt-video-result"), sessionId: id, jobId: id }),
  z.object({ kind: z.literal("image-to-ui-result"), documentId: id.nullable(), revisionId: id.nullable(), jobId: id }),
  z.object({
    kind: z.literal("prompt-drama-result"),
    projectId: id,
    episodeId: id,
    shotId: id,
    attemptId: id,
    /** Marks the delivery of a quick production, as opposed to one shot. */
    productionId: id.optional(),
    deliveryId: id.optional(),
  }),
  z.object({ kind: z.literal("thread-approval"), sessionId: id, approvalId: id, turnMessageId: id.nullable() }),
]);
export type TaskAttentionTarget = z.infer<typeof TaskAttentionTarget>;
export type TargetOf<Kind extends TaskAttentionTarget["kind"]> = Extract<TaskAttentionTarget, { kind: Kind }>;
export type MediaTarget = Exclude<TaskAttentionTarget, { kind: "thread-approval" }>;

export const TaskAttentionMetadata = z
  .object({
    modelLabel: required(MODEL_LABEL_LIMIT),
    completedAtMs: amount,
    elapsedMs: amount,
    requestedDurationSeconds: amount,
    succeededCount: amount,
    failedCount: amount,
  })
  .partial();
export type TaskAttentionMetadata = z.infer<typeof TaskAttentionMetadata>;

export const TaskAttentionRequest = z.object({
  /** Derived from kind, status and target; never chosen freely. */
  id,
  kind: z.enum([
    "prompt-image-terminal",
    "prompt-video-terminal",
    "image-to-ui-terminal",
    "prompt-drama-terminal",
    "thread-approval-required",
  ]),
  status: z.enum([
    "succeeded",
    "partially-succeeded",
    "failed",
    "cancelled",
    "interrupted",
    "approval-required",
    "resolved",
  ]),
  title: required(TITLE_LIMIT),
  message: required(MESSAGE_LIMIT),
  target: TaskAttentionTarget,
  metadata: TaskAttentionMetadata.optional(),
});
export type TaskAttentionRequest = z.infer<typeof TaskAttentionRequest>;
export type TaskAttentionKind = TaskAttentionRequest["kind"];
export type TaskAttentionStatus = TaskAttentionRequest["status"];

export const TaskAttentionRecord = z.strictObject({
  ...TaskAttentionRequest.shape,
  createdAtMs: amount,
  updatedAtMs: amount,
  unread: z.boolean(),
  /** When an approval stopped waiting; null while it waits, and for every other kind. */
  resolvedAtMs: amount.nullable(),
});
export type TaskAttentionRecord = z.infer<typeof TaskAttentionRecord>;

/** The counts are of the records that need attention. */
export interface TaskAttentionSnapshot {
  schemaVersion: typeof SCHEMA_VERSION;
  /** Oldest first. */
  records: TaskAttentionRecord[];
  unreadCount: number;
  /** With those of image-to-UI. */
  imageUnreadCount: number;
  videoUnreadCount: number;
  dramaUnreadCount: number;
  approvalUnreadCount: number;
}

export interface TaskAttentionNavigation {
  id: string;
  target: TaskAttentionTarget;
}

/** A button of an approval's notification was pressed. */
export interface TaskAttentionApprovalAction extends TaskAttentionNavigation {
  decision: "approve" | "reject";
}
