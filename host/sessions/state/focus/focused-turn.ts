/*
 * Builds the accessors through which running work reads and changes its current turn and tool
 * group. Both go to the runtime that the scope yields, and to the host's ambient turn if there is
 * none and no session is in scope. The ambient turn also remembers which session was chosen and by
 * which work, so that other work can't write a turn into it.
 */
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { runningWork, runtimeForTurnContext, sessionScopedStateId } from "../execution-scope.ts";

export interface FocusedTurn {
  /** The session that the running work has made the one it works on. */
  activeRuntimeSessionId: string | null;
  /** The turn, and the group in it, to which new steps belong. */
  activeRuntimeTurnMessageId: string | null;
  activeToolGroupId: string | null;
}

export function focusedTurn(host: CorvantaBackendHost): FocusedTurn {
  const turn = () => {
    const isAmbient = sessionScopedStateId(host) === null;
    // A session in scope without a runtime has no turn; it must not be shown the ambient one.
    return runtimeForTurnContext(host)?.getTurnContext() ?? (isAmbient ? host.ambientTurn : null);
  };

  const change = (ids: { turnMessageId?: string | null; toolGroupId?: string | null }) => {
    const runtime = runtimeForTurnContext(host);
    if (runtime) {
      // Merging keeps the id that wasn't passed: a new tool group leaves the turn as it is.
      runtime.setTurnContext({ ...runtime.getTurnContext(), ...ids });
      return;
    }
    const { sessionId, owner } = host.ambientTurn;
    // If work X chose session "a", a turn set by work Y is dropped here, but Y may still set it to
    // null. With no session or no owner noted, nobody is foreign.
    const isForeign = sessionId !== null && owner !== null && owner !== runningWork();
    const isClearing = Object.values(ids).every((id) => id === null);
    if (sessionScopedStateId(host) !== null || (isForeign && !isClearing)) return;
    host.ambientTurn = { ...host.ambientTurn, ...ids };
  };

  return {
    get activeRuntimeSessionId() {
      return sessionScopedStateId(host) ?? host.ambientTurn.sessionId;
    },
    set activeRuntimeSessionId(sessionId) {
      // Session and owner change together; null releases both, while the turn and group ids stay.
      host.ambientTurn = { ...host.ambientTurn, sessionId, owner: sessionId === null ? null : runningWork() };
    },
    get activeRuntimeTurnMessageId() {
      return turn()?.turnMessageId ?? null;
    },
    set activeRuntimeTurnMessageId(turnMessageId) {
      change({ turnMessageId });
    },
    get activeToolGroupId() {
      return turn()?.toolGroupId ?? null;
    },
    set activeToolGroupId(toolGroupId) {
      change({ toolGroupId });
    },
  };
}

/** Makes it the turn of the session in scope; null ends the turn. */
export function setRuntimeTurnMessageId(host: CorvantaBackendHost, turnMessageId: string | null): void {
  host.activeRuntimeTurnMessageId = turnMessageId;
}
