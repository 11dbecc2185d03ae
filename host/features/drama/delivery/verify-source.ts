/*
 * Checks by throwing: that a take's source is a local file with content whose SHA-256 still equals
 * the recorded one, and that a path lies strictly below a root.
 */
import { stat } from "node:fs/promises";
import { isAbsolute, relative, resolve } from "node:path";
import type { DramaSelectedTake } from "../../../../shared/drama/delivery-records.ts";
import { hashFile } from "../../../core/storage/file-digest.ts";

/** A file that was replaced or edited since it was archived never gets into a film. */
export async function verifySource({ takeId, sourceUri, sourceSha256 }: DramaSelectedTake): Promise<void> {
  if (!isAbsolute(sourceUri)) throw new Error(`Take ${takeId} source must be a local absolute file path`);
  const file = await stat(sourceUri);
  if (!file.isFile() || file.size === 0) throw new Error(`Take ${takeId} source is empty or missing`);
  const { sha256 } = await hashFile(sourceUri);
  // Only the recorded hash is lowered, so this relies on hashFile giving lower-case hex.
  if (sha256 !== sourceSha256.toLowerCase()) throw new Error(`Take ${takeId} source sha256 hash mismatch`);
}

export function assertInside(root: string, path: string): void {
  const inner = relative(resolve(root), resolve(path));
  // An empty result is the root itself. A separator must follow the dots, as a name like "..cache"
  // lies inside. Between Windows drives the result is absolute.
  if (inner === "" || inner === ".." || /^\.\.[/\\]/.test(inner) || isAbsolute(inner))
    throw new Error("Delivery path escaped Host storage root");
}
