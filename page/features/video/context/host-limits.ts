/*
 * Cuts the growing lists and records of an envelope to the sizes in LIMITS and returns a new
 * envelope, leaving the given one as it was. Logs and override records lose their earliest
 * entries, item lists lose inactive items before active ones, and provenance loses unpaired
 * entries before paired ones. The item lists are cut before the confirmation pairs are counted, so
 * that dropped decisions don't count.
 */
import {
  activeKeys,
  confirmationPairsOf,
  type VideoCorvantaContextEnvelope as Envelope,
  type VideoCorvantaContextItem as Item,
  LIMITS,
  type VideoCorvantaProvenanceEntry as ProvenanceEntry,
} from "../../../../shared/video/context/envelope.ts";
import { isActive } from "./envelope.ts";

/** Trims the bookkeeping that grows with a long chat to what the host accepts. The last step of every change. */
export function withinHostLimits(envelope: Envelope): Envelope {
  const { userOverrides, refresh } = envelope;
  const next: Envelope = {
    ...envelope,
    omissionLedger: envelope.omissionLedger.slice(-LIMITS.omissions).map(withShortProvenance),
    userOverrides: {
      ...userOverrides,
      itemStatuses: lastMembers(userOverrides.itemStatuses, LIMITS.ids),
      attachmentRoles: lastMembers(userOverrides.attachmentRoles, LIMITS.attachmentRoles),
    },
    refresh: { ...refresh, mergedSourceIds: refresh.mergedSourceIds.slice(-LIMITS.ids) },
  };
  for (const key of activeKeys) next[key] = activeFirst(envelope[key], LIMITS[key]).map(withShortProvenance);
  // The list is within its limit by now, but a decision can hold several pairs, so the pairs can
  // still be too many.
  if (confirmationPairsOf(next.decisions).length > LIMITS.decisions) {
    next.decisions = next.decisions.map((decision) => ({
      ...decision,
      provenance: pairsFirst(decision.provenance, 1),
    }));
  }
  return next;
}

/** Keeps the list's order; a dismissed item stays only while there is room. */
function activeFirst(items: Item[], most: number): Item[] {
  // Active items take the places first. With a limit of 2, inactive A, active B and active C leave
  // B and C.
  const kept = new Set([...items.filter(isActive), ...items.filter((item) => !isActive(item))].slice(0, most));
  return items.filter((item) => kept.has(item));
}

const withShortProvenance = <Entry extends { provenance: ProvenanceEntry[] }>(entry: Entry): Entry => ({
  ...entry,
  provenance: pairsFirst(entry.provenance, LIMITS.provenance),
});

/** A confirmed decision needs its pair. */
function pairsFirst(entries: ProvenanceEntry[], most: number): ProvenanceEntry[] {
  if (entries.length <= most) return entries;
  // Paired entries give 0 and come first; the sort is stable, so each group keeps its order.
  return entries.toSorted((one, other) => Number(!one.pairedSourceId) - Number(!other.pairedSourceId)).slice(0, most);
}

const lastMembers = <Value>(record: Record<string, Value>, most: number) =>
  Object.fromEntries(Object.entries(record).slice(-most));
