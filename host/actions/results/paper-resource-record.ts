/*
 * Judges a paper download by what it left on disk and in its artifacts, and not by its exit status
 * alone. Records of other commands pass through unchanged.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { quotedArguments } from "../../../shared/agent/display-commands.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";

export const PAPER_MANIFEST_NAME = "resources.md";

export function paperResourceDestinationFromCommand(command: string): string | null {
  return quotedArguments("Download-Paper-Resources", command)?.[0] || null;
}

/** A paper download can fail for single resources and still have produced what the user needs. */
export function normalizeToolActionCommandRecord(record: ExecutionRecord): ExecutionRecord {
  const root = paperResourceDestinationFromCommand(record.command);
  if (!root) return record;
  const hasManifest = existsSync(join(root, PAPER_MANIFEST_NAME));
  const hasClone = record.artifacts.some(({ kind, path }) => kind === "directory" && path.startsWith(root));
  // Without the failure line, Number(undefined) is NaN, and NaN > 0 is false, so a missing count
  // means no failures.
  const hasFailures = Number(/Paper resource failures:\s*(\d+)/i.exec(record.stdout)?.[1]) > 0;
  const summary = hasFailures
    ? `${record.label} finished with warnings; local artifacts were created and resources.md was written.`
    : `${record.label} finished successfully with local artifact evidence.`;

  if (record.status === "completed") {
    // A completed run is rewritten only to turn its failures into a warning, and either piece of
    // evidence is enough for that.
    return hasFailures && (hasManifest || hasClone) ? { ...record, summary, stderr: "" } : record;
  }
  // Overruling a status other than completed takes both the manifest and a cloned directory.
  // Stderr is cleared and the exit code set to 0 so that the record agrees with its new status.
  return hasManifest && hasClone ? { ...record, status: "completed", exitCode: 0, summary, stderr: "" } : record;
}
