// The running command of each session, for whoever has to end it or wait for it.
import type { RunningProgram } from "../../core/programs/start-program.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { guardRunningWork } from "../../sessions/admission/ask-before-quit.ts";
import type { RunIdentity } from "../results/run-record.ts";

export interface ActiveCommandContext {
  executionId: string;
  commandId: string;
  label: string;
  command: string;
  startedAt: string;
  sessionId: string;
}

/**
 * Stopping or deleting the session, or aborting the work that started the program, ends its whole tree. What it
 * leaves running ends with the host.
 */
export function bindForegroundCommandAbort(
  host: CorvantaBackendHost,
  program: RunningProgram,
  sessionId: string,
): void {
  host.commandPrograms.add(program);
  void program.gone.then(() => host.commandPrograms.delete(program));
  const waitForEnd = (signal: AbortSignal) => {
    signal.addEventListener("abort", program.kill);
    return program.closed.finally(() => signal.removeEventListener("abort", program.kill));
  };
  // The task is refused when the work has been aborted already.
  host.runInterruptibleSessionTask(sessionId, waitForEnd).catch(program.kill);
}

/** Makes the program the session's running command until it ends. */
export function registerCommandChild(
  host: CorvantaBackendHost,
  program: RunningProgram,
  { sessionId, executionId, startedAt, suggestion }: RunIdentity & { sessionId: string },
): void {
  const { id: commandId, label, command } = suggestion;
  host.activeCommandChildBySession.set(sessionId, program);
  host.activeCommandContextBySession.set(sessionId, { executionId, commandId, label, command, startedAt, sessionId });
  bindForegroundCommandAbort(host, program, sessionId);
  host.markRecentSessionRunning(sessionId, true);
  guardRunningWork(host);

  void program.closed.then(() => {
    if (host.activeCommandChildBySession.get(sessionId) !== program) return;
    host.activeCommandChildBySession.delete(sessionId);
    host.activeCommandContextBySession.delete(sessionId);
    host.markRecentSessionRunning(sessionId, false);
    guardRunningWork(host);
  });
}
