/*
 * Builds small gzipped tar archives in memory, with manifest records whose sizes and digests match
 * them. `tarOf` writes the blocks by hand so that names stay exactly as given, and
 * `packedArtifact` wraps plain files with it.
 */
import { hash } from "node:crypto";
import { gzipSync } from "node:zlib";
import { Header } from "tar";
import type { RuntimeArtifact } from "./manifest.ts";
import { REMOTION_VERSION } from "./pins.ts";

export interface StoredEntry {
  /** A folder's ends with a slash. */
  name: string;
  content?: string;
  isLink?: boolean;
}

/** Stores the names as they are, which a real packer would refuse to do. */
export function tarOf(entries: StoredEntry[]): Buffer {
  const blocks = entries.flatMap(({ name, content = "", isLink }) => {
    // Tar counts bytes, not characters, so "é" has size 2.
    const size = Buffer.byteLength(content);
    const type = isLink ? "SymbolicLink" : name.endsWith("/") ? "Directory" : "File";
    const head = Buffer.alloc(512);
    new Header({ path: "x", size, type, mode: 0o755, linkpath: isLink ? "elsewhere" : undefined }).encode(head);
    // Overwrites the placeholder "x" at the start of the header. The name field holds 100 bytes,
    // so a longer name would spill into the next fields.
    head.write(name);
    // The checksum is defined over the header with its own field filled with spaces, so the blanks
    // must come before the sum.
    head.fill(" ", 148, 156).write(
      `${head
        .reduce((sum, byte) => sum + byte, 0)
        .toString(8)
        .padStart(6, "0")}\0`,
      148,
    );
    // Content is padded to whole blocks: 700 bytes need 324 more, and 512 need none.
    return [head, Buffer.from(content), Buffer.alloc((512 - (size % 512)) % 512)];
  });
  // Two empty blocks mark the end of a tar archive.
  return gzipSync(Buffer.concat([...blocks, Buffer.alloc(1024)]));
}

/** The manifest's record of an archive in which every file is an entrypoint. */
export function packedArtifact(kind: RuntimeArtifact["kind"], files: Record<string, string>) {
  const entries = Object.entries(files).map(([name, content]) => ({ name, content }));
  const archive = tarOf(entries);
  const record: RuntimeArtifact = {
    platform: "darwin",
    architecture: "arm64",
    kind,
    runtimeVersion: "1.0",
    protocolVersion: "1",
    remotionVersion: REMOTION_VERSION,
    archiveKind: "tar.gz",
    archiveUrl: `file:///${kind}`,
    archiveBytes: archive.length,
    unpackedBytes: Buffer.byteLength(Object.values(files).join("")),
    archiveSha256: hash("sha256", archive).toUpperCase(),
    entrypoints: entries.map(({ name, content }) => ({
      relativePath: name,
      sha256: hash("sha256", content),
      executable: false,
    })),
  };
  return { archive, record };
}
