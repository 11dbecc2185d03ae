import { stat } from "node:fs/promises";
import { resolve } from "node:path";
import type { ArtifactKind, ExecutionArtifact } from "../../../shared/agent/execution-record.ts";
import type { ChangedLines } from "./changed-lines.ts";
import type { DirectorySnapshot } from "./folder-snapshot.ts";

/** The artifact of a destination that was seen on disk: a folder with its size, if that is known, else a file. */
export async function verifiedArtifact(
  path: string,
  kind: ArtifactKind,
  lines: ChangedLines,
  folder?: Partial<DirectorySnapshot>,
): Promise<ExecutionArtifact> {
  const found = await stat(path).catch(() => null);
  if (!found || !(folder ? found.isDirectory() : found.isFile())) {
    throw new Error(`Expected destination ${folder ? "directory" : "file"} was not created: ${path}`);
  }
  const sizeBytes = folder ? folder.totalSizeBytes : found.size;
  return { path: resolve(path), kind, ...lines, exists: true, ...(sizeBytes !== undefined && { sizeBytes }) };
}
