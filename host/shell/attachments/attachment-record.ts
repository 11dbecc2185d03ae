import type { Stats } from "node:fs";
import { lstat, readFile, realpath, stat } from "node:fs/promises";
import { basename, extname } from "node:path";
import { lookup } from "mime-types";
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import { decodeText } from "../../core/decode-text.ts";
import { IMAGE_EXTENSIONS, PREVIEWED_EXTENSIONS } from "../file-types.ts";

export type AttachmentSource = PromptAttachmentSnapshot["source"];

const MAX_PREVIEWED_BYTES = 256 * 1024;
const PREVIEW_LENGTH = 1200;
const noPreview = { previewText: null, previewTruncated: false };

/** The registry gives these to video streams and the like; in a workspace they are source code. */
const sourceTypes: Record<string, string> = {
  ".ts": "text/typescript",
  ".mts": "text/typescript",
  ".rs": "text/rust",
};

const extensionOf = (path: string) => extname(path).toLowerCase();

export function toPromptAttachments(paths: Iterable<string>, source: AttachmentSource) {
  return Promise.all([...paths].map((path) => toPromptAttachment(path, source)));
}

/** Never fails: what can't be read about the file is null. */
export async function toPromptAttachment(chosen: string, source: AttachmentSource): Promise<PromptAttachmentSnapshot> {
  const path = await behindLink(chosen);
  const status = await stat(path).catch(() => undefined);
  const mimeType = inferAttachmentMimeType(path);
  // The preview goes out with the prompt. Behind a link there may be a key, which only a tool reads, under the file rules.
  const hasPreview = path === chosen && isPreviewableTextFile(path, mimeType, status);
  return {
    id: `${source}-${Date.now()}-${Math.random().toString(36).slice(2, 8).padEnd(6, "0")}`,
    name: basename(path) || path,
    path,
    kind: resolveAttachmentKind(path, mimeType, status),
    source,
    mimeType,
    size: status?.size ?? null,
    ...(hasPreview ? await readAttachmentPreview(path) : noPreview),
  };
}

/** A link can give any file a harmless name, so the user is shown the file that would really be sent. */
async function behindLink(path: string): Promise<string> {
  try {
    return (await lstat(path)).isSymbolicLink() ? await realpath(path) : path;
  } catch {
    // What is missing is attached as it was named.
    return path;
  }
}

export function inferAttachmentMimeType(path: string): string | null {
  const extension = extensionOf(path);
  return sourceTypes[extension] ?? (lookup(extension) || null);
}

function resolveAttachmentKind(path: string, mimeType: string | null, status?: Stats) {
  if (status?.isDirectory()) return "directory";
  return mimeType?.startsWith("image/") || IMAGE_EXTENSIONS.has(extensionOf(path)) ? "image" : "file";
}

function isPreviewableTextFile(path: string, mimeType: string | null, status?: Stats): boolean {
  // Reading a pipe or a device might never end.
  if (!status?.isFile() || status.size > MAX_PREVIEWED_BYTES) return false;
  return mimeType?.startsWith("text/") || PREVIEWED_EXTENSIONS.has(extensionOf(path));
}

async function readAttachmentPreview(path: string) {
  const bytes = await readFile(path).catch(() => null);
  const text = bytes && (decodeText(bytes)?.text ?? bytes.toString());
  if (text === null) return noPreview;
  return {
    previewText: text.slice(0, PREVIEW_LENGTH).replaceAll("\0", "").toWellFormed(),
    previewTruncated: text.length > PREVIEW_LENGTH,
  };
}
