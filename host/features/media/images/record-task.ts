/*
 * Adds to a thread what a later revision of a generated picture will need. Each reference file is
 * matched with an attachment that the thread remembers, or gets a new one, and the revision target
 * then refers to these attachments by id. The session passed in isn't changed; the caller gets a
 * new one and has to save it.
 */
import { randomUUID } from "node:crypto";
import { basename } from "node:path";
import { withoutControlCharacters } from "../../../../shared/media/identifiers.ts";
import { normalizePromptCorvantaPreservedConstraints } from "../../../../shared/media/revision/context.ts";
import { upsertPromptCorvantaRevisionTarget } from "../../../../shared/media/targets/change-targets.ts";
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { textStart } from "../../../core/cut-text.ts";
import { statsOf } from "../../../core/path-identity.ts";

export interface RecordedTask {
  taskId: string;
  prompt: string;
  settings: object;
  references: { path: string; role?: string; mimeType?: string }[];
  preservedConstraints: unknown;
}

/** A name that a revision context accepts. */
export const promptCorvantaRevisionReferenceName = (path: string): string =>
  textStart(withoutControlCharacters(basename(path)).trim(), 255) || "reference";

/** The thread with what a later revision of the task's prompt needs: its reference files and its context. */
export function withRecordedTask(session: Session, task: RecordedTask): Session {
  // A copy, so that the push below doesn't reach the array of the session passed in.
  const attachmentMemory = [...(session.attachmentMemory ?? [])];
  const references = task.references.map(({ path, role = "other", mimeType }) => {
    // Matching by path keeps the id that earlier revision targets may refer to. A path listed
    // twice in one task also ends up with a single attachment, since the first pass has already
    // added it.
    let attachment = attachmentMemory.find((kept) => kept.path === path);
    if (!attachment) {
      attachment = attachmentOf(path, mimeType);
      attachmentMemory.push(attachment);
    }
    return { id: attachment.id, name: promptCorvantaRevisionReferenceName(path), kind: "image", role };
  });
  const preservedConstraints = normalizePromptCorvantaPreservedConstraints(task.preservedConstraints);
  // The spread of the task must come first: the references with ids and the normalized constraints
  // then replace its raw ones.
  return upsertPromptCorvantaRevisionTarget(
    { ...session, attachmentMemory },
    {
      schemaVersion: 1,
      contextVersion: 1,
      mediaType: "image",
      sessionId: session.id,
      ...task,
      references,
      preservedConstraints,
    },
  );
}

/**
 * A file whose stats can't be had is still recorded, with a size of 0.
 */
function attachmentOf(path: string, mimeType: string | null = null): PromptAttachmentSnapshot {
  const id = `prompt-corvanta-reference-${randomUUID()}`;
  return { id, name: basename(path), path, kind: "image", source: "picker", mimeType, size: statsOf(path)?.size ?? 0 };
}
