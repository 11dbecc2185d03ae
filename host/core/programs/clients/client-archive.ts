// Unpacks a client's archive, which may hold nothing but plain files and folders below its top.
import { mkdir, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { feedArchive } from "../../storage/feed-archive.ts";
import type { ClientArtifact } from "./client-artifact.ts";

/** Returns the entry's path with "/" between its parts, or null if it could lead out of the folder. */
export function safeArchiveEntry(entry: string): string | null {
  const path = entry.replaceAll("\\", "/").replace(/\/+$/, "");
  const isSafe = !/^[a-z]:/i.test(path) && path.split("/").every((part) => !["", ".", ".."].includes(part));
  return isSafe ? path : null;
}

/** Returns the paths of the entries. `name` begins each refusal. What a failure leaves is the caller's to remove. */
export function extractClientArchive(
  archive: Buffer,
  form: ClientArtifact["archiveForm"],
  folder: string,
  name: string,
): Promise<string[]> {
  return (form === "zip" ? extractZip : extractTarGzip)(archive, folder, name);
}

async function extractZip(archive: Buffer, folder: string, name: string): Promise<string[]> {
  const { fromBufferPromise } = await import("yauzl");
  const zip = await fromBufferPromise(archive, { decodeStrings: false });
  const entries: string[] = [];
  for await (const entry of zip.eachEntry()) {
    const stored = entry.fileNameRaw.toString();
    const path = safeArchiveEntry(stored);
    if (!path) throw new Error(`${name} archive contains an unsafe path`);
    const isFolder = /[\\/]$/.test(stored);
    const target = join(folder, path);
    await mkdir(isFolder ? target : dirname(target), { recursive: true });
    if (!isFolder) await writeFile(target, await zip.openReadStreamPromise(entry), { mode: 0o700 });
    entries.push(path);
  }
  return entries;
}

async function extractTarGzip(archive: Buffer, folder: string, name: string): Promise<string[]> {
  const { Unpack } = await import("tar");
  const entries: string[] = [];
  let isSafe = true;
  const reader = new Unpack({
    cwd: folder,
    gzip: true,
    strict: true,
    unlink: true,
    preserveOwner: false,
    filter(stored, entry) {
      const path = safeArchiveEntry(stored);
      isSafe &&= path !== null && "type" in entry && ["File", "Directory"].includes(entry.type);
      if (path) entries.push(path);
      return isSafe;
    },
  });
  await feedArchive(reader, archive, "close");
  if (!isSafe) throw new Error(`${name} archive contains an unsafe entry`);
  return entries;
}
