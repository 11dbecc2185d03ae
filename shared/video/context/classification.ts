// The records that an envelope was taken from, and what the model reads out of them.
import { z } from "zod";
import type { AdviceOrigin } from "../advice.ts";
import {
  AttachmentRole,
  Authority,
  boundedText,
  Confidence,
  ItemCategory,
  identifier,
  LIMITS,
  uniqueIdentifiers,
  type VideoCorvantaContextEnvelope,
} from "./envelope.ts";

export const VideoCorvantaSourceRecord = z.strictObject({
  id: identifier,
  kind: z.enum(["invocation", "summary", "title", "message", "attachment"]),
  role: z.enum(["user", "assistant", "metadata"]),
  text: z.string().regex(/\S/),
  authority: Authority,
  attachmentId: z.string().optional(),
});
export type VideoCorvantaSourceRecord = z.infer<typeof VideoCorvantaSourceRecord>;

export interface VideoCorvantaContextCollection {
  envelope: VideoCorvantaContextEnvelope;
  records: VideoCorvantaSourceRecord[];
}

export const ClassificationCandidate = z.strictObject({
  category: ItemCategory,
  text: boundedText(LIMITS.item),
  sourceIds: uniqueIdentifiers(4).min(1),
  confidence: Confidence,
  scope: z.enum(["recommendation", "generation"]),
});
export type ClassificationCandidate = z.infer<typeof ClassificationCandidate>;

export const AttachmentRoleSuggestion = z.strictObject({
  attachmentId: identifier,
  role: AttachmentRole,
  confidence: Confidence,
});
export type AttachmentRoleSuggestion = z.infer<typeof AttachmentRoleSuggestion>;

/** What a clip shall say from now on, as the user's present wish has it. */
export const WishedTexts = z.strictObject({
  title: boundedText(LIMITS.item).optional(),
  subtitle: boundedText(LIMITS.item).optional(),
});
export type WishedTexts = z.infer<typeof WishedTexts>;

export interface VideoCorvantaContextClassification extends AdviceOrigin {
  candidates: ClassificationCandidate[];
  attachmentRoleSuggestions: AttachmentRoleSuggestion[];
  /** Absent if the model said nothing about them. */
  texts?: WishedTexts | undefined;
}
