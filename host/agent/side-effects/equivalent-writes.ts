import { resolve } from "node:path";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { GeneratedFile } from "../../../shared/agent/pending-intent.ts";
import { commandWorkspaceKey } from "../../../shared/paths.ts";
import { type BinaryEvidenceDecoder, type PreparedFile, prepareGeneratedFileForBatchWrite } from "./execution-plans.ts";
import { fileHolds } from "./written-files.ts";

/** Two paths with the same text name the same written file. */
export const normalizedWriteArtifactPath = (path: string): string => commandWorkspaceKey(resolve(path));

/** The run of the same turn that wrote the same file, as long as it still holds the same; else null. */
export function completedEquivalentSingleWriteRecord(
  history: readonly ExecutionRecord[],
  turnMessageId: string,
  file: GeneratedFile,
  decode: BinaryEvidenceDecoder,
): ExecutionRecord | null {
  return completedEquivalentBatchWriteRecord(history, turnMessageId, [file], decode);
}

/** The run of the same turn that wrote the same files and no others, as long as they still hold the same; else null. */
export function completedEquivalentBatchWriteRecord(
  history: readonly ExecutionRecord[],
  turnMessageId: string,
  files: readonly GeneratedFile[],
  decode: BinaryEvidenceDecoder,
): ExecutionRecord | null {
  let prepared: PreparedFile[];
  try {
    prepared = files.map((file) => prepareGeneratedFileForBatchWrite(file, decode));
  } catch {
    // What can't be written has not been written before.
    return null;
  }
  const expected = prepared.map(({ destinationPath }) => normalizedWriteArtifactPath(destinationPath));
  const record = history.find(
    (run) =>
      run.status === "completed" &&
      run.turnMessageId === turnMessageId &&
      isSameSet(
        expected,
        run.artifacts.map(({ path }) => normalizedWriteArtifactPath(path)),
      ),
  );
  const stillThere = () => prepared.every(({ destinationPath, content }) => fileHolds(destinationPath, content));
  return record && stillThere() ? record : null;
}

/** True when both lists hold the same values, each of them once. */
function isSameSet(left: readonly string[], right: readonly string[]): boolean {
  return (
    left.length === right.length && new Set(left).size === left.length && left.every((value) => right.includes(value))
  );
}
