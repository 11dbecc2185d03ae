// Takes a newer reading of the chat into the envelope that the user has been correcting.
import type { VideoCorvantaContextCollection as Collection } from "../../../../shared/video/context/classification.ts";
import {
  type Authority,
  activeKeys,
  type VideoCorvantaContextEnvelope as Envelope,
  type VideoCorvantaContextItem as Item,
  type ItemListKey,
  LIMITS,
  recommendationVersionOf,
} from "../../../../shared/video/context/envelope.ts";
import { budgetAttachments } from "./attachments.ts";
import type { VideoCorvantaConflict, VideoCorvantaMergeResult } from "./conflicts.ts";
import { alsoCiting, isActive, omit, otherReading, saysTheSame, withUncertainties } from "./envelope.ts";
import { withinHostLimits } from "./host-limits.ts";

/**
 * Decides which active items survive when rebalance finds too many. Only the order of the numbers
 * matters, not the distance between them.
 */
const authorityRank: Record<Authority, number> = {
  user_confirmed_override: 6,
  explicit_invocation: 5,
  confirmed_decision: 4,
  user_statement: 3,
  session_summary: 2,
  assistant_evidence: 1,
};

/**
 * A bare envelope comes without records, so it adds no known reply ids and no positions for
 * judging recency.
 */
const asCollection = (value: Collection | Envelope): Collection =>
  "envelope" in value ? value : { envelope: value, records: [] };

const sourceIdsOf = ({ provenance }: Pick<Item, "provenance">) => provenance.map(({ sourceId }) => sourceId);

export function mergeVideoCorvantaDelta(
  currentValue: Collection | Envelope,
  incomingValue: Collection | Envelope,
): VideoCorvantaMergeResult {
  const { envelope: current, records: currentRecords } = asCollection(currentValue);
  const { envelope: incoming, records: incomingRecords } = asCollection(incomingValue);
  const knownIds = new Set(currentRecords.map(({ id }) => id));
  // A record in both lists gets its later position, since a Map keeps the last value for a key.
  // With current a, b and incoming b, c, the positions are a 0, b 2 and c 3.
  const positions = new Map([...currentRecords, ...incomingRecords].map(({ id }, position) => [id, position]));

  const lists = activeKeys.map((key) => ({ key, ...mergeItems(current[key], incoming[key]) }));
  const conflicts = [...objectiveConflict(current, incoming), ...lists.flatMap((list) => list.conflicts)];
  const changedItems = lists.flatMap((list) => list.changed);
  const attachments = incoming.attachments.filter(
    ({ attachmentId }) => !current.attachments.some((held) => held.attachmentId === attachmentId),
  );
  // A question about a reply that was already read is either still held, or the user has dismissed it.
  const uncertainties = incoming.uncertainties.filter(
    (question) =>
      !current.uncertainties.some(({ id }) => id === question.id) &&
      !sourceIdsOf(question).some((id) => knownIds.has(id)),
  );

  let envelope = withUncertainties(current, [...current.uncertainties, ...uncertainties]);
  // Each round starts from the envelope the last one returned, so that what was noted as omitted
  // for one list is still there after the next.
  for (const { key, items } of lists) envelope = rebalance(envelope, key, items, positions);
  envelope = budgetAttachments(envelope, [...current.attachments, ...attachments], "newest");

  const hasChanged = [conflicts, changedItems, attachments, uncertainties].some(({ length }) => length > 0);
  // The new version lies above both sides: 4 merged with 7 gives 8. Replies that brought nothing
  // new leave the current version alone, though their records and ids are still stored.
  const version = hasChanged ? Math.max(current.version, incoming.version) + 1 : current.version;
  // The recommendation payload carries this version. A change outside its scope keeps the old
  // number, so that evidence from an earlier recommendation isn't outdated by it.
  const recommendationChanged =
    changedItems.some(({ scope }) => scope === "recommendation") ||
    conflicts.some((conflict) => conflict.kind === "objective" || conflict.incoming.scope === "recommendation");
  // A conflict leaves the held value in place and is merely reported. The consent to a saved
  // snapshot is cleared, so freezeSelection can't rely on one given before this merge. The
  // conflict ids are replaced rather than added to, so they name just what this merge found.
  return {
    envelope: withinHostLimits({
      ...envelope,
      version,
      source: { ...current.source, revision: incoming.source.revision },
      refresh: {
        ...current.refresh,
        savedSnapshotConsentRevision: null,
        recommendationVersion: recommendationChanged ? version : recommendationVersionOf(current),
        mergedSourceIds: [...new Set([...current.refresh.mergedSourceIds, ...incomingRecords.map(({ id }) => id)])],
        unresolvedConflictIds: [...new Set(conflicts.map(({ id }) => id))],
      },
      state: conflicts.length > 0 || envelope.uncertainties.length > 0 ? "needs_review" : "confirmed",
    }),
    records: [...currentRecords, ...incomingRecords.filter(({ id }) => !knownIds.has(id))],
    conflicts,
  };
}

function objectiveConflict(
  { objective: current }: Envelope,
  { objective: incoming }: Envelope,
): VideoCorvantaConflict[] {
  if (!current || !incoming || current.value === incoming.value) return [];
  return [{ id: "objective", kind: "objective", current, incoming, sourceIds: sourceIdsOf(incoming) }];
}

/** `changed` holds the incoming items that were added, or that gave an item a further source. */
function mergeItems(held: Item[], incomingItems: Item[]) {
  // A copy, since the loops below add and replace entries and the held list belongs to the current
  // envelope.
  const items = [...held];
  const changed: Item[] = [];
  const conflicts: VideoCorvantaConflict[] = [];
  // New items join the list at once, so later incoming items are compared with them too, and two
  // that say the same are added once.
  for (const incoming of incomingItems) {
    const sourceIds = sourceIdsOf(incoming);
    const current = otherReading(items, sourceIds, incoming.value);
    if (current) {
      conflicts.push({ id: `classification-${incoming.id}`, kind: "classification", current, incoming, sourceIds });
    } else if (!items.some((item) => saysTheSame(item, incoming))) {
      items.push(incoming);
      changed.push(incoming);
    }
  }
  for (const incoming of incomingItems) {
    const twin = items.find((item) => saysTheSame(item, incoming));
    const extended = twin && alsoCiting(twin, incoming.provenance);
    // Getting the same object back means that no source was added. Counting it as changed would
    // raise the version for a mere repetition.
    if (!twin || !extended || extended === twin) continue;
    items[items.indexOf(twin)] = extended;
    changed.push(incoming);
  }
  return { items, changed, conflicts };
}

/** Keeps the active items of the highest authority, and among those the latest. */
function rebalance(envelope: Envelope, key: ItemListKey, items: Item[], positions: Map<string, number>): Envelope {
  // The latest position among the item's sources; an unknown source counts as -1. The leading -1
  // also covers an item without sources, where Math.max would otherwise give -Infinity and the
  // subtraction in the sort NaN.
  const recency = (item: Item) => Math.max(-1, ...sourceIdsOf(item).map((id) => positions.get(id) ?? -1));
  const ranked = items
    .filter(isActive)
    .sort(
      (one, other) => authorityRank[other.authority] - authorityRank[one.authority] || recency(other) - recency(one),
    );
  // Inactive items take no place from active ones. With a limit of 3, five active and two inactive
  // items leave three and two, and the other two active ones go to omit.
  const kept = [...ranked.slice(0, LIMITS[key]), ...items.filter((item) => !isActive(item))];
  return omit({ ...envelope, [key]: kept }, "budget", ranked.slice(LIMITS[key]));
}
