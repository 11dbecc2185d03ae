import { existsSync } from "node:fs";
import { basename, dirname, extname, join } from "node:path";
import { hashFile } from "../../../core/storage/file-digest.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import { statIfPresent } from "../vault/vault-files.ts";
import { updateSourceManifest } from "./source-manifest.ts";
import type { KnowledgeSourceRecord } from "./source-record.ts";

/**
 * Gives the records of files that were moved or renamed their new paths. Such a file has its old content, or its old name
 * beside a neighbour that has; and nothing is left in its old place.
 */
export async function followMovedFiles(vaultDir: string, files: readonly string[]): Promise<void> {
  await updateSourceManifest(vaultDir, async (sources) => {
    const recorded = new Set(sources.map(({ originalPath }) => originalPath));
    const missing = await mapInSlices(sources, (source) =>
      source.kind || existsSync(source.originalPath) ? [] : [source],
    );
    const lost = missing.flat();
    if (lost.length === 0) return null;
    const lostBySize = Map.groupBy(lost, ({ sizeBytes }) => sizeBytes);
    const unclaimed = new Set(files.filter((path) => !recorded.has(path)));
    const newPaths = new Map<string, string>();
    const newFolders = new Map<string, string>();
    const move = ({ sourceId, originalPath }: KnowledgeSourceRecord, path: string) => {
      newPaths.set(sourceId, path);
      newFolders.set(dirname(originalPath), dirname(path));
      unclaimed.delete(path);
    };
    async function moveByContent(isCandidate: (source: KnowledgeSourceRecord, path: string) => boolean): Promise<void> {
      for (const path of unclaimed) {
        const ofSize = lostBySize.get(statIfPresent(path)?.size ?? Number.NaN) ?? [];
        const candidates = ofSize.filter((source) => !newPaths.has(source.sourceId) && isCandidate(source, path));
        if (candidates.length === 0) continue;
        // The import itself tells the user of a file that can't be read.
        const sha256 = await hashFile(path).then((digest) => digest.sha256, console.warn);
        const source = candidates.find((candidate) => candidate.sha256 === sha256);
        if (source) move(source, path);
      }
    }
    // Of several files with one content, those that kept their names come first.
    await moveByContent(({ originalName }, path) => originalName === basename(path));
    for (const source of lost) {
      const folder = newFolders.get(dirname(source.originalPath));
      const path = folder && join(folder, source.originalName);
      if (path && unclaimed.has(path) && !newPaths.has(source.sourceId)) move(source, path);
    }
    await moveByContent(() => true);
    if (newPaths.size === 0) return null;
    return sources.map((source) => {
      const originalPath = newPaths.get(source.sourceId);
      if (!originalPath) return source;
      const originalName = basename(originalPath);
      return { ...source, originalPath, originalName, extension: extname(originalName).toLowerCase() };
    });
  });
}
