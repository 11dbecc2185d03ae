// Packs components and signs their catalog, as a release build would.
import { generateKeyPairSync, sign } from "node:crypto";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import { Header } from "tar";
import { canonicalJson } from "../../shared/canonical-json.ts";

export type ArchiveEntries = Record<string, string | { type: "SymbolicLink" | "Link"; linkpath: string }>;

const blockBytes = 512;

/** Writes the paths as they are given, also those that no archiver would. */
export function packArchive(entries: ArchiveEntries): Buffer {
  const blocks = Object.entries(entries).flatMap(([path, entry]) => {
    const isFile = typeof entry === "string";
    const content = Buffer.from(isFile ? entry : "");
    const header = Buffer.alloc(blockBytes);
    new Header({ path, mode: 0o755, size: content.length, ...(isFile ? { type: "File" } : entry) }).encode(header);
    return [header, content, Buffer.alloc(-content.length & (blockBytes - 1))];
  });
  return gzipSync(Buffer.concat([...blocks, Buffer.alloc(2 * blockBytes)]));
}

/** Signs with a new key, and returns the folder of the three files. */
export function writeSignedCatalog(resources: string, catalog: object, serialize = canonicalJson): string {
  const folder = join(resources, "component-resources");
  const { publicKey, privateKey } = generateKeyPairSync("ed25519");
  const bytes = Buffer.from(serialize(catalog));
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "catalog.json"), bytes);
  writeFileSync(join(folder, "catalog.json.sig"), sign(null, bytes, privateKey));
  writeFileSync(join(folder, "catalog.public.pem"), publicKey.export({ type: "spki", format: "pem" }));
  return folder;
}
