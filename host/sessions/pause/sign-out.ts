import { PromptExecutionPausedError } from "../../core/prompt-paused-error.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { accountProviderId } from "../../velmora/account/account-records.ts";

/** The user may not even see an answer that goes on after they have signed out, and their key pays for it. */
export function pauseAccountAnswers(host: CorvantaBackendHost): void {
  for (const [sessionId, requests] of host.providerCompletionOwnersBySession) {
    if (host.frozenRouteBySession.get(sessionId)?.providerId !== accountProviderId) continue;
    const reason = new PromptExecutionPausedError("provider_continuation_failed", "The user has signed out.", false, {
      code: "signed_out",
    });
    for (const request of requests) request.abort(reason);
  }
}
