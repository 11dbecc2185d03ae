// The host's gate for a frozen context: every hash is computed again, and all parts must describe the same selection.
import { canonicalJson } from "../../../../shared/canonical-json.ts";
import { hasExactKeys, isRecord } from "../../../../shared/rules.ts";
import { areAllBound } from "../../../../shared/video/attachment-roles.ts";
import {
  citedIds,
  computeVideoCorvantaEnvelopeHash,
  confirmationPairsOf,
  type VideoCorvantaContextEnvelope as Envelope,
  itemsOf,
  parseEnvelope,
  recommendationVersionOf,
} from "../../../../shared/video/context/envelope.ts";
import type { FrozenVideoCorvantaContext as Frozen } from "../../../../shared/video/context/frozen-context.ts";
import { renderableSpec } from "../authority/template-authority.ts";
import { parseProjection } from "./projections.ts";

/**
 * The match is exact in both directions: a missing key and an additional one both refuse the
 * context.
 */
const frozenKeys = ["envelope", "envelopeHash", "projectionHashes", "recommendation", "generation", "hostPrivate"];

/** A copy that shares nothing with the value, or nothing when any check fails. */
export function parseFrozenContext(value: unknown): Frozen | undefined {
  if (!isRecord(value) || !hasExactKeys(value, frozenKeys)) return undefined;
  // Each part is first checked alone, and `parseProjection` also rebuilds the hash of its payload.
  // Only parts that are valid by themselves are compared with each other further down.
  const envelope = parseEnvelope(value.envelope);
  const recommendation = parseProjection(value.recommendation, "recommendation");
  const generation = parseProjection(value.generation, "generation");
  const hostPrivate = parseProjection(value.hostPrivate, "host");
  if (envelope?.state !== "frozen" || !recommendation || !generation || !hostPrivate) return undefined;
  // The result replaces the spec that was sent, while `projectionHash` remains that of the parsed
  // payload. `partsAgree` then compares the `specHash` of this result with the one in the host's
  // projection.
  const clipCustomization = renderableSpec(generation.clipCustomization, generation.styleKey, generation.materials);
  if (!clipCustomization) return undefined;

  // Built from parsed parts and computed hashes only. The hashes in `value` are mere claims, used
  // for the comparison below and never copied into the result.
  const frozen: Frozen = {
    envelope,
    envelopeHash: computeVideoCorvantaEnvelopeHash(envelope),
    projectionHashes: {
      recommendation: recommendation.projectionHash,
      generation: generation.projectionHash,
      hostPrivate: hostPrivate.projectionHash,
    },
    recommendation,
    generation: { ...generation, clipCustomization },
    hostPrivate,
  };
  const hasItsHashes =
    areSame(frozen.envelopeHash, value.envelopeHash) && areSame(frozen.projectionHashes, value.projectionHashes);
  return hasItsHashes && partsAgree(frozen) && citesOnlyTheEnvelope(frozen) && pairsAgree(frozen) ? frozen : undefined;
}

/**
 * Compares serialised texts, so objects and lists count by content and not by identity. Each
 * further value is held against the first: `areSame(a, b, c)` tests b and c against a, which makes
 * all three equal.
 */
const areSame = (first: unknown, ...others: unknown[]): boolean =>
  others.every((other) => canonicalJson(other) === canonicalJson(first));

/**
 * Ties the parts to one selection. Parts of two different selections can each be valid and carry
 * correct hashes, so only these comparisons keep them from being combined.
 */
function partsAgree({ envelope, envelopeHash, projectionHashes, recommendation, generation, hostPrivate }: Frozen) {
  // The recommendation is held against `recommendationVersionOf`, the other two projections
  // against `envelope.version`, because the two numbers may differ once an envelope has been
  // refreshed.
  return (
    areSame(envelopeHash, envelope.envelopeHash, generation.envelopeHash, hostPrivate.envelopeHash) &&
    areSame(projectionHashes, envelope.projectionHashes) &&
    areSame(recommendationVersionOf(envelope), recommendation.envelopeVersion) &&
    areSame(envelope.version, generation.envelopeVersion, hostPrivate.envelopeVersion) &&
    areSame(envelope.objective?.value, recommendation.objective, generation.objective) &&
    areSame(envelope.source.sessionId, hostPrivate.sourceSessionId) &&
    areSame(envelope.source.revision, hostPrivate.sourceRevision) &&
    areSame(generation.projectionHash, hostPrivate.generationProjectionHash) &&
    areSame(generation.styleKey, hostPrivate.selectedStyleKey) &&
    areSame(generation.recipeHash, hostPrivate.recipeHash) &&
    areSame(generation.clipCustomization?.specHash, hostPrivate.clipCustomizationSpecHash)
  );
}

/**
 * Looks in one direction only: whatever the projections cite must be in the envelope, but the
 * envelope may hold more than they cite. Logos are bound to the generation's materials and those
 * to the envelope's attachments, so a logo is traced back in two steps.
 */
function citesOnlyTheEnvelope({ envelope, generation, hostPrivate }: Frozen): boolean {
  // A logo field without an attachment is left out here, so an unfilled logo doesn't refuse the
  // context.
  const logos = (generation.clipCustomization?.fields ?? []).flatMap((field) =>
    field.kind === "logo" && field.attachmentId ? [{ role: "logo", attachmentId: field.attachmentId } as const] : [],
  );
  const cited = sourceIds(envelope);
  return (
    generation.decisions.every((text) => envelope.decisions.some(({ value }) => value === text)) &&
    areAllBound(generation.materials, envelope.attachments) &&
    areAllBound(logos, generation.materials) &&
    hostPrivate.attachmentIds.every((id) => envelope.attachments.some(({ attachmentId }) => attachmentId === id)) &&
    hostPrivate.sourceIds.every((id) => cited.has(id))
  );
}

/**
 * The attachments, uncertainties and omission ledger count as well as the items, so the host's
 * projection may cite a source that appears only there.
 */
const sourceIds = (envelope: Envelope): Set<string> =>
  citedIds([
    envelope.objective,
    envelope.userOverrides.objective,
    ...itemsOf(envelope),
    ...envelope.attachments,
    ...envelope.uncertainties,
    ...envelope.omissionLedger,
  ]);

/**
 * The first test is needed beside the comparison: if a confirmed decision gave no pair and the
 * host's list lacked it too, the two lists would still be equal. Sorting makes the order
 * irrelevant but keeps duplicates, so a, a, b doesn't equal a, b.
 */
function pairsAgree({ envelope, hostPrivate }: Frozen): boolean {
  const confirmed = envelope.decisions.filter(({ authority }) => authority === "confirmed_decision");
  return (
    confirmed.every((decision) => confirmationPairsOf([decision]).length > 0) &&
    areSame(
      confirmationPairsOf(confirmed).map(canonicalJson).sort(),
      hostPrivate.confirmationPairs.map(canonicalJson).sort(),
    )
  );
}
