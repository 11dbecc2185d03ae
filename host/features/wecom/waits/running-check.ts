import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import { executionAbortContext } from "../../../core/call-contexts.ts";
import type { CorvantaBackendHost as Host } from "../../../corvanta-backend-host.ts";
import { pendingWait } from "../turn/held-calls.ts";

export interface RunningCheck {
  /** Ends the login and the reads of the check. A write that is on its way is never cut off by it. */
  cancel: AbortController;
  ended: Promise<unknown>;
}

const signalsOf = (host: Host, sessionId: string) =>
  [executionAbortContext.getStore(), host.wecomAuthorizationChecks.get(sessionId)?.cancel.signal].filter(
    (signal) => signal !== undefined,
  );

/** Runs work that cancelling the session's wait may cut short. */
export function asPartOfCheck<Result>(host: Host, sessionId: string, work: (signal: AbortSignal) => Result): Result {
  const signal = AbortSignal.any(signalsOf(host, sessionId));
  return executionAbortContext.run(signal, work, signal);
}

/** To be asked after everything that a check has waited for; if false, the check changes nothing. */
export const isStillWanted = (host: Host, { id, sessionId }: ApprovalRequest): boolean =>
  !host.wecomLifetime.signal.aborted &&
  pendingWait(host, sessionId)?.id === id &&
  !signalsOf(host, sessionId).some(({ aborted }) => aborted);
