import { isRecord } from "../../../shared/rules.ts";

/**
 * Which Velmora account owns each saved media draft, and each result whose receipt has made room: its key leads to the
 * fingerprint of its owner.
 */
export type VelmoraMediaDraftOwners = Record<string, string>;

const MAX_OWNERS = 10_000;

// The compact JSON text of [session id, media type, target id]. No character of an id is ever escaped, so that one
// expression tells the exact text that a serialiser writes, also for thousands of drafts at every save.
const draftKey = /^\["[A-Za-z0-9][\w-]{0,255}","(?:image|video)","[A-Za-z0-9][\w-]{0,127}"\]$/;
const ownerFingerprint = /^[0-9a-f]{64}$/;

export function isVelmoraMediaDraftOwners(value: unknown): value is VelmoraMediaDraftOwners {
  if (!isRecord(value)) return false;
  const entries = Object.entries(value);
  return (
    entries.length <= MAX_OWNERS &&
    entries.every(([key, owner]) => draftKey.test(key) && typeof owner === "string" && ownerFingerprint.test(owner))
  );
}

/** A full list lets go of its oldest entry. */
export function withMediaOwner(
  owners: VelmoraMediaDraftOwners,
  [sessionId, mediaType, targetId]: readonly [string, "image" | "video", string],
  owner: string,
): VelmoraMediaDraftOwners {
  const next = { ...owners, [JSON.stringify([sessionId, mediaType, targetId])]: owner };
  const keys = Object.keys(next);
  if (keys.length > MAX_OWNERS) delete next[keys[0]!];
  return next;
}
