import { lstat, readFile, realpath } from "node:fs/promises";
import { join, resolve } from "node:path";
import { canonicalJson } from "../../../../shared/canonical-json.ts";
import { hashFile } from "../../../core/storage/file-digest.ts";
import { isWithin, pathsDownTo } from "../files/link-free-path.ts";
import { sha256OfText } from "../files/text-digest.ts";
import type { VerifyEntrypoint } from "./executable-headers.ts";
import type { RuntimeArtifact, RuntimePair } from "./manifest.ts";

export const IDENTITY_FILE = ".video-corvanta-runtime";

export const identityOf = (pair: RuntimePair): string => sha256OfText(canonicalJson(pair));

/** True for a regular file that is reached from the root without any link. */
export async function regularFileInside(root: string, path: string): Promise<boolean> {
  if (!isWithin(root, path)) return false;
  try {
    for (const step of pathsDownTo(path, root)) if ((await lstat(step)).isSymbolicLink()) return false;
    return (await lstat(path)).isFile() && isWithin(await realpath(root), await realpath(path));
  } catch {
    // What can't be inspected is no usable file.
    return false;
  }
}

/** Returns the entrypoint's path if its file is safe and has the manifest's digest. */
export async function intactEntrypoint(
  root: string,
  { kind }: RuntimeArtifact,
  { relativePath, sha256 }: RuntimeArtifact["entrypoints"][number],
): Promise<string> {
  const path = resolve(root, kind, relativePath);
  if (!isWithin(join(root, kind), path) || !(await regularFileInside(root, path))) {
    throw new Error("Video Corvanta runtime entrypoint is unsafe");
  }
  if ((await hashFile(path)).sha256 !== sha256.toLowerCase()) {
    throw new Error("Video Corvanta runtime entrypoint integrity failed");
  }
  return path;
}

/** Examines the identity file and the entrypoints, and no other file. */
export async function isValid(root: string, pair: RuntimePair, verifyEntrypoint: VerifyEntrypoint): Promise<boolean> {
  try {
    const identityFile = join(root, IDENTITY_FILE);
    if (!(await lstat(root)).isDirectory() || !(await regularFileInside(root, identityFile))) return false;
    if ((await readFile(identityFile, "utf8")) !== identityOf(pair)) return false;
    for (const record of [pair.core, pair.browser]) {
      for (const entrypoint of record.entrypoints) {
        await verifyEntrypoint(await intactEntrypoint(root, record, entrypoint), record, entrypoint.executable);
      }
    }
    return true;
  } catch {
    // Whatever is wrong, the remedy is a new installation, which reports its own failure.
    return false;
  }
}
