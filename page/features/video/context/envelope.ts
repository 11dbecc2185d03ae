// The small steps from which an envelope is built. Each returns a new envelope.
import {
  type Authority,
  type Confidence,
  type VideoCorvantaContextEnvelope as Envelope,
  type VideoCorvantaContextItem as Item,
  type ItemCategory,
  type ItemListKey,
  LIMITS,
  noProjectionHashes,
  type VideoCorvantaProvenanceEntry as ProvenanceEntry,
  type VideoCorvantaOmission,
} from "../../../../shared/video/context/envelope.ts";
import { digestId, stableVideoCorvantaHash } from "../../../../shared/video/digest.ts";
import { withoutLocalPaths } from "../../../../shared/video/local-paths.ts";

/** The form in which a text enters the context: on one line, and without the folders of local paths. */
export const text = (value: string | null | undefined): string =>
  withoutLocalPaths(value ?? "")
    .trim()
    .replace(/\s+/g, " ");

export const itemId = digestId;

/**
 * The compiler checks this rule: decision gives decisions, and a category with another kind of
 * plural wouldn't compile.
 */
export const categoryKey = (category: ItemCategory): ItemListKey => `${category}s`;

/**
 * The paired id is left out rather than set to undefined, so unpaired entries have one form.
 */
export const provenance = (sourceId: string, pairedSourceId?: string): ProvenanceEntry[] => [
  { kind: "message", sourceId, ...(pairedSourceId && { pairedSourceId }) },
];

/**
 * Title and summary are normalised first, so a mere change in spacing gives the same hash.
 */
export const revision = (ids: string[], title: string, summary: string): string =>
  stableVideoCorvantaHash({ ids, title: text(title), summary: text(summary) });

export const isActive = ({ status }: Item): boolean => status === "active";

/**
 * The id is derived from the source alone, so reading the same revision of a chat twice gives the
 * same envelope id.
 */
export function empty(kind: "direct" | "task", sessionId: string | null, sourceRevision: string): Envelope {
  return {
    schemaVersion: 1,
    envelopeId: digestId("context", [kind, sessionId, sourceRevision]),
    version: 1,
    source: { kind, sessionId, revision: sourceRevision },
    objective: null,
    decisions: [],
    preferences: [],
    constraints: [],
    exclusions: [],
    attachments: [],
    uncertainties: [],
    userOverrides: { objective: null, itemStatuses: {}, attachmentRoles: {} },
    omissionLedger: [],
    refresh: {
      lastCheckedRevision: null,
      mergedSourceIds: [],
      unresolvedConflictIds: [],
      savedSnapshotConsentRevision: null,
    },
    state: "collecting",
    envelopeHash: null,
    projectionHashes: noProjectionHashes(),
  };
}

/** An entry that can be left out: the ledger then keeps its id and where it came from. */
export type Omissible = Omit<VideoCorvantaOmission, "reason">;

/**
 * Picks id and provenance out of each entry, so whole items can be passed without their text
 * ending up in the ledger.
 */
export const omit = (envelope: Envelope, reason: VideoCorvantaOmission["reason"], entries: Omissible[]): Envelope => ({
  ...envelope,
  omissionLedger: [...envelope.omissionLedger, ...entries.map(({ id, provenance }) => ({ id, reason, provenance }))],
});

export function setObjective(
  envelope: Envelope,
  rawValue: string,
  authority: Authority,
  confidence: Confidence,
  provenance: ProvenanceEntry[],
): Envelope {
  const value = text(rawValue);
  // An empty value leaves the envelope alone, and one that is too long goes to the ledger. Either
  // way the earlier objective stays, and the new one isn't cut to fit.
  if (value === "") return envelope;
  if (value.length > LIMITS.objective) return omit(envelope, "oversize", [{ id: "objective", provenance }]);
  return { ...envelope, objective: { value, status: "active", authority, confidence, provenance } };
}

/**
 * The scope counts too: the same words for the recommendation and for the generation are two
 * items.
 */
export const saysTheSame = (one: Item, other: Item): boolean => one.value === other.value && one.scope === other.scope;

/** Returns the item itself when it already cites all of them. */
export function alsoCiting(item: Item, entries: ProvenanceEntry[]): Item {
  // A message cited alone and the same message cited with its pair are different entries.
  const isCited = ({ sourceId, pairedSourceId }: ProvenanceEntry) =>
    item.provenance.some((cited) => cited.sourceId === sourceId && cited.pairedSourceId === pairedSourceId);
  const added = entries.filter((entry) => !isCited(entry));
  return added.length === 0 ? item : { ...item, provenance: [...item.provenance, ...added] };
}

/** The active item that reads one of these sources as something else. */
export const otherReading = (list: Item[], sourceIds: string[], value: string): Item | undefined =>
  list.find(
    (item) =>
      isActive(item) && item.value !== value && item.provenance.some(({ sourceId }) => sourceIds.includes(sourceId)),
  );

export function appendItem(envelope: Envelope, item: Item): Envelope {
  const key = categoryKey(item.category);
  const list = envelope[key];
  // Twins are looked up before the limits, so a repeat can add its source even when the list is
  // full. An inactive twin doesn't count, and the item is then treated as new.
  const twin = list.find((entry) => isActive(entry) && saysTheSame(entry, item));
  if (twin) return { ...envelope, [key]: list.with(list.indexOf(twin), alsoCiting(twin, item.provenance)) };
  if (item.value.length > LIMITS.item) return omit(envelope, "oversize", [item]);
  // A full list turns away the newcomer, not an older entry, so the order in which callers append
  // decides what stays. Inactive items take up none of the budget.
  if (list.filter(isActive).length >= LIMITS[key]) return omit(envelope, "budget", [item]);
  return { ...envelope, [key]: [...list, item] };
}

/**
 * Replaces the whole list and keeps its front; the rest goes to the ledger.
 */
export function withUncertainties(envelope: Envelope, uncertainties: Envelope["uncertainties"]): Envelope {
  const kept = { ...envelope, uncertainties: uncertainties.slice(0, LIMITS.uncertainties) };
  return omit(kept, "budget", uncertainties.slice(LIMITS.uncertainties));
}

/**
 * Works the state out anew and overwrites the old one, so a frozen envelope that passes through
 * here is no longer frozen. An open question outweighs a known objective, and with neither the
 * context is still collecting.
 */
export function withDerivedState(envelope: Envelope): Envelope {
  const isOpen = envelope.uncertainties.length > 0 || envelope.refresh.unresolvedConflictIds.length > 0;
  if (isOpen) return { ...envelope, state: "needs_review" };
  return { ...envelope, state: envelope.objective ? "confirmed" : "collecting" };
}
