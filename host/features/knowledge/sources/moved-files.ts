import { existsSync } from "node:fs";
import { basename } from "node:path";
import { hashFile } from "../../../core/storage/file-digest.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import { statIfPresent } from "../vault/vault-files.ts";
import { updateSourceManifest } from "./source-manifest.ts";

/**
 * Gives the records of files that lie elsewhere by now, as after a folder was renamed, their new paths. Such a file has
 * its old name and content, and nothing is left in its old place.
 */
export async function followMovedFiles(vaultDir: string, files: readonly string[]): Promise<void> {
  await updateSourceManifest(vaultDir, async (sources) => {
    const recorded = new Set(sources.map(({ originalPath }) => originalPath));
    const lost = await mapInSlices(sources, (source) =>
      source.kind || existsSync(source.originalPath) ? [] : [source],
    );
    const lostByName = Map.groupBy(lost.flat(), ({ originalName }) => originalName);
    const newPaths = new Map<string, string>();
    for (const path of files) {
      const candidates = recorded.has(path) ? [] : (lostByName.get(basename(path)) ?? []);
      const size = candidates.length > 0 && statIfPresent(path)?.size;
      if (!candidates.some(({ sizeBytes }) => sizeBytes === size)) continue;
      // The import itself tells the user of a file that can't be read.
      const sha256 = await hashFile(path).then((digest) => digest.sha256, console.warn);
      const source = candidates.find((candidate) => candidate.sha256 === sha256 && !newPaths.has(candidate.sourceId));
      if (source) newPaths.set(source.sourceId, path);
    }
    if (newPaths.size === 0) return null;
    return sources.map((source) => ({ ...source, originalPath: newPaths.get(source.sourceId) ?? source.originalPath }));
  });
}
