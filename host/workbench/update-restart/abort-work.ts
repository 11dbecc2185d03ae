import { errorMessage } from "../../../shared/text/error-message.ts";
import { findProcessTree } from "../../core/programs/process-tree.ts";
import type { RunningProgram } from "../../core/programs/start-program.ts";
import { settlesWithin } from "../../core/settles-within.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

const REQUEST_SETTLES_MS = 5_000;
const TERMINATION_GRACE_MS = 4_000;
const KILL_GRACE_MS = 1_000;
const reason = "update-restart";

const refusal = (why: string) => new Error(`Desktop update restart refused because ${why}`);

/** Ends the model requests and commands of all threads, and rejects unless all are gone afterwards. */
export async function abortActiveWorkForUpdateRestart(
  host: CorvantaBackendHost,
): Promise<{ providers: number; commands: number }> {
  const requests = [...host.providerRequestAbortBySession];
  const commands = [...host.activeCommandChildBySession];
  // Before anything ends: a turn takes its thread out of the set as it finishes, and nobody else would.
  for (const [sessionId] of [...requests, ...commands]) {
    if (!host.cancelledSessions.has(sessionId)) host.sessionsCancelledForUpdate.add(sessionId);
    host.cancelledSessions.add(sessionId);
  }
  await Promise.all([
    ...requests.map(([sessionId, controller]) => abortRequest(host, sessionId, controller)),
    // The command registry forgets a program when it closes.
    ...commands.map(([, program]) => endCommand(program)),
  ]);
  if (host.providerRequestAbortBySession.size > 0 || host.activeCommandChildBySession.size > 0) {
    throw refusal("new provider or command work became active during quiescing.");
  }
  return { providers: requests.length, commands: commands.length };
}

async function abortRequest(host: CorvantaBackendHost, sessionId: string, controller: AbortController): Promise<void> {
  const settlement = host.providerRequestSettledBySession.get(sessionId);
  controller.abort(reason);
  host.logDebugEvent("runtime_step", sessionId, { kind: "task_interrupted", reason });
  if (settlement?.controller === controller && !(await settlesWithin(settlement.promise, REQUEST_SETTLES_MS))) {
    throw refusal("an aborted provider request remained active.");
  }
  if (host.providerRequestAbortBySession.get(sessionId) !== controller) return;
  host.providerRequestAbortBySession.delete(sessionId);
  host.providerRequestSettledBySession.delete(sessionId);
}

async function endCommand({ child, closed }: RunningProgram): Promise<void> {
  const { pid } = child;
  if (pid === undefined) return closed;
  const tree = await findProcessTree(pid);
  requireSignalable(pid, "an active command could not be terminated");
  tree.terminate();
  if (await settlesWithin(closed, TERMINATION_GRACE_MS)) return;
  requireSignalable(pid, "an active command ignored termination");
  tree.kill();
  if (await settlesWithin(closed, KILL_GRACE_MS)) return;
  if (child.exitCode === null && child.signalCode === null) throw refusal("an active command remained alive.");
  // It has ended, but a daemon that left its tree still holds the pipes.
  child.stdout.destroy();
  child.stderr.destroy();
  await closed;
}

/** A command that has gained other rights takes no signal from this process. */
function requireSignalable(pid: number, why: string): void {
  try {
    process.kill(pid, 0);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ESRCH") throw refusal(`${why}: ${errorMessage(error)}`);
  }
}
