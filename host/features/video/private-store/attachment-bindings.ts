// Pins the files that the user confirmed for a video, so that the render uses exactly those.

import { realpath } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { assertIdentifier } from "../../../../shared/video/identifiers.ts";
import { ExplainedRenderError } from "../../../../shared/video/render-failure.ts";
import type { ResolvedMaterial } from "../files/artifacts.ts";
import { inspectAttachment, type VideoCorvantaAttachmentIdentity } from "../files/file-identity.ts";
import type { StoreFile } from "./store-file.ts";

export interface FrozenBindings {
  sessionId: string;
  frozenEnvelopeHash: string;
  bindings: readonly { role: string; attachmentId: string }[];
}

export interface BindRequest extends FrozenBindings {
  attachments: readonly { id: string; path: string }[];
}

export interface VideoCorvantaAttachmentRecord extends VideoCorvantaAttachmentIdentity {
  sessionId: string;
  frozenEnvelopeHash: string;
  role: string;
  attachmentId: string;
}

/**
 * Session and envelope hash together form the key. The same session with another hash has its own
 * set of records.
 */
const belongsTo = (record: VideoCorvantaAttachmentRecord, context: FrozenBindings): boolean =>
  record.sessionId === context.sessionId && record.frozenEnvelopeHash === context.frozenEnvelopeHash;

/**
 * Inspects each bound file before it queues the change, so one unknown id or failed inspection
 * leaves the earlier bindings as they were.
 */
export async function bindAttachments(file: StoreFile, request: BindRequest): Promise<void> {
  const { sessionId, frozenEnvelopeHash, bindings, attachments } = request;
  assertIdentifier(sessionId, "sessionId");
  assertIdentifier(frozenEnvelopeHash, "frozenEnvelopeHash");
  const paths = new Map(attachments.map(({ id, path }) => [id, path]));
  // The Map keeps one path per id, so a smaller size reveals a repeat: two entries with id "a"
  // give size 1 against length 2.
  if (paths.size < attachments.length) throw new Error("Duplicate Video Corvanta attachment id");

  const records: VideoCorvantaAttachmentRecord[] = [];
  for (const { role, attachmentId } of bindings) {
    assertIdentifier(attachmentId, "attachmentId");
    const path = paths.get(attachmentId);
    if (path === undefined) throw new Error(`Unknown Video Corvanta attachment: ${attachmentId}`);
    // Folders on the way may be links, as macOS's temporary folder is. The file itself may not.
    const identity = await inspectAttachment(join(await realpath(dirname(path)), basename(path)));
    records.push({ sessionId, frozenEnvelopeHash, role, attachmentId, ...identity });
  }
  await file.mutate((state) => {
    // Replaces this context's records as a whole instead of merging them, so binding an empty list
    // clears them. Records of other contexts keep their place in front.
    state.attachments = [...state.attachments.filter((record) => !belongsTo(record, request)), ...records];
  });
}

/**
 * Gives the materials in the order of the requested bindings, after inspecting each file again.
 * The first binding that is unknown or changed rejects the whole call, so a caller doesn't get a
 * partial list.
 */
export async function resolveAttachments(file: StoreFile, request: FrozenBindings): Promise<ResolvedMaterial[]> {
  const records = (await file.read()).attachments.filter((record) => belongsTo(record, request));
  const materials: ResolvedMaterial[] = [];
  for (const { role, attachmentId } of request.bindings) {
    // Both parts must match: an attachment bound as "logo" isn't found under another role.
    const record = records.find((bound) => bound.role === role && bound.attachmentId === attachmentId);
    if (!record) throw new Error(`Unknown frozen Video Corvanta attachment: ${attachmentId}`);
    // A file that can't be inspected any more is reported with the same code as one whose content
    // differs, and the original error stays on as the cause.
    const present = await inspectAttachment(record.sourcePath).catch((cause) => {
      throw new ExplainedRenderError("material_changed", errorMessage(cause), { cause });
    });
    // Not the device: its number can change when the computer restarts.
    if ((["realPath", "sha256", "size", "inode"] as const).some((field) => present[field] !== record[field]))
      throw new ExplainedRenderError("material_changed", `Frozen Video Corvanta attachment changed: ${attachmentId}`);
    materials.push({ role, attachmentId, sourcePath: record.sourcePath });
  }
  return materials;
}
