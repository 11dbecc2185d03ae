/*
 * Merges a model's reading of a chat into the collection already made from it. The candidates are
 * added one after the other, each checked against the envelope that the earlier ones left; then
 * suggested attachment roles are applied, and the result passes through withinHostLimits. If the
 * call or the merge throws, the collection goes back as it came, flagged as a fallback.
 */
import type {
  VideoCorvantaContextClassification as Classification,
  ClassificationCandidate,
  VideoCorvantaContextCollection as Collection,
  WishedTexts,
} from "../../../../shared/video/context/classification.ts";
import { type VideoCorvantaContextEnvelope as Envelope, LIMITS } from "../../../../shared/video/context/envelope.ts";
import { appendItem, categoryKey, itemId, otherReading, provenance, text } from "./envelope.ts";
import { withinHostLimits } from "./host-limits.ts";

/** Adds what the model read out of the user's own words, unless the envelope already reads them otherwise. */
export function applyVideoCorvantaClassification(
  { envelope, records }: Collection,
  { candidates, attachmentRoleSuggestions = [] }: Classification,
): Collection {
  const usersIds = new Set(records.filter(({ role }) => role === "user").map(({ id }) => id));
  const extended = candidates.reduce((next, candidate) => addCandidate(next, candidate, usersIds), envelope);
  const roles = new Map(attachmentRoleSuggestions.map(({ attachmentId, role }) => [attachmentId, role]));
  const attachments = extended.attachments.map((attachment) => {
    // Only a suggested attachment takes the model's role; a confirmed or auto-bound one keeps its
    // own. Of two suggestions for one ID, the last counts.
    const role = attachment.matchStatus === "suggested" && roles.get(attachment.attachmentId);
    return role ? { ...attachment, role } : attachment;
  });
  return { envelope: withinHostLimits({ ...extended, attachments }), records: [...records] };
}

function addCandidate(envelope: Envelope, candidate: ClassificationCandidate, usersIds: Set<string>): Envelope {
  const { category, sourceIds, confidence, scope } = candidate;
  const [first = "", second] = sourceIds;
  // Two IDs count as a pair only in the order in which a decision in the envelope already joins
  // them. This admits a source that isn't the user's, which the next check alone would refuse.
  const isPair =
    sourceIds.length === 2 &&
    envelope.decisions.some((decision) =>
      decision.provenance.some(({ sourceId, pairedSourceId }) => sourceId === first && pairedSourceId === second),
    );
  // The length is checked because every is true for an empty list, and a candidate without sources
  // would pass.
  const isUsersOwn = sourceIds.length > 0 && sourceIds.every((id) => usersIds.has(id));
  const value = text(candidate.text);
  // An overlong value is dropped, not shortened.
  if (!(isPair || isUsersOwn) || value === "" || value.length > LIMITS.item) return envelope;
  if (otherReading(envelope[categoryKey(category)], sourceIds, value)) return envelope;
  return appendItem(envelope, {
    id: itemId(category, candidate.text),
    category,
    value,
    scope,
    status: "active",
    authority: isPair ? "confirmed_decision" : "user_statement",
    confidence,
    provenance: isPair ? provenance(first, second) : sourceIds.flatMap((id) => provenance(id)),
  });
}

/** Never fails: without the model's answer, the rules' own reading of the chat holds. */
export async function resolveVideoCorvantaTaskClassification(
  collection: Collection,
  classify: (collection: Collection) => Promise<Classification>,
): Promise<{ collection: Collection; contextFallback: boolean; wishedTexts?: WishedTexts | undefined }> {
  try {
    const answer = await classify(collection);
    return {
      collection: applyVideoCorvantaClassification(collection, answer),
      contextFallback: answer.fallbackReason !== null,
      wishedTexts: answer.texts,
    };
  } catch {
    // The workbench shows its fallback note.
    return { collection, contextFallback: true };
  }
}
