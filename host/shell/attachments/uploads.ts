import { randomBytes } from "node:crypto";
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { AttachmentUpload } from "../../../bridge/channels/attachments.ts";
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import { UPLOADS } from "../../sessions/threads/pasted-files.ts";
import { type AttachmentSource, toPromptAttachment } from "./attachment-record.ts";

const MAX_STEM_LENGTH = 80;
/** File systems take 255 bytes for a name, and time, random digits and extension need their share. */
const MAX_STEM_BYTES = 200;
const MAX_EXTENSION_BYTES = 32;

/** Writes files that have no path on disk into the temporary folder; empty ones are skipped. */
export async function materializeComposerAttachments(
  files: readonly AttachmentUpload[],
  source: AttachmentSource,
  temporaryFolder: string,
): Promise<PromptAttachmentSnapshot[]> {
  if (files.length === 0) return [];
  const folder = join(temporaryFolder, UPLOADS);
  await mkdir(folder, { recursive: true });
  const attachments: PromptAttachmentSnapshot[] = [];
  for (const [position, { name, bytes }] of files.entries()) {
    const content = Array.isArray(bytes) ? Uint8Array.from(bytes) : bytes;
    if (!(content instanceof Uint8Array) || content.length === 0) continue;
    const { stem, extension } = safeName(name.trim() || `attachment-${Date.now()}-${position}`);
    const path = join(folder, `${stem}-${Date.now()}-${randomBytes(3).toString("hex")}${extension}`);
    await writeFile(path, content, { mode: 0o600 });
    // The user knows the file by its own name.
    attachments.push({ ...(await toPromptAttachment(path, source)), name: stem + extension });
  }
  return attachments;
}

function safeName(name: string): { stem: string; extension: string } {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is replaced.
  const safe = name.replace(/[<>:"/\\|?*\x00-\x1f]/g, "_");
  const ending = /\.[^.]*$/.exec(safe)?.[0] ?? "";
  // In "1.季度总结…" the dot begins no extension.
  const extension = Buffer.byteLength(ending) <= MAX_EXTENSION_BYTES ? ending : "";
  const stem = [...safe.slice(0, safe.length - extension.length)].slice(0, MAX_STEM_LENGTH);
  while (Buffer.byteLength(stem.join("")) > MAX_STEM_BYTES) stem.pop();
  return { stem: stem.join("") || "attachment", extension };
}
