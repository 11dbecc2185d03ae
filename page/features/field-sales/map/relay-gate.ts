/** Says whether the relay is worth asking. One is made for each run of lookups, so the next run tries the relay again. */
export interface AmapRelayGate {
  isOpen(): boolean;
  /** Is told every answer of the relay; the first failure closes the gate. */
  observe(answer: { ok: boolean }): void;
}

export function createAmapRelayGate(): AmapRelayGate {
  let open = true;
  return {
    isOpen: () => open,
    observe({ ok }) {
      if (!ok) open = false;
    },
  };
}
