/*
 * Unpacks a ZIP archive into a skill package in two passes. The first registers each entry's name
 * and kind with the content object and checks its recorded file type; the second unpacks the files
 * one by one through a size-bounded, checksummed read. An entry refused in the first pass
 * therefore stops the archive before a single file is decompressed.
 */
import { isUtf8 } from "node:buffer";
import { constants, lstat } from "node:fs/promises";
import { crc32 } from "node:zlib";
import type { Entry, ZipFile } from "yauzl";
import { collectBounded, type PackageContent, readBounded, SKILL_LIMITS } from "./package-content.ts";

/** The systems whose archives record a file mode. */
const unixMakers = [3, 19];

export async function readZipSource(path: string, content: PackageContent): Promise<void> {
  if (!(await lstat(path)).isFile()) throw new Error("SKILL_ARCHIVE_LIMIT");
  const bytes = await readBounded(path, SKILL_LIMITS.archive, "SKILL_ARCHIVE_LIMIT");
  const { fromBufferPromise } = await import("yauzl");
  // Names and sizes are judged here, as they are stored and as they really unpack.
  const archive = await fromBufferPromise(bytes, { decodeStrings: false, validateEntrySizes: false }).catch((cause) => {
    throw new Error("SKILL_ARCHIVE_CORRUPT", { cause });
  });

  const files = new Map<string, Entry>();
  for await (const entry of archive.eachEntry()) {
    const name = decodeName(entry.fileNameRaw);
    const kind = /[\\/]$/.test(name) ? "folder" : "file";
    const entryPath = content.register(name, kind);
    assertRecordedType(entry, kind === "folder" ? constants.S_IFDIR : constants.S_IFREG);
    // Keyed by the path that register returned, not by the raw name, since content.add is called
    // with that same path. Folders are registered but have nothing to unpack.
    if (kind === "file") files.set(entryPath, entry);
  }
  for (const [entryPath, entry] of files) await content.add(entryPath, (limit) => readZipEntry(archive, entry, limit));
}

/** Chinese Windows writes names in its own code page. */
function decodeName(name: Buffer): string {
  return new TextDecoder(isUtf8(name) ? "utf-8" : "gb18030").decode(name);
}

function assertRecordedType({ versionMadeBy, externalFileAttributes }: Entry, expected: number): void {
  // The high byte of versionMadeBy names the making system, and for Unix makers the upper half of
  // the attributes is the file mode. 0x81A40000 >>> 16 is 0x81A4 (octal 100644), and the mask
  // leaves 100000, a regular file. Other makers, and modes without type bits, give 0, which
  // passes.
  const type = unixMakers.includes(versionMadeBy >> 8) ? (externalFileAttributes >>> 16) & constants.S_IFMT : 0;
  if (type !== 0 && type !== expected) throw new Error("SKILL_ARCHIVE_LINK");
}

async function readZipEntry(archive: ZipFile, entry: Entry, limit: number): Promise<Buffer> {
  const bytes = await collectBounded(await archive.openReadStreamPromise(entry), limit, "SKILL_SIZE_LIMIT");
  if (crc32(bytes) !== entry.crc32) throw new Error("SKILL_ARCHIVE_CORRUPT");
  return bytes;
}
