import { stat } from "node:fs/promises";
import { resolve } from "node:path";
import type { ArtifactKind, ExecutionArtifact } from "../../../shared/agent/execution-record.ts";
import type { ChangedLines } from "./changed-lines.ts";
import type { DirectorySnapshot } from "./folder-snapshot.ts";

/** The artifact of a destination that was seen on disk: a folder with a snapshot, else a file. */
export async function verifiedArtifact(
  path: string,
  kind: ArtifactKind,
  lines: ChangedLines,
  snapshot?: DirectorySnapshot,
): Promise<ExecutionArtifact> {
  const found = await stat(path).catch(() => null);
  if (!found || !(snapshot ? found.isDirectory() : found.isFile())) {
    throw new Error(`Expected destination ${snapshot ? "directory" : "file"} was not created: ${path}`);
  }
  const sizeBytes = snapshot?.totalSizeBytes ?? found.size;
  return { path: resolve(path), kind, ...lines, exists: true, sizeBytes };
}
