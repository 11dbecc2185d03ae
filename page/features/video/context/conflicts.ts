// What a refresh of the chat comes to, and how the user settles two readings of it.
import type { VideoCorvantaContextCollection as Collection } from "../../../../shared/video/context/classification.ts";
import {
  type VideoCorvantaContextEnvelope as Envelope,
  type VideoCorvantaContextItem as Item,
  itemsOf,
  type VideoCorvantaContextObjective as Objective,
} from "../../../../shared/video/context/envelope.ts";
import { categoryKey, isActive } from "./envelope.ts";
import { withinHostLimits } from "./host-limits.ts";
import { projectVideoCorvantaRecommendation } from "./recommendation.ts";

/**
 * One source read in two ways, with each reading kept whole so that either can be chosen. The id
 * also stands in the envelope's unresolvedConflictIds, and settling the conflict takes it out of
 * both places.
 */
export type VideoCorvantaConflict = { id: string; sourceIds: string[] } & (
  | { kind: "objective"; current: Objective; incoming: Objective }
  | { kind: "classification"; current: Item; incoming: Item }
);

export interface VideoCorvantaMergeResult extends Collection {
  conflicts: VideoCorvantaConflict[];
}

export type VideoCorvantaRefreshOutcome = { result: VideoCorvantaMergeResult } & (
  | { kind: "conflicts" | "unchanged" }
  | { kind: "updated"; addedRequirements: number; addedMaterials: number }
);

/** "missing": the source thread is gone. "cancelled": the user moved on meanwhile. */
export type VideoReelmarkRefreshResult = VideoCorvantaRefreshOutcome | { kind: "cancelled" } | { kind: "missing" };

export const checkedAgainst = (envelope: Envelope, lastCheckedRevision: string): Envelope => ({
  ...envelope,
  refresh: { ...envelope.refresh, lastCheckedRevision },
});

/**
 * Compares the envelope before the refresh with the merged one. Conflicts go first: while two
 * readings are open, nothing is counted and the caller gets the merged result to settle.
 */
export function buildVideoCorvantaRefreshOutcome(
  { envelope: before }: Pick<Collection, "envelope">,
  merged: VideoCorvantaMergeResult,
  checkedRevision: string,
): VideoCorvantaRefreshOutcome {
  // Stamped before the kinds part, so an unchanged chat or one in conflict still records the
  // revision it was checked against.
  const after = checkedAgainst(merged.envelope, checkedRevision);
  const result = { ...merged, envelope: after };
  if (merged.conflicts.length > 0) return { kind: "conflicts", result };

  // The set counts an id once even if it turns up twice in the envelope.
  const added = (idsOf: (envelope: Envelope) => string[]) =>
    new Set(idsOf(after).filter((id) => !idsOf(before).includes(id))).size;
  // The filter runs on both envelopes, so an item that was inactive before and is active now
  // counts as added.
  const addedRequirements = added((envelope) =>
    itemsOf(envelope)
      .filter(isActive)
      .map(({ id }) => id),
  );
  const addedMaterials = added(({ attachments }) => attachments.map(({ attachmentId }) => attachmentId));
  const hashOf = (envelope: Envelope) => projectVideoCorvantaRecommendation(envelope).projectionHash;
  // A change can add nothing and still matter: a replaced objective leaves both counts at 0 but
  // alters the recommendation's hash, which makes it an update.
  if (addedRequirements + addedMaterials === 0 && hashOf(before) === hashOf(after))
    return { kind: "unchanged", result };
  return { kind: "updated", result, addedRequirements, addedMaterials };
}

export function resolveVideoCorvantaConflict(
  result: VideoCorvantaMergeResult,
  conflictId: string,
  resolution: "adopt_incoming" | "keep_current",
): VideoCorvantaMergeResult {
  const conflict = result.conflicts.find(({ id }) => id === conflictId);
  if (!conflict) return result;
  const conflicts = result.conflicts.filter(({ id }) => id !== conflictId);
  const { refresh, uncertainties } = result.envelope;
  // The state follows from what is left. With two conflicts, settling the first gives needs_review
  // and settling the second gives confirmed, unless an uncertainty is still open.
  const envelope = withinHostLimits({
    ...settle(result.envelope, conflict, resolution === "adopt_incoming"),
    refresh: { ...refresh, unresolvedConflictIds: refresh.unresolvedConflictIds.filter((id) => id !== conflictId) },
    state: conflicts.length === 0 && uncertainties.length === 0 ? "confirmed" : "needs_review",
  });
  return { ...result, envelope, conflicts };
}

function settle(envelope: Envelope, conflict: VideoCorvantaConflict, adopts: boolean): Envelope {
  if (conflict.kind === "objective") return adopts ? { ...envelope, objective: conflict.incoming } : envelope;
  const key = categoryKey(conflict.incoming.category);
  // The incoming reading takes the place of the current one instead of being appended, so the list
  // keeps its length and order. The list is found by the incoming category, the place by the
  // current id.
  const settled = envelope[key].map((item): Item => {
    if (item.id !== conflict.current.id) return item;
    return { ...(adopts ? conflict.incoming : item), status: "active" };
  });
  return { ...envelope, [key]: settled };
}
