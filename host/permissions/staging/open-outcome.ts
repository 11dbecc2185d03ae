import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/**
 * True if the same request may have arrived at the service before, so that this one could be its double. One that
 * wasn't sent, or that the service refused, tells nothing of those before it.
 */
export function isOutcomeOpen(host: CorvantaBackendHost, fingerprint: string): boolean {
  const outcomes = [...host.sideEffectActionLedger.values()].flatMap((entry) => {
    if (entry.fingerprint !== fingerprint || !entry.record) return [];
    if (entry.record.status === "completed") return "settled";
    return /_OUTCOME_UNKNOWN$/.test(entry.record.stderr) ? "unknown" : [];
  });
  return outcomes.at(-1) === "unknown";
}
