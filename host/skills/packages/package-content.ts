import { createHash } from "node:crypto";
import { constants, open } from "node:fs/promises";
import { safeSkillPath } from "./package-paths.ts";

const MiB = 1024 * 1024;
export const SKILL_LIMITS = { markdown: MiB / 2, count: 1024, file: 16 * MiB, total: 64 * MiB, archive: 64 * MiB };
const MAX_TREE_ENTRIES = 3072;
const MAX_SEGMENTS = 33;
const CHUNK_BYTES = 64 * 1024;

export const MARKDOWN_FILE = "SKILL.md";
export const DESCRIPTOR_FILE = "corvanta-skill.json";
/** Written by the host into an installed package; never content. */
export const MANIFEST_FILE = ".corvanta-install.json";

/** A file manager leaves these in any folder that it shows; they are never content. */
export const isFileManagerFile = (path: string): boolean => /(^|\/)(\.DS_Store|Thumbs\.db|desktop\.ini)$/i.test(path);

export const skillSha256 = (content: string | Uint8Array): string => createHash("sha256").update(content).digest("hex");
export const skillDigest = (text: string): string => `sha256:${skillSha256(text)}`;

/** Collects the files of a package from any source, within the limits. */
export class PackageContent {
  readonly bytes = new Map<string, Buffer>();
  /** By the name that a case-insensitive file system would see. */
  readonly #tree = new Map<string, { path: string; isFolder: boolean }>();
  #total = 0;

  /** Returns the entry's canonical path. */
  register(name: string, kind: "file" | "folder"): string {
    const path = safeSkillPath(name);
    const segments = path.split("/");
    if (segments.length > MAX_SEGMENTS) throw new Error("SKILL_TREE_LIMIT");
    for (let length = 1; length <= segments.length; length++) {
      this.#enter(segments.slice(0, length).join("/"), length < segments.length || kind === "folder");
    }
    if (this.#tree.size > MAX_TREE_ENTRIES) throw new Error("SKILL_TREE_LIMIT");
    return path;
  }

  /** `read` is told how many bytes the file may have, so that it can stop early. */
  async add(path: string, read: (limit: number) => Promise<Buffer> | Buffer): Promise<void> {
    if (path === MANIFEST_FILE || isFileManagerFile(path)) return;
    if (this.bytes.size >= SKILL_LIMITS.count) throw new Error("SKILL_SIZE_LIMIT");
    const limit = Math.min(SKILL_LIMITS.file, SKILL_LIMITS.total - this.#total);
    const content = await read(limit);
    if (content.length > limit) throw new Error("SKILL_SIZE_LIMIT");
    this.bytes.set(path, content);
    this.#total += content.length;
  }

  #enter(path: string, isFolder: boolean): void {
    const key = path.normalize().toLowerCase();
    const known = this.#tree.get(key);
    const isTwin = known && !(known.path === path && known.isFolder && isFolder);
    const shadowsManifest = key === MANIFEST_FILE && (path !== MANIFEST_FILE || isFolder);
    if (isTwin || shadowsManifest) throw new Error("SKILL_CASE_CONFLICT");
    this.#tree.set(key, { path, isFolder });
  }
}

/** The bytes of a regular file. Throws `code` for any other file, and for one that is or grows beyond the limit. */
export async function readBounded(path: string, limit: number, code: string): Promise<Buffer> {
  // Opening a pipe would otherwise wait for its writer.
  const file = await open(path, constants.O_RDONLY | constants.O_NONBLOCK);
  try {
    const facts = await file.stat();
    if (!facts.isFile() || facts.size > limit) throw new Error(code);
    return await collectBounded(file.createReadStream({ highWaterMark: CHUNK_BYTES, end: limit }), limit, code);
  } finally {
    await file.close();
  }
}

/** Stops the stream as soon as it has given more than the limit. */
export async function collectBounded(stream: AsyncIterable<Buffer>, limit: number, code: string): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of stream) {
    size += chunk.length;
    if (size > limit) throw new Error(code);
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}
