// An action of the host never fails as a call: it ends like a program would.
import { trimOutput } from "../../core/cut-text.ts";
import type { RunOutcome } from "../results/run-record.ts";

export const MAX_ERROR_LENGTH = 2_000;

export function finishedAction({ label }: { label: string }, stdout: string): RunOutcome {
  const summary = `${label} finished successfully.`;
  return { status: "completed", summary, stdout: trimOutput(stdout, 20_000), exitCode: 0 };
}

export function failedAction(summary: string, stderr: string): RunOutcome {
  return { status: "failed", summary, stderr: trimOutput(stderr, MAX_ERROR_LENGTH), exitCode: 1 };
}
