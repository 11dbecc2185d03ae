// The typed blocks of a message. Their schemas only test what is stored and replayed: a block keeps the members that no
// rule names, so a tested block is used as it is, never as the schema's copy of it.
import { z } from "zod";
import { ArtifactKind } from "../agent/execution-record.ts";
import { isKnowledgeWriteReport, type KnowledgeWriteReport } from "../knowledge/write-report.ts";
import { type FailureCode, isFailureCode, type TurnFailure } from "./turn-failure.ts";

const filledText = z.string().min(1);
const lineCount = z.number().nullable();

/** One picture or video of a generation. */
const GalleryItem = z
  .object({
    id: filledText,
    /** Empty until there is a file. */
    path: z.string(),
    status: z.enum(["completed", "failed", "generating", "queued"]),
    label: z.custom<string>().optional(),
    prompt: z.custom<string>().optional(),
    error: z.custom<string | null>().optional(),
    /** The thread that owns the result. */
    sessionId: z.custom<string>().optional(),
    /** The studio generation that made the item, so that the studio can take it up again. */
    promptCorvanta: z.custom<Record<string, unknown>>().optional(),
  })
  .refine(({ path, status }) => path !== "" || status !== "completed");
export type GalleryItem = z.infer<typeof GalleryItem>;

const gallery = { galleryId: filledText, items: z.array(GalleryItem) };

export const MessageBlock = z.discriminatedUnion("kind", [
  z.object({ kind: z.literal("markdown"), text: z.string() }),
  z.object({ kind: z.literal("code"), code: z.string(), language: z.string().nullable() }),
  z.object({
    kind: z.literal("shell"),
    title: z.custom<string>().optional(),
    command: z.string(),
    output: z.string(),
    status: z.enum(["running", "completed", "failed", "timeout"]),
    exitCode: z.number().nullable(),
  }),
  z.object({
    kind: z.literal("artifact"),
    path: filledText,
    artifactKind: ArtifactKind,
    added: lineCount,
    removed: lineCount,
  }),
  z.object({
    kind: z.literal("file"),
    path: filledText,
    label: z.string().optional(),
    added: lineCount,
    removed: lineCount,
  }),
  z.object({ kind: z.literal("image"), path: filledText, label: z.string().optional() }),
  z.object({ kind: z.literal("image_gallery"), ...gallery }),
  z.object({ kind: z.literal("video_gallery"), ...gallery }),
  z.object({ kind: z.literal("prompt_corvanta_revision"), proposal: z.looseObject({}) }),
  z.object({ kind: z.literal("knowledge_write"), report: z.custom<KnowledgeWriteReport>(isKnowledgeWriteReport) }),
  // Of `Interruption`.
  z.object({
    kind: z.literal("interruption"),
    action: filledText,
    object: z.string(),
    isResumable: z.boolean(),
    /** Only in the page: the turn was resumed. */
    hasGoneOn: z.literal(true).optional(),
    written: z.number(),
    total: z.number(),
  }),
  z.object({
    kind: z.literal("approval"),
    approvalId: z.custom<string>().optional(),
    title: z.string(),
    detail: z.string(),
    permissionLabel: z.string(),
    decision: z.enum(["pending", "approved", "rejected"]),
    /** Set while the editable text is a document that waits for the user's review. */
    contentReview: z.custom<boolean>().optional(),
    editableText: z.custom<string>().optional(),
    editLabel: z.custom<string>().optional(),
  }),
  z.object({
    kind: z.literal("callout"),
    tone: z.enum(["info", "warning", "error", "success"]),
    title: z.string(),
    detail: z.string(),
  }),
  z.object({
    kind: z.literal("failure"),
    code: z.custom<FailureCode>(isFailureCode),
    reason: z.string().optional(),
    name: z.string().optional(),
  }),
  z.object({
    kind: z.literal("runtime"),
    phase: z.string(),
    next: z.string(),
    status: z.string(),
    blockingReason: z.string().nullable(),
  }),
]);
export type MessageBlock = z.infer<typeof MessageBlock>;

export const failureBlock = (failure: TurnFailure): MessageBlock => ({ kind: "failure", ...failure });

/** For blocks read back from a log. */
export const isMessageBlock = (value: unknown): value is MessageBlock => MessageBlock.safeParse(value).success;
