import { executionAbortContext, executionContext } from "../../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

/**
 * Runs a connector request under the session's request controller, which a pause, a deletion or a new turn aborts.
 * A controller made here is removed again: while one is registered the session takes no steering and never compacts.
 */
export async function withConnectorSignal<Result>(
  { providerRequestAbortBySession: controllers }: CorvantaBackendHost,
  request: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const sessionId = executionContext.getStore() ?? "";
  const registered = controllers.get(sessionId);
  const controller = registered && !registered.signal.aborted ? registered : new AbortController();
  if (sessionId) controllers.set(sessionId, controller);
  try {
    // The task's signal still reaches a request whose sibling has finished and removed the shared controller.
    return await request(AbortSignal.any([controller.signal, executionAbortContext.getStore() ?? controller.signal]));
  } finally {
    if (controller !== registered && controllers.get(sessionId) === controller) controllers.delete(sessionId);
  }
}
