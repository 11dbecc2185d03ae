// Which files a command has made: told by the modification times directly in its folder, before and after.
import { readdir, stat } from "node:fs/promises";
import { extname, join } from "node:path";
import { words } from "../../../shared/text/words.ts";

export const WORKSPACE_ARTIFACT_DELTA_EXTS: ReadonlySet<string> = new Set(
  words(`
    .md .txt .pdf .doc .docx .ppt .pptx
    .csv .tsv .xls .xlsx .json
    .png .jpg .jpeg .gif .webp .svg
    .zip .tar .gz .tgz .7z
    .html .htm .css
    .py .js .mjs .cjs .sh .ps1
  `),
);

export interface ArtifactChange {
  path: string;
  kind: "created" | "updated";
}

export async function snapshotWorkspaceArtifactMtimes(folder: string | null | undefined): Promise<Map<string, number>> {
  const times = new Map<string, number>();
  if (!folder) return times;
  // A folder or a file that is gone, or can't be read, has no artifact to report.
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const paths = entries
    .filter((entry) => entry.isFile() && WORKSPACE_ARTIFACT_DELTA_EXTS.has(extname(entry.name).toLowerCase()))
    .map((entry) => join(folder, entry.name));
  const files = await Promise.all(paths.map(async (path) => ({ path, stats: await stat(path).catch(() => null) })));
  for (const { path, stats } of files) if (stats) times.set(path, stats.mtimeMs);
  return times;
}

export async function scanWorkspaceArtifactDelta(
  folder: string | null | undefined,
  before: ReadonlyMap<string, number>,
): Promise<ArtifactChange[]> {
  return [...(await snapshotWorkspaceArtifactMtimes(folder))]
    .filter(([path, time]) => time > (before.get(path) ?? Number.NEGATIVE_INFINITY))
    .map(([path]) => ({ path, kind: before.has(path) ? "updated" : "created" }));
}
