// What a session's recent runs produced, as records that a follow-up prompt can point at.
import { existsSync } from "node:fs";
import { extname, resolve } from "node:path";
import { parsePdfScanCommand } from "../../../shared/agent/display-commands.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { displayNameForPath } from "../../../shared/paths.ts";
import type { Session } from "../../../shared/session/session.ts";
import { canonicalPath, isInside } from "../../core/path-identity.ts";
import { sanitizeText } from "../receipts/sanitize-text.ts";

export interface WorkingMemoryRecord {
  id: string;
  kind: "command" | "dataset" | "directory" | "artifact" | "script";
  label: string;
  detail: string;
  /** Null for a command. */
  path: string | null;
  command: string;
  createdAt: string;
  /**
   * The id of the run that the record was made from, which resolutions pass on.
   */
  evidenceRefs: string[];
  tags: string[];
}

type Description = Pick<WorkingMemoryRecord, "id" | "kind" | "detail" | "path" | "tags">;

/**
 * Takes absolute targets only, up to the end of the line and with any spaces. "Write 3 generated
 * files into site" doesn't match and so gives no project record.
 */
const batchWrite = /^Write \d+ generated files into ((?:[A-Za-z]:)?[\\/].*)$/;
const scriptExtensions = [".py", ".js", ".ts", ".ps1", ".sh"];

/** Newest first, so the first record with a tag is the latest of its kind. */
export function buildWorkingMemoryRecords(
  session: Pick<Session, "executionHistory">,
  workspacePath: string,
): WorkingMemoryRecord[] {
  // Nothing is sorted here. The order is that of executionHistory, which must therefore be newest
  // first, since prompt resolution takes the first record with a fitting tag. Within a run the
  // command record comes first, then scan, project and artifacts.
  return (session.executionHistory ?? []).flatMap((run) => [
    recordOf(run, {
      id: `command-${run.executionId}`,
      kind: "command",
      detail: sanitizeText(run.summary),
      path: null,
      tags: [run.status],
    }),
    ...describeResumeScan(run).map((description) => recordOf(run, description)),
    ...describeGeneratedProject(run).map((description) => recordOf(run, description)),
    ...buildArtifactRecords(run, workspacePath),
  ]);
}

export function buildArtifactRecords(run: ExecutionRecord, workspacePath: string): WorkingMemoryRecord[] {
  // With an empty workspace path, resolve would fall back on the folder of the running process and
  // check artifacts against the wrong root.
  if (!workspacePath) return [];
  const root = canonicalPath(workspacePath);
  // Existence is tested first, so canonicalPath is only asked about files that are there. Root and
  // file both go through it, so that they are compared in the same form.
  const isPresent = (path: string) => existsSync(path) && isInside(canonicalPath(path), root);
  // The resolved path serves the check alone. The record keeps the path as the run reported it, so
  // a relative one stays relative.
  return run.artifacts
    .filter(({ path }) => isPresent(resolve(workspacePath, path)))
    .map(({ path, kind }) => {
      // Lower case lets "REPORT.CSV" get the csv tag and "Tool.PY" the script tag.
      const extension = extname(path).toLowerCase();
      const isScript = scriptExtensions.includes(extension);
      return recordOf(run, {
        id: `artifact-${run.executionId}-${path}`,
        kind: isScript ? "script" : "artifact",
        detail: `${kind} artifact from ${run.label}`,
        path,
        tags: [kind, ...(extension === ".csv" ? ["csv"] : []), ...(isScript ? ["script"] : [])],
      });
    });
}

/** A scan that failed still tells which folder the user meant. */
function describeResumeScan({ executionId, command, label, status }: ExecutionRecord): Description[] {
  const scan = parsePdfScanCommand(command);
  if (!scan) return [];
  const { directoryPath: path, keyword, outputPath } = scan;
  // A scan without a keyword is taken to be the one made for a school ranking.
  const dataset = keyword
    ? `Resume PDF dataset scanned for keyword "${keyword}".`
    : "Resume PDF dataset prepared for school ranking export.";
  // Both records have the same path and the "resume" tag. The dataset stands first, so a search
  // for that tag finds it before the directory.
  const folders: Description[] = [
    { id: `dataset-${executionId}`, kind: "dataset", detail: dataset, path, tags: ["resume", "pdf", "dataset"] },
    {
      id: `directory-${executionId}`,
      kind: "directory",
      detail: `Source directory used by ${label}.`,
      path,
      tags: ["directory", "resume"],
    },
  ];
  // The folder was there to be scanned even if the run failed, but its output may never have been
  // written. The CSV is therefore recorded for a completed run only, and without a look at the
  // disk.
  if (!outputPath || status !== "completed") return folders;
  const id = `artifact-output-${executionId}`;
  const detail = `CSV artifact exported by ${label}.`;
  return [...folders, { id, kind: "artifact", detail, path: outputPath, tags: ["csv", "artifact"] }];
}

function describeGeneratedProject({ executionId, command, label, status }: ExecutionRecord): Description[] {
  // A run that didn't complete gives false and a command of another form gives undefined; both end
  // in an empty list.
  const path = status === "completed" && batchWrite.exec(command)?.[1];
  if (!path) return [];
  const id = `generated-project-${executionId}`;
  const detail = `Generated project directory written by ${label}.`;
  return [{ id, kind: "directory", detail, path, tags: ["generated-project", "directory"] }];
}

function recordOf(run: ExecutionRecord, description: Description): WorkingMemoryRecord {
  // Adds what all records of a run share. The label is the display name of the path, or the run's
  // own label when there is no path.
  return {
    ...description,
    label: description.path ? displayNameForPath(description.path) : run.label,
    command: run.command,
    createdAt: run.finishedAt,
    evidenceRefs: [run.executionId],
  };
}
