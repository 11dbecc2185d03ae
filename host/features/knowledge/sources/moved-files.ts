import { existsSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { hashFile } from "../../../core/storage/file-digest.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import { statIfPresent } from "../vault/vault-files.ts";
import { updateSourceManifest } from "./source-manifest.ts";
import type { KnowledgeSourceRecord } from "./source-record.ts";

/**
 * Gives the records of files that lie elsewhere by now, as after a folder was renamed, their new paths. Such a file has
 * its old name, and its old content or a neighbour that has; and nothing is left in its old place.
 */
export async function followMovedFiles(vaultDir: string, files: readonly string[]): Promise<void> {
  await updateSourceManifest(vaultDir, async (sources) => {
    const recorded = new Set(sources.map(({ originalPath }) => originalPath));
    const lost = await mapInSlices(sources, (source) =>
      source.kind || existsSync(source.originalPath) ? [] : [source],
    );
    const lostByName = Map.groupBy(lost.flat(), ({ originalName }) => originalName);
    const unclaimed = new Set(files.filter((path) => !recorded.has(path)));
    const newPaths = new Map<string, string>();
    const newFolders = new Map<string, string>();
    const move = ({ sourceId, originalPath }: KnowledgeSourceRecord, path: string) => {
      newPaths.set(sourceId, path);
      newFolders.set(dirname(originalPath), dirname(path));
      unclaimed.delete(path);
    };
    for (const path of unclaimed) {
      const candidates = lostByName.get(basename(path)) ?? [];
      const size = candidates.length > 0 && statIfPresent(path)?.size;
      if (!candidates.some(({ sizeBytes }) => sizeBytes === size)) continue;
      // The import itself tells the user of a file that can't be read.
      const sha256 = await hashFile(path).then((digest) => digest.sha256, console.warn);
      const source = candidates.find((candidate) => candidate.sha256 === sha256 && !newPaths.has(candidate.sourceId));
      if (source) move(source, path);
    }
    for (const source of lost.flat()) {
      const folder = newFolders.get(dirname(source.originalPath));
      const path = folder && join(folder, source.originalName);
      if (path && unclaimed.has(path) && !newPaths.has(source.sourceId)) move(source, path);
    }
    if (newPaths.size === 0) return null;
    return sources.map((source) => ({ ...source, originalPath: newPaths.get(source.sourceId) ?? source.originalPath }));
  });
}
