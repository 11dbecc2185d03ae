import { realpath, stat } from "node:fs/promises";
import { dirname } from "node:path";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { nowIso } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { searchRootOf } from "../local/search-commands.ts";
import { bindCommand } from "../platform/bind-command.ts";
import { buildManagedPythonRuntimeFailureRecord } from "../platform/managed-python.ts";
import { classifyCommandExecutionRecord } from "../results/classify-outcome.ts";
import { newExecutionId, recordOfRun } from "../results/run-record.ts";
import { withRetainedOutput } from "./capped-output.ts";
import { bindForegroundCommandAbort } from "./command-registry.ts";
import { type Launch, launch } from "./launch.ts";

/**
 * Runs a search, a file read or a read-only command of the tool loop; several may run side by side. A throw of the guard
 * rejects. A search's record is left raw for `normalizeSearchExecutionRecord`.
 */
export async function executeProviderInfoToolCommand(
  host: CorvantaBackendHost,
  suggestion: CommandSuggestion,
  sessionId: string,
  timeoutMs: number,
  terminalOutput: boolean,
  guard?: () => void,
): Promise<ExecutionRecord> {
  const [executionId, startedAt] = [newExecutionId(), nowIso()];
  const { error, ...binding } = await bindCommand(host, suggestion, sessionId);
  if (error) return buildManagedPythonRuntimeFailureRecord(suggestion, executionId, startedAt, error);

  const workspacePath = host.sessions.get(sessionId)?.workspacePath || host.activeProject.path;
  const request: Launch = {
    ...binding,
    executionId,
    startedAt,
    timeoutMs,
    cwd: suggestion.workingDirectory || workspacePath || process.cwd(),
    beforeStart: guard,
    onStart: (program) => bindForegroundCommandAbort(host, program, sessionId),
  };
  const searchRoot = searchRootOf(suggestion);
  if (searchRoot) return search(host, request, searchRoot);

  const raw = await launch(host, request);
  // A document stays whole, since the model may ask for any page of it.
  if (!terminalOutput) return classifyCommandExecutionRecord(raw, suggestion);
  const { record, artifacts } = await withRetainedOutput(host, sessionId, raw);
  return { ...classifyCommandExecutionRecord(record, suggestion), artifacts };
}

/** ripgrep anchors a pattern such as "src/*.ts" at its working folder, which it knows only by its real path. */
async function search(host: CorvantaBackendHost, request: Launch, root: string): Promise<ExecutionRecord> {
  const realRoot = await realpath(root).catch(() => null);
  if (!realRoot) {
    const summary = `No such file or folder: ${root}`;
    return recordOfRun(request, { status: "failed", summary, stderr: summary, exitCode: 2 });
  }
  return launch(host, {
    ...request,
    cwd: (await stat(realRoot)).isDirectory() ? realRoot : dirname(realRoot),
    suggestion: { ...request.suggestion, args: request.suggestion.args.with(-1, realRoot) },
    // The user's own configuration could make it follow links or print in another form.
    environment: { ...request.environment, RIPGREP_CONFIG_PATH: undefined },
  });
}
