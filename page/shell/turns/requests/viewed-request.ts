import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { clearRuntimeError, setRuntimeError } from "../../notices.ts";
import { isViewedSession } from "../../selectors.ts";
import { refreshAfterChange } from "../../threads/bootstrap-refresh.ts";
import { applyResponse } from "../../threads/responses.ts";

/**
 * Does work for a thread and reports its failure under `lead`, unless the user has gone to another thread meanwhile.
 * Returns true if the work succeeded. The caller renders.
 */
export async function attemptFor(sessionId: string, lead: string, work: () => Promise<unknown>): Promise<boolean> {
  if (isViewedSession(sessionId)) clearRuntimeError();
  try {
    await work();
    return true;
  } catch (error) {
    if (isViewedSession(sessionId)) setRuntimeError(lead, error);
    return false;
  }
}

/** For a response that has changed more than its thread. */
export async function landResponse(response: SessionResponse): Promise<void> {
  if (applyResponse(response)) await refreshAfterChange();
}
