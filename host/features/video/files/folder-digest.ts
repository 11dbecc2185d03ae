/*
 * Walks a folder in depth and feeds each entry's kind, path below the root and, for a file,
 * content digest into one shared hash. Where the root lies has no influence on the result.
 */
import { createHash } from "node:crypto";
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { hashFile } from "../../../core/storage/file-digest.ts";

/** One SHA-256 over the names and contents of everything below the root. */
export async function hashDirectory(root: string): Promise<string> {
  const hash = createHash("sha256");
  async function add(folder: string, prefix: string): Promise<void> {
    const entries = await readdir(folder, { withFileTypes: true });
    // `readdir` promises no order, so without sorting the same tree could give different digests.
    for (const entry of entries.sort((one, other) => one.name.localeCompare(other.name, "en"))) {
      const path = join(folder, entry.name);
      const name = prefix + entry.name;
      if (entry.isSymbolicLink()) throw new Error("Video Corvanta artifact path contains a symbolic link");
      if (entry.isDirectory()) {
        // Folders are hashed too, so an empty one counts. No name can contain a NUL, which keeps
        // neighbouring parts from running together.
        hash.update(`d\0${name}\0`);
        await add(path, `${name}/`);
      } else if (entry.isFile()) hash.update(`f\0${name}\0${(await hashFile(path)).sha256}\0`);
      else throw new Error("Video Corvanta artifact contains an unsupported entry");
    }
  }
  await add(root, "");
  return hash.digest("hex");
}
