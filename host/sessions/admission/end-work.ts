/*
 * Ends running work by aborting the controllers kept in the host's maps, with one reason that
 * listeners find in `signal.reason`. Requests beside the turns' model calls have their own
 * function, as `endSessionWork` doesn't touch them.
 */
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

const reason = "host_disposed";

/** Stops the work of all sessions at quit. Paused turns are released without being resumed. */
export function endSessionWork(host: CorvantaBackendHost): void {
  // The keys are copied first, so releasing a pause may change the map during the loop.
  for (const sessionId of [...host.userPausedSessions.keys()]) host.releaseUserPause(sessionId, false);
  const tasks = [...host.interruptibleSessionTasks.values()].flatMap((ofSession) => [...ofSession]);
  for (const { controller } of tasks) controller.abort(reason);
  host.directPromptTurns.clear();
  const modelCalls = [...host.providerCompletionOwnersBySession.values()].flatMap((owners) => [...owners]);
  for (const controller of modelCalls) controller.abort(reason);
  abortAndForget(host.sessionLifecycleAbortBySession);
  host.inferenceScheduler.dispose();
  host.supersededPausedSubmissions.clear();
}

export function endModelRequests(host: CorvantaBackendHost): void {
  abortAndForget(host.providerRequestAbortBySession);
}

/**
 * Emptying the map means that a second call finds nothing to abort.
 */
function abortAndForget(controllers: Map<string, AbortController>): void {
  for (const controller of controllers.values()) controller.abort(reason);
  controllers.clear();
}
