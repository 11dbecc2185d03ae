/*
 * Builds artifacts and execution records for tests, with fixed ids and times so that results can
 * be compared exactly.
 */
import type { ArtifactKind, ExecutionArtifact, ExecutionRecord } from "../../../shared/agent/execution-record.ts";

export const artifact = (path: string, kind: ArtifactKind = "created", label?: string): ExecutionArtifact => ({
  path,
  kind,
  label,
  added: null,
  removed: null,
});

/** A command that ran to its end. */
export function runOf(changes: Partial<ExecutionRecord> = {}): ExecutionRecord {
  // The changes are spread last and replace whole fields; a changed status leaves the exit code at
  // 0.
  return {
    executionId: "run-1",
    commandId: "command-1",
    label: "Build",
    command: "make",
    status: "completed",
    summary: "Built.",
    stdout: "",
    stderr: "",
    exitCode: 0,
    startedAt: "2026-01-01T00:00:00.000Z",
    finishedAt: "2026-01-01T00:00:01.000Z",
    artifacts: [],
    ...changes,
  };
}
