import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import { pathKey } from "../../core/path-identity.ts";

/** A file that is attached again keeps its place in the list; the oldest fall out first. */
export function mergeAttachmentMemory(
  currentMemory: readonly PromptAttachmentSnapshot[] | undefined,
  attachments: readonly PromptAttachmentSnapshot[],
  limit = 24,
): PromptAttachmentSnapshot[] {
  const named = [...(currentMemory ?? []), ...attachments].filter(({ path }) => path.trim());
  const byFile = new Map(named.map((attachment) => [pathKey(attachment.path.trim()), attachment]));
  return [...byFile.values()].slice(-limit);
}
