/*
 * Tells a model of the files attached to a prompt, one text line for each. Normalizing belongs
 * before formatting, because the formatter prints the path as it gets it and drops no duplicates;
 * the preview is shortened on the way into the line.
 */
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import { textStart } from "../../../core/cut-text.ts";

const longestPreview = 180;

/** Each file once, where it stood first and as it was attached last. */
export function normalizePromptAttachments(
  attachments?: readonly PromptAttachmentSnapshot[] | null,
): PromptAttachmentSnapshot[] {
  const files = new Map<string, PromptAttachmentSnapshot>();
  for (const attachment of attachments ?? []) {
    const path = attachment.path.trim();
    // Setting a key again replaces its value but keeps its place in the Map.
    if (path) files.set(path, { ...attachment, path });
  }
  return [...files.values()];
}

/** Tells the model of an attached file. */
export function formatAttachmentContextLine(attachment: PromptAttachmentSnapshot): string {
  const { path, kind, mimeType, size, source } = attachment;
  // Size is compared with null, because a plain truth test would drop the 0B of an empty file.
  const details = [kind, mimeType, size !== null && `${size}B`, source && `source:${source}`].filter(Boolean);
  const preview = summarizeAttachmentPreviewSafe(attachment);
  return `- @"${path}" (${details.join(", ")})${preview ? ` | preview: ${preview}` : ""}`;
}

export function summarizeAttachmentPreviewSafe(
  attachment: Pick<PromptAttachmentSnapshot, "previewText" | "previewTruncated">,
): string | undefined {
  const text = attachment.previewText?.replace(/\s+/g, " ").trim();
  if (!text) return undefined;
  const isCut = text.length > longestPreview || attachment.previewTruncated;
  return textStart(text, longestPreview) + (isCut ? "..." : "");
}
