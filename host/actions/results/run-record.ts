/*
 * Names a run and assembles its record once it ends. The identity is fixed at the start and
 * carried along, and the outcome is joined to it at the end.
 */
import { randomBytes } from "node:crypto";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { nowIso, timedId } from "../../core/clock.ts";

export interface RunIdentity {
  suggestion: Pick<CommandSuggestion, "id" | "label" | "command">;
  executionId: string;
  startedAt: string;
}

export type RunOutcome = Pick<ExecutionRecord, "status" | "summary"> &
  Partial<Pick<ExecutionRecord, "stdout" | "stderr" | "exitCode" | "artifacts" | "resultSummary">>;

/**
 * Three random bytes give six hex digits, which tell apart runs whose timed part is equal.
 */
export const newExecutionId = (): string => `${timedId("exec")}-${randomBytes(3).toString("hex")}`;

/** The record of a run that ends now. */
export function recordOfRun({ suggestion, executionId, startedAt }: RunIdentity, outcome: RunOutcome): ExecutionRecord {
  const { id: commandId, label, command } = suggestion;
  const defaults = { stdout: "", stderr: "", exitCode: null, artifacts: [] };
  // The outcome overrides the defaults, but not the two times, which are set after it. A key
  // passed as undefined would replace its default.
  return { executionId, commandId, label, command, ...defaults, ...outcome, startedAt, finishedAt: nowIso() };
}
