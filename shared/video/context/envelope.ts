// What a video is to be about: gathered and corrected by the page, checked again and stored by the host.
import { z } from "zod";
import { VIDEO_CORVANTA_ATTACHMENT_ROLES, type VideoCorvantaAttachmentBinding } from "../attachment-roles.ts";
import { isVersionedHash, stableVideoCorvantaHash } from "../digest.ts";
import { isOpaqueVideoCorvantaIdentifier } from "../identifiers.ts";

/** Characters of a text, entries of a list. */
export const LIMITS = {
  objective: 1200,
  item: 600,
  displayName: 240,
  decisions: 12,
  preferences: 8,
  constraints: 12,
  exclusions: 8,
  attachments: 16,
  uncertainties: 8,
  provenance: 8,
  omissions: 128,
  ids: 64,
  attachmentRoles: 32,
} as const;

/**
 * The order here is the order in which `itemsOf` lists the items. The names double as keys of
 * `LIMITS` and of the envelope, so a new list needs an entry in both.
 */
export const activeKeys = ["decisions", "preferences", "constraints", "exclusions"] as const;
export type ItemListKey = (typeof activeKeys)[number];

export const identifier = z.string().refine(isOpaqueVideoCorvantaIdentifier);
export const versionedHash = z.string().refine(isVersionedHash);
/**
 * Whitespace alone is refused, but the text isn't trimmed: a leading space stays. The length is
 * counted in UTF-16 units, so an emoji may take two or more.
 */
export const boundedText = (most: number) => z.string().min(1).max(most).regex(/\S/);
/**
 * Duplicates fail the parse instead of being dropped: a, b, a has three entries but makes a set of
 * two.
 */
export const uniqueIdentifiers = (most: number) =>
  z
    .array(identifier)
    .max(most)
    .refine((ids) => new Set(ids).size === ids.length);
/**
 * The record type sets no limit on its size here, so the keys are counted. They must be
 * identifiers too.
 */
const keyedByIdentifier = <Value extends z.ZodType>(value: Value, most: number) =>
  z.record(identifier, value).refine((members) => Object.keys(members).length <= most);

export const AttachmentRole = z.enum(VIDEO_CORVANTA_ATTACHMENT_ROLES);
export const ItemCategory = z.enum(["decision", "preference", "constraint", "exclusion"]);
export type ItemCategory = z.infer<typeof ItemCategory>;
export const ItemStatus = z.enum(["active", "excluded"]);
export type ItemStatus = z.infer<typeof ItemStatus>;
/**
 * A classification candidate can claim only the first two; "host" isn't among its scopes.
 */
export const ItemScope = z.enum(["recommendation", "generation", "host"]);
export const Confidence = z.enum(["explicit", "high", "medium", "low"]);
export type Confidence = z.infer<typeof Confidence>;
/**
 * Of these, `confirmed_decision` is the one that `confirmationPairsOf` looks for.
 */
export const Authority = z.enum([
  "user_confirmed_override",
  "explicit_invocation",
  "confirmed_decision",
  "user_statement",
  "session_summary",
  "assistant_evidence",
]);
export type Authority = z.infer<typeof Authority>;

/** With `pairedSourceId`: the assistant message that proposed something, and the user's reply that confirmed it. */
export const VideoCorvantaProvenanceEntry = z.strictObject({
  kind: z.enum(["command", "plugin_input", "message", "summary", "attachment"]),
  sourceId: identifier,
  pairedSourceId: identifier.optional(),
});
export type VideoCorvantaProvenanceEntry = z.infer<typeof VideoCorvantaProvenanceEntry>;

/**
 * The list may be empty, so code that reads sources can't count on a first entry.
 */
const provenance = z.array(VideoCorvantaProvenanceEntry).max(LIMITS.provenance);
/**
 * Spread into the objective and the items, so that both are marked in the same way and a change
 * here reaches both.
 */
const standing = { status: ItemStatus, authority: Authority, confidence: Confidence, provenance };

export const VideoCorvantaContextObjective = z.strictObject({ value: boundedText(LIMITS.objective), ...standing });
export type VideoCorvantaContextObjective = z.infer<typeof VideoCorvantaContextObjective>;

export const VideoCorvantaContextItem = z.strictObject({
  id: identifier,
  category: ItemCategory,
  value: boundedText(LIMITS.item),
  scope: ItemScope,
  ...standing,
});
export type VideoCorvantaContextItem = z.infer<typeof VideoCorvantaContextItem>;

/**
 * Zero and fractions pass, negative numbers don't.
 */
const measure = z.number().min(0);

/**
 * Facts that aren't known can be left out of `technicalFacts`, whereas an unknown size or MIME
 * category has to be an explicit null.
 */
export const VideoCorvantaContextAttachment = z.strictObject({
  attachmentId: identifier,
  displayName: boundedText(LIMITS.displayName),
  kind: z.enum(["file", "image", "directory"]),
  mimeCategory: z.enum(["image", "audio", "application", "text", "other"]).nullable(),
  sizeBytes: measure.nullable(),
  technicalFacts: z.strictObject({ width: measure, height: measure, durationSeconds: measure }).partial(),
  source: z.enum(["invocation", "plugin", "task_history"]),
  role: AttachmentRole,
  matchStatus: z.enum(["confirmed", "auto_bound", "suggested", "excluded", "missing"]),
  confidence: Confidence,
  provenance,
});
export type VideoCorvantaContextAttachment = z.infer<typeof VideoCorvantaContextAttachment>;

export const VideoCorvantaUncertainty = z.strictObject({
  id: identifier,
  value: boundedText(LIMITS.item),
  status: z.literal("uncertain"),
  provenance,
});
export type VideoCorvantaUncertainty = z.infer<typeof VideoCorvantaUncertainty>;

/**
 * Keeps what was left out traceable by id and source, without its text.
 */
export const VideoCorvantaOmission = z.strictObject({
  id: identifier,
  reason: z.enum(["budget", "oversize", "duplicate", "projection_budget"]),
  provenance,
});
export type VideoCorvantaOmission = z.infer<typeof VideoCorvantaOmission>;

/**
 * Each list takes its own ceiling from `LIMITS`: 12 decisions, but 8 preferences.
 */
const items = (key: ItemListKey) => z.array(VideoCorvantaContextItem).max(LIMITS[key]);

/**
 * The objects are strict, so one unknown member makes the whole parse fail. The rule on `source`
 * demands a null session exactly for "direct": a task without a session fails, and so does a
 * direct source with one. The last rule refuses a recommendation version ahead of the envelope's,
 * such as 6 in version 5. When it is absent, the two are equal and the rule holds.
 */
export const VideoCorvantaContextEnvelope = z
  .strictObject({
    schemaVersion: z.literal(1),
    envelopeId: identifier,
    version: z.int().min(1),
    source: z
      .strictObject({ kind: z.enum(["direct", "task"]), sessionId: identifier.nullable(), revision: identifier })
      .refine(({ kind, sessionId }) => (kind === "direct") === (sessionId === null)),
    objective: VideoCorvantaContextObjective.nullable(),
    decisions: items("decisions"),
    preferences: items("preferences"),
    constraints: items("constraints"),
    exclusions: items("exclusions"),
    attachments: z.array(VideoCorvantaContextAttachment).max(LIMITS.attachments),
    uncertainties: z.array(VideoCorvantaUncertainty).max(LIMITS.uncertainties),
    userOverrides: z.strictObject({
      objective: VideoCorvantaContextObjective.nullable(),
      itemStatuses: keyedByIdentifier(ItemStatus, LIMITS.ids),
      attachmentRoles: keyedByIdentifier(AttachmentRole, LIMITS.attachmentRoles),
    }),
    omissionLedger: z.array(VideoCorvantaOmission).max(LIMITS.omissions),
    refresh: z.strictObject({
      lastCheckedRevision: identifier.nullable(),
      mergedSourceIds: uniqueIdentifiers(LIMITS.ids),
      unresolvedConflictIds: uniqueIdentifiers(LIMITS.ids),
      /** The version of the last change that a style recommendation can see. */
      recommendationVersion: z.int().min(1).optional(),
      savedSnapshotConsentRevision: versionedHash.nullable().optional(),
    }),
    state: z.enum(["collecting", "needs_review", "confirmed", "frozen"]),
    envelopeHash: versionedHash.nullable(),
    projectionHashes: z.strictObject({
      recommendation: versionedHash.nullable(),
      generation: versionedHash.nullable(),
      hostPrivate: versionedHash.nullable(),
    }),
  })
  .refine((envelope) => recommendationVersionOf(envelope) <= envelope.version);
export type VideoCorvantaContextEnvelope = z.infer<typeof VideoCorvantaContextEnvelope>;

/** The normalised envelope, or nothing when any rule fails. */
export const parseEnvelope = (value: unknown): VideoCorvantaContextEnvelope | undefined =>
  VideoCorvantaContextEnvelope.safeParse(value).data;

/**
 * The parameter lists just the two members instead of naming the envelope type, which is itself
 * inferred from the schema whose last rule calls this.
 */
export function recommendationVersionOf(envelope: {
  version: number;
  refresh: { recommendationVersion?: number | undefined };
}): number {
  // Without a recorded version, the latest change counts as visible to recommendations: version 7
  // alone gives 7, and with a recorded 4 it gives 4.
  return envelope.refresh.recommendationVersion ?? envelope.version;
}

/**
 * Builds a new object on each call, so one envelope's hashes can be filled in without touching
 * another's.
 */
export const noProjectionHashes = () => ({ recommendation: null, generation: null, hostPrivate: null });

/** The same before and after the envelope's own hashes are filled in. */
export const computeVideoCorvantaEnvelopeHash = (envelope: VideoCorvantaContextEnvelope): string =>
  stableVideoCorvantaHash({ ...envelope, envelopeHash: null, projectionHashes: noProjectionHashes() });

/**
 * A suggested attachment isn't bound yet, so it stays out of the render request until its status
 * changes.
 */
export const isBound = ({ matchStatus }: Pick<VideoCorvantaContextAttachment, "matchStatus">): boolean =>
  matchStatus === "confirmed" || matchStatus === "auto_bound";

/** The attachments that a render of this envelope uses, in order. */
export const boundAttachments = (envelope: VideoCorvantaContextEnvelope): VideoCorvantaAttachmentBinding[] =>
  envelope.attachments.filter(isBound).map(({ role, attachmentId }) => ({ role, attachmentId }));

/**
 * The status isn't looked at: items marked excluded are in the result as well.
 */
export const itemsOf = (envelope: VideoCorvantaContextEnvelope): VideoCorvantaContextItem[] =>
  activeKeys.flatMap((key) => envelope[key]);

/** Every id that the entries cite, both halves of a pair included. */
export const citedIds = (entries: readonly ({ provenance: VideoCorvantaProvenanceEntry[] } | null)[]): Set<string> =>
  new Set(
    entries
      .flatMap((entry) => entry?.provenance ?? [])
      .flatMap(({ sourceId, pairedSourceId }) => (pairedSourceId ? [sourceId, pairedSourceId] : [sourceId])),
  );

export interface ConfirmationPair {
  assistantMessageId: string;
  userMessageId: string;
}

/** The distinct proposal and reply pairs behind the decisions that the user confirmed in the chat. */
export function confirmationPairsOf(decisions: readonly VideoCorvantaContextItem[]): ConfirmationPair[] {
  // Keyed by both ids, so a pair cited by two decisions comes once, at its first place, while one
  // proposal with two replies gives two pairs.
  const pairs = new Map<string, ConfirmationPair>();
  for (const { authority, provenance } of decisions) {
    // Provenance of any authority can hold paired messages, so the pair alone doesn't prove a
    // confirmation.
    if (authority !== "confirmed_decision") continue;
    for (const { kind, sourceId, pairedSourceId } of provenance) {
      // A message without a partner shows no reply, so it is passed over.
      if (kind !== "message" || !pairedSourceId) continue;
      pairs.set(`${sourceId} ${pairedSourceId}`, { assistantMessageId: sourceId, userMessageId: pairedSourceId });
    }
  }
  return [...pairs.values()];
}
