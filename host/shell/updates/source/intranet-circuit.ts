const INTRANET_COOLDOWN_MS = 30 * 60_000;

/** Keeps updates and components away from the intranet source for a while after it has failed once. */
export interface IntranetCircuit {
  shouldAttempt(): boolean;
  recordSuccess(): void;
  recordFailure(): void;
  reset(): void;
}

export function createIntranetCircuit({ now = Date.now, cooldownMs = INTRANET_COOLDOWN_MS } = {}): IntranetCircuit {
  let unavailableUntil = 0;
  function reset(): void {
    unavailableUntil = 0;
  }
  return {
    shouldAttempt: () => now() >= unavailableUntil,
    recordSuccess: reset,
    recordFailure() {
      unavailableUntil = now() + cooldownMs;
    },
    reset,
  };
}
