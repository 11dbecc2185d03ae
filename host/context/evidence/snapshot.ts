import type { EvidenceSnapshot } from "../../../shared/agent/evidence-snapshot.ts";
import { copyPlainData } from "../../core/storage/plain-copy.ts";

export interface TurnEvidence {
  turnMessageId: string;
  snapshot: EvidenceSnapshot;
}

/** Returns a session's evidence list with the snapshot first, in place of an earlier one of the same turn. */
export function upsertEvidenceSnapshot(
  existing: readonly TurnEvidence[] | undefined,
  snapshot: EvidenceSnapshot,
  limit = 5,
): TurnEvidence[] {
  const { turnMessageId } = snapshot;
  const others = (existing ?? []).filter((entry) => entry.turnMessageId !== turnMessageId);
  return copyPlainData([{ turnMessageId, snapshot }, ...others].slice(0, limit));
}
