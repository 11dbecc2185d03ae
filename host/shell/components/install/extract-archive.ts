import { lstat } from "node:fs/promises";
import { join } from "node:path";
import { unpackTarGz } from "../../../core/storage/unpack-archive.ts";

/** What a refusal leaves in the destination is the caller's to remove. */
export async function extractComponentTarGzArchive(file: string, destination: string, id: string): Promise<void> {
  await unpackTarGz(file, destination, { name: "Component resource", topFolder: "payload" });
  const payload = await lstat(join(destination, "payload")).catch(() => undefined);
  if (!payload?.isDirectory())
    throw new Error(`Component resource ${id} archive does not contain a payload directory.`);
}
