// A confirmed envelope with the three hashed views of it that the page hands to the host.
import { z } from "zod";
import type { ClipCustomizationSpec } from "../clip-customization/spec.ts";
import { stableVideoCorvantaHash, stableVideoCorvantaSerialize } from "../digest.ts";
import {
  AttachmentRole,
  boundedText,
  type ItemListKey,
  identifier,
  LIMITS,
  uniqueIdentifiers,
  type VideoCorvantaContextEnvelope,
  versionedHash,
} from "./envelope.ts";

/** Characters of a projection's serialised payload. */
export const PROJECTION_BUDGETS = { recommendation: 4_000, generation: 8_000, host: 8_000 } as const;

/**
 * Spread into all three payload schemas, so they share both version fields. `schemaVersion`
 * accepts 1 alone, and `envelopeVersion` is a whole number from 1 up.
 */
const head = { schemaVersion: z.literal(1), envelopeVersion: z.int().min(1) };
/**
 * The key picks how long the list may be; the bound on a single item is the same for all lists.
 */
const values = (key: ItemListKey) => z.array(boundedText(LIMITS.item)).max(LIMITS[key]);
const wishes = {
  preferences: values("preferences"),
  constraints: values("constraints"),
  exclusions: values("exclusions"),
};
/**
 * A set drops repeats: ["a", "b", "a"] leaves 2 of 3 and fails, while an empty list passes.
 * Confirmation pairs are joined with a space first, which keeps "ab" + "c" apart from "a" + "bc".
 */
const areDistinct = (keys: string[]) => new Set(keys).size === keys.length;

/**
 * One to 120 characters, with no slash, colon or dot among them, so a path can't pass as a
 * reference: "/home/x" already fails at its first character.
 */
export const opaqueRootRef = z.string().regex(/^[A-Za-z0-9][\w-]{0,119}$/);

/** What the style recommendation sees. */
export const RecommendationPayload = z.strictObject({
  ...head,
  objective: boundedText(LIMITS.objective),
  ...wishes,
  materials: z
    .array(
      z.strictObject({ role: AttachmentRole, readiness: boundedText(120), label: boundedText(LIMITS.displayName) }),
    )
    .max(LIMITS.attachments),
  uncertainty: boundedText(LIMITS.item).optional(),
});
export type RecommendationPayload = z.infer<typeof RecommendationPayload>;

/** What the model that writes the scene sees. The host checks the clip customization against its own catalogue. */
export const GenerationPayload = z.strictObject({
  ...head,
  objective: boundedText(LIMITS.objective),
  styleKey: identifier,
  decisions: values("decisions"),
  ...wishes,
  additionalDirection: z.string().max(LIMITS.item),
  materials: z
    .array(z.strictObject({ attachmentId: identifier, role: AttachmentRole }))
    .max(LIMITS.attachments)
    .refine((materials) => areDistinct(materials.map(({ attachmentId }) => attachmentId))),
  outputAcceptanceDefaults: z.array(boundedText(LIMITS.item)).max(12),
  envelopeHash: identifier,
  recipeHash: identifier,
  clipCustomization: z.custom<ClipCustomizationSpec>().optional(),
});
/**
 * The check for distinct attachment ids leaves no trace in this type. Only a value that went
 * through the schema is known to keep it.
 */
export type GenerationPayload = z.infer<typeof GenerationPayload>;

/** What only the host needs. */
export const HostPrivatePayload = z.strictObject({
  ...head,
  sourceSessionId: identifier.nullable(),
  sourceRevision: identifier,
  sourceIds: uniqueIdentifiers(LIMITS.ids),
  attachmentIds: uniqueIdentifiers(LIMITS.attachments),
  selectedStyleKey: identifier,
  confirmationPairs: z
    .array(z.strictObject({ assistantMessageId: identifier, userMessageId: identifier }))
    .max(LIMITS.decisions)
    .refine((pairs) => areDistinct(pairs.map((pair) => `${pair.assistantMessageId} ${pair.userMessageId}`))),
  generationConsent: z.literal("confirmed"),
  workspaceRootRef: opaqueRootRef.nullable(),
  outputRootRef: opaqueRootRef.nullable(),
  envelopeHash: identifier,
  generationProjectionHash: identifier,
  recipeHash: identifier,
  clipCustomizationSpecHash: versionedHash.optional(),
});
/**
 * The nullable members must be present even when they hold null; only `clipCustomizationSpecHash`
 * may be left out.
 */
export type HostPrivatePayload = z.infer<typeof HostPrivatePayload>;

export type VideoCorvantaProjection<Payload> = Payload & { projectionHash: string; serialized: string };

/**
 * Hash and text come from the bare payload, before the two members are added, so `projectionHash`
 * is "v1-" plus the SHA-256 of `serialized`. Hashing the returned object gives another digest. The
 * spread is shallow: changing a nested list afterwards leaves both values stale.
 */
export const projection = <Payload extends object>(payload: Payload): VideoCorvantaProjection<Payload> => ({
  ...payload,
  projectionHash: stableVideoCorvantaHash(payload),
  serialized: stableVideoCorvantaSerialize(payload),
});

export interface FrozenVideoCorvantaContext {
  envelope: VideoCorvantaContextEnvelope;
  envelopeHash: string;
  projectionHashes: { recommendation: string; generation: string; hostPrivate: string };
  recommendation: VideoCorvantaProjection<RecommendationPayload>;
  generation: VideoCorvantaProjection<GenerationPayload>;
  hostPrivate: VideoCorvantaProjection<HostPrivatePayload>;
}

/**
 * The paths travel beside the frozen context, not in it, so the projections' hashes don't cover
 * them.
 */
export interface VideoCorvantaPersistRequest {
  context: { sessionId: string; frozen: FrozenVideoCorvantaContext };
  /** The file of each material of the generation projection. */
  attachments: { id: string; path: string }[];
}
