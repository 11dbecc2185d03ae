/*
 * Runs one model request under an abort controller of its own, which the host can find by session
 * as long as the request lasts.
 */
import { waitForAbortableProvider } from "../../core/wait-for-abortable-provider.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";

/** Lets a pause, a deletion and the compaction see a model request while it runs. An aborted one throws the reason. */
export async function runProviderRequest(
  host: CorvantaBackendHost,
  sessionId: string,
  upstream: AbortSignal | undefined,
  request: (signal: AbortSignal) => Promise<ProviderCompletion>,
): Promise<ProviderCompletion> {
  const controller = new AbortController();
  const signal = upstream ? AbortSignal.any([upstream, controller.signal]) : controller.signal;
  // An upstream abort from before ends here, with nothing registered that would need removal.
  signal.throwIfAborted();
  const settled = Promise.withResolvers<void>();
  host.providerRequestAbortBySession.set(sessionId, controller);
  host.providerRequestSettledBySession.set(sessionId, { controller, promise: settled.promise });
  try {
    const completion = await waitForAbortableProvider(request(signal), signal);
    // An abort that came just as the completion arrived still wins, so the result is dropped.
    signal.throwIfAborted();
    return completion;
  } finally {
    // A newer request of the session may have replaced these entries, and then they are not this
    // one's to delete.
    if (host.providerRequestSettledBySession.get(sessionId)?.controller === controller) {
      host.providerRequestAbortBySession.delete(sessionId);
      host.providerRequestSettledBySession.delete(sessionId);
    }
    // Resolves after failures too, so whoever waits on it learns that the request ended, not how.
    settled.resolve();
  }
}
