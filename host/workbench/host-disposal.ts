import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";

type Step = (host: CorvantaBackendHost) => void;

const reason = "host_disposed";

/**
 * Ends the host's work in an order that lets nothing start anew. A subject with timers, queues or programs of its own puts
 * its step where its work has to end: before whatever that work still needs.
 */
const steps: readonly Step[] = [
  (host) => {
    host.disposed = true;
  },
  (host) => host.velmoraMediaController.abort(reason),
  (host) => {
    for (const sessionId of [...host.userPausedSessions.keys()]) host.releaseUserPause(sessionId, false);
  },
  (host) => {
    abortAll(
      [...host.interruptibleSessionTasks.values()].flatMap((tasks) => [...tasks].map((task) => task.controller)),
    );
    host.directPromptTurns.clear();
  },
  (host) => abortAll([...host.providerCompletionOwnersBySession.values()].flatMap((owners) => [...owners])),
  (host) => abortAndForget(host.sessionLifecycleAbortBySession),
  (host) => {
    host.inferenceScheduler.dispose();
    host.supersededPausedSubmissions.clear();
  },
  (host) => abortAndForget(host.providerRequestAbortBySession),
  (host) => host.persistenceScheduler.dispose(),
  (host) => {
    // It outranks the saves in the background, which may hold an older state.
    if (host.pendingPersistence > 0) host.persist();
  },
];

/** To be called once, when the application quits; what has to be on disk is there on return. */
export function dispose(host: CorvantaBackendHost): void {
  for (const step of steps) step(host);
}

function abortAndForget(controllers: Map<string, AbortController>): void {
  abortAll(controllers.values());
  controllers.clear();
}

function abortAll(controllers: Iterable<AbortController>): void {
  for (const controller of controllers) controller.abort(reason);
}
