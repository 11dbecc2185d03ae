/*
 * Turns a reviewed envelope and the chosen style into three projections, for the recommendation,
 * the generation and the host, tied together by hashes. The input is checked first, then
 * attachments that can't be used lose their binding, then lists are shortened until the payload
 * fits. Only after that is the envelope hashed; its hash goes into the generation, and the
 * generation's hash into the host's part. This order matters, because changing a part after its
 * hash was taken would break the chain. A failed check throws, so no partial result is returned.
 */
import { hasAssetExtension } from "../../../../shared/video/asset-names.ts";
import { areAllBound, type VideoCorvantaAttachmentBinding } from "../../../../shared/video/attachment-roles.ts";
import { projectClipCustomizationAttachmentRequirements } from "../../../../shared/video/clip-customization/attachment-requirements.ts";
import { parseClipCustomizationSpec } from "../../../../shared/video/clip-customization/parse-spec.ts";
import type { ClipCustomizationSchema } from "../../../../shared/video/clip-customization/schema.ts";
import { type ClipCustomizationSpec, isCleanValidation } from "../../../../shared/video/clip-customization/spec.ts";
import {
  boundAttachments,
  citedIds,
  computeVideoCorvantaEnvelopeHash,
  confirmationPairsOf,
  type VideoCorvantaContextEnvelope as Envelope,
  isBound,
  itemsOf,
  LIMITS,
  type VideoCorvantaContextAttachment as Material,
} from "../../../../shared/video/context/envelope.ts";
import {
  type FrozenVideoCorvantaContext,
  type GenerationPayload,
  type HostPrivatePayload,
  opaqueRootRef,
  PROJECTION_BUDGETS,
  projection,
} from "../../../../shared/video/context/frozen-context.ts";
import { stableVideoCorvantaHash } from "../../../../shared/video/digest.ts";
import { MAX_ASSET_BYTES, MAX_TOTAL_ASSET_BYTES } from "../../../../shared/video/limits.ts";
import { asOmissible } from "./attachments.ts";
import { type Omissible, omit, text } from "./envelope.ts";
import { active, budgetExceeded, fit, valuesOf } from "./fit.ts";
import { withinHostLimits } from "./host-limits.ts";
import { compileVideoCorvantaRecommendation } from "./recommendation.ts";

export interface FreezeInput {
  styleKey: string;
  recipeHash: string;
  additionalDirection?: string;
  clipCustomization?: ClipCustomizationSpec;
  clipCustomizationSchema?: ClipCustomizationSchema;
  workspaceRootRef?: string | null;
  outputRootRef?: string | null;
  /** Attachments whose files are gone. */
  missingAttachmentIds?: ReadonlySet<string>;
}

/** Fixes a confirmed envelope together with the chosen style, in the form that the host checks and stores. */
export function freezeVideoCorvantaContext(envelope: Envelope, input: FreezeInput): FrozenVideoCorvantaContext {
  const { styleKey, recipeHash, additionalDirection = "", workspaceRootRef, outputRootRef } = input;
  // These texts are refused when too long, not shortened: the fitting further down drops list
  // entries and doesn't touch them.
  if (styleKey.length > 120 || recipeHash.length > 160 || additionalDirection.length > LIMITS.item)
    throw budgetExceeded();
  // Null and undefined both pass, but a string must have the opaque form.
  if (![workspaceRootRef, outputRootRef].every((reference) => opaqueRootRef.nullish().safeParse(reference).success))
    throw new Error("Video Corvanta opaque root reference is invalid");
  const { spec, requirements } = checkCustomization(input);
  // Missing files go first. They are no longer bound in the next pass, so they keep their own
  // status and their sizes don't count towards the total.
  const present = unbind(
    envelope,
    "missing",
    ({ attachmentId }) => input.missingAttachmentIds?.has(attachmentId) ?? false,
  );
  const usable = unbind(present, "excluded", isUnusable());
  // Checked before the state, so a lost or unusable file that the customization needs is reported
  // as such even when the context also waits for review.
  if (!areAllBound(requirements, boundAttachments(usable)))
    throw new Error("Video Corvanta customization media binding is invalid");
  if (!envelope.objective || envelope.state !== "confirmed" || envelope.refresh.unresolvedConflictIds.length > 0)
    throw new Error("Video Corvanta context requires review before freeze");

  // Compiled from the envelope as it was passed in, before anything was unbound. Its objective is
  // used for the generation too, so both aim at the same goal.
  const recommended = compileVideoCorvantaRecommendation(envelope);
  const { payload, omissions } = compileGeneration(usable, recommended.payload.objective, input, spec);
  // The host binds files for the payload's materials and authorises the envelope's, so both must be the same.
  const kept = new Set(payload.materials.map(({ attachmentId }) => attachmentId));
  const fitted = unbind(usable, "excluded", ({ attachmentId }) => !kept.has(attachmentId));
  // The same requirements held above. If they fail now, the budget has dropped a needed file,
  // hence the other error.
  if (!areAllBound(requirements, boundAttachments(fitted))) throw budgetExceeded();

  // The omissions of both projections are known by now. They have to be in the ledger before the
  // hash below is taken of this envelope.
  const frozen = withinHostLimits(
    omit({ ...fitted, state: "frozen" }, "projection_budget", [...recommended.omissions, ...omissions]),
  );
  const envelopeHash = computeVideoCorvantaEnvelopeHash(frozen);
  // Replaces the provisional hash with which compileGeneration measured the length.
  const generation = projection({ ...payload, envelopeHash });
  const hostPrivate = projection(hostPrivatePayload(frozen, generation, input));
  const projectionHashes = {
    recommendation: recommended.projection.projectionHash,
    generation: generation.projectionHash,
    hostPrivate: hostPrivate.projectionHash,
  };
  return {
    envelope: { ...frozen, envelopeHash, projectionHashes },
    envelopeHash,
    projectionHashes,
    recommendation: recommended.projection,
    generation,
    hostPrivate,
  };
}

function checkCustomization({ styleKey, clipCustomization, clipCustomizationSchema: schema }: FreezeInput): {
  spec?: ClipCustomizationSpec;
  requirements: VideoCorvantaAttachmentBinding[];
} {
  if (!clipCustomization) return { requirements: [] };
  const invalid = "Video Corvanta customization is invalid";
  try {
    const spec = parseClipCustomizationSpec(clipCustomization);
    // A customization without a schema, for another style or with a validation that isn't clean
    // falls through to the last throw. An exception from parsing ends in the same message but
    // keeps its cause.
    if (schema && spec.styleKey === styleKey && isCleanValidation(spec.validation))
      return { spec, requirements: projectClipCustomizationAttachmentRequirements(spec, schema) };
  } catch (cause) {
    throw new Error(invalid, { cause });
  }
  throw new Error(invalid);
}

/** One file that a scene can't use, or that is too large to copy, would fail every render of the chat. */
function isUnusable(): (material: Material) => boolean {
  // The total lives in this closure, so each freeze needs a new predicate: one shared by two calls
  // would go on from the first one's sum. Files are judged in list order, and earlier ones take
  // their space first.
  let totalBytes = 0;
  return ({ kind, displayName, sizeBytes }) => {
    // An unknown size is left to the host.
    const bytes = sizeBytes ?? 1;
    // An unknown size has become 1, not 0, because 0 means an empty file and is refused below.
    const isTooLarge = bytes > MAX_ASSET_BYTES || totalBytes + bytes > MAX_TOTAL_ASSET_BYTES;
    if (kind === "directory" || !hasAssetExtension(displayName) || bytes === 0 || isTooLarge) return true;
    // Reached only by accepted files, so a refused one of 300 MB still leaves room for two of 200.
    totalBytes += bytes;
    return false;
  };
}

/** Every bound attachment becomes an asset of the scene, so one that can't be must not stay bound. */
const unbind = (envelope: Envelope, matchStatus: "excluded" | "missing", applies: (material: Material) => boolean) => ({
  ...envelope,
  attachments: envelope.attachments.map((material) =>
    isBound(material) && applies(material) ? { ...material, matchStatus } : material,
  ),
});

function compileGeneration(
  envelope: Envelope,
  objective: string,
  { styleKey, recipeHash, additionalDirection }: FreezeInput,
  clipCustomization: ClipCustomizationSpec | undefined,
): { payload: GenerationPayload; omissions: Omissible[] } {
  // Takes items of recommendation scope as well as those of generation scope. valuesOf then copies
  // their texts into new arrays, which fit can shorten without touching the envelope.
  const { decisions, preferences, constraints, exclusions } = active(envelope, "generation");
  const payload: GenerationPayload = {
    schemaVersion: 1,
    envelopeVersion: envelope.version,
    objective,
    styleKey,
    decisions: valuesOf(decisions),
    preferences: valuesOf(preferences),
    constraints: valuesOf(constraints),
    exclusions: valuesOf(exclusions),
    additionalDirection: text(additionalDirection),
    materials: boundAttachments(envelope),
    outputAcceptanceDefaults: ["Complete motion timeline", "Hold final state"],
    // The real hash depends on what is dropped here; this one only has its length.
    envelopeHash: stableVideoCorvantaHash(null),
    recipeHash,
    ...(clipCustomization && { clipCustomization }),
  };
  // Constraints are given up first and files last, each list from its end. Entries and sources are
  // paired by position, so both lists of materials must hold the same attachments in the same
  // order, or the ledger would name the wrong one.
  const omissions = fit(payload, PROJECTION_BUDGETS.generation, [
    [payload.constraints, constraints],
    [payload.preferences, preferences],
    [payload.exclusions, exclusions],
    [payload.decisions, decisions],
    [payload.materials, envelope.attachments.filter(isBound).map(asOmissible)],
  ]);
  return { payload, omissions };
}

/**
 * Built after the generation because it carries that projection's hash. The attachment ids come
 * from the whole frozen envelope, so excluded and missing files are listed too. References left
 * undefined become null.
 */
function hostPrivatePayload(
  envelope: Envelope,
  generation: FrozenVideoCorvantaContext["generation"],
  { workspaceRootRef = null, outputRootRef = null }: FreezeInput,
): HostPrivatePayload {
  const cited = citedIds([envelope.objective, ...itemsOf(envelope), ...envelope.attachments]);
  // The source ids are cut before they are sorted, so those cited first stay. The other way round,
  // their sort order would decide which are kept.
  return {
    schemaVersion: 1,
    envelopeVersion: envelope.version,
    sourceSessionId: envelope.source.sessionId,
    sourceRevision: envelope.source.revision,
    sourceIds: [...cited].slice(0, LIMITS.ids).sort(),
    attachmentIds: envelope.attachments.map(({ attachmentId }) => attachmentId),
    selectedStyleKey: generation.styleKey,
    confirmationPairs: confirmationPairsOf(envelope.decisions),
    generationConsent: "confirmed",
    workspaceRootRef,
    outputRootRef,
    envelopeHash: generation.envelopeHash,
    generationProjectionHash: generation.projectionHash,
    recipeHash: generation.recipeHash,
    ...(generation.clipCustomization && { clipCustomizationSpecHash: generation.clipCustomization.specHash }),
  };
}
