// Carries a bound suggestion out as a program, or in its place as a read of the host, and tells the outcome.

import { existsSync } from "node:fs";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { executionAbortContext } from "../../core/call-contexts.ts";
import { type ProgramOutcome, runProgram } from "../../core/programs/run-program.ts";
import type { RunningProgram } from "../../core/programs/start-program.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { isReadFileCommandSuggestion } from "../local/command-kinds.ts";
import { cleanupTemporaryPythonScript, writeTemporaryPythonScript } from "../local/python-scripts.ts";
import { readFile } from "../local/read-file.ts";
import { createPlatformRuntime } from "../platform/platform-runtime.ts";
import { type RunOutcome, recordOfRun } from "../results/run-record.ts";
import type { CommandRun } from "./command-run.ts";
import { withHarmlessGit } from "./git-inspection.ts";
import { backgroundOutputGraceMs, commandTimeoutStderr, leftRunningNote } from "./limits.ts";
import { createStdoutFilter } from "./output-lines.ts";

export interface Launch extends Pick<CommandRun, "suggestion" | "environment" | "executionId" | "startedAt"> {
  cwd: string;
  timeoutMs: number;
  /** A rule, a grant or full access has let it through, without a card. */
  isUnasked?: boolean;
  isFullAccess?: boolean;
  /** The user has allowed this very command, or all; it finds its programs as in their terminal. */
  usesWholePath?: boolean;
  /** Runs with no wait between it and the start, which it prevents by throwing. */
  beforeStart?(): void;
  onStart(program: RunningProgram): void;
  onProgress?(payload: Record<string, unknown>): void;
}

/** The record with all the output that was collected. Rejects only for what goes wrong before the start. */
export async function launch(host: CorvantaBackendHost, request: Launch): Promise<ExecutionRecord> {
  if (isReadFileCommandSuggestion(request.suggestion)) {
    request.beforeStart?.();
    const [, path = ""] = request.suggestion.args;
    return recordOfRun(request, describeOutcome(await readFile(host, path), request));
  }
  try {
    await writeTemporaryPythonScript(request.suggestion);
    const { args, env } = await withHarmlessGit(request.suggestion, request.cwd, request);
    // Killed right after its start, a short command would have done its work already.
    executionAbortContext.getStore()?.throwIfAborted();
    request.beforeStart?.();
    return recordOfRun(request, describeOutcome(await runChild(request, args, env), request));
  } finally {
    await cleanupTemporaryPythonScript(request.suggestion);
  }
}

/** The user's profile may put relative folders on the search path, such as the one for a project's own programs. */
const onlyAbsoluteFolders = `path=(\${(M)path:#/*}); `;

async function runChild(request: Launch, args: string[], env: NodeJS.ProcessEnv | undefined): Promise<ProgramOutcome> {
  const { suggestion, cwd, timeoutMs, usesWholePath = false, onStart, onProgress = () => {} } = request;
  const lines = createStdoutFilter(onProgress);
  // Nobody could close an editor; git then goes on with the message that it proposes.
  const editorless = { ...(env ?? process.env), GIT_EDITOR: "true" };
  const options = { env: editorless, cwd, timeoutMs, usesWholePath, onStart, filterStdout: lines.appendStdoutChunk };
  const readsProfile = suggestion.executable === createPlatformRuntime("darwin").shellExecutable && args[0] === "-lc";
  const started = readsProfile && !usesWholePath ? args.with(-1, onlyAbsoluteFolders + args.at(-1)) : args;
  const outcome = await runProgram(suggestion.executable, started, {
    ...options,
    backgroundGraceMs: backgroundOutputGraceMs,
  });
  return { ...outcome, stdout: outcome.stdout + lines.flushStdoutBuffer() };
}

function describeOutcome(outcome: ProgramOutcome, { suggestion: { label }, timeoutMs, cwd }: Launch): RunOutcome {
  const { stdout, stderr, exitCode, timedOut, startError } = outcome;
  const ended = (status: RunOutcome["status"], summary: string, note = outcome.leftRunning ? leftRunningNote : "") => {
    return { status, summary, stdout, stderr: `${stderr}\n${note}`.trim(), exitCode };
  };
  if (timedOut) {
    const summary = `${label} timed out after ${Math.round(timeoutMs / 1_000)}s.`;
    return ended("timeout", summary, commandTimeoutStderr(timeoutMs));
  }
  if (startError) {
    // The system reports a missing folder as a missing program, which would be offered for installation.
    if (!existsSync(cwd))
      return ended("failed", `Failed to run ${label}: its folder is gone.`, `No such folder: ${cwd}`);
    return ended("failed", `Failed to start ${label}: ${startError.message}`, startError.message);
  }
  if (exitCode === 0) return ended("completed", `${label} finished successfully.`);
  const ending = exitCode === null ? "was stopped before it finished" : `finished with exit code ${exitCode}`;
  return ended("failed", `${label} ${ending}.`);
}
