/*
 * Turns attachments into the envelope's records of them and decides which the envelope keeps.
 * Collectors pass each attachment through material, saying how surely it belongs to the request,
 * while role and MIME category are worked out from its name and type. budgetAttachments then ranks
 * the records by that confidence and match, keeps one for each ID up to the limit, and hands the
 * rest to omit.
 */
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import type { VideoCorvantaAttachmentRole } from "../../../../shared/video/attachment-roles.ts";
import {
  type Confidence,
  type VideoCorvantaContextEnvelope as Envelope,
  LIMITS,
  type VideoCorvantaContextAttachment as Material,
} from "../../../../shared/video/context/envelope.ts";
import { type Omissible, omit, text } from "./envelope.ts";

export type ContextAttachment = Pick<PromptAttachmentSnapshot, "id" | "name" | "kind" | "mimeType" | "size">;

/** An overlong name keeps its end, which has the extension. */
export const displayName = ({ name }: ContextAttachment): string => text(text(name).slice(-LIMITS.displayName));

export function material(
  attachment: ContextAttachment,
  source: Material["source"],
  matchStatus: Material["matchStatus"],
  confidence: Confidence,
): Material {
  return {
    attachmentId: attachment.id,
    displayName: displayName(attachment),
    kind: attachment.kind,
    mimeCategory: mimeCategory(attachment.mimeType),
    sizeBytes: attachment.size ?? null,
    technicalFacts: {},
    source,
    role: roleFor(attachment),
    matchStatus,
    confidence,
    provenance: [{ kind: "attachment", sourceId: attachment.id }],
  };
}

/**
 * image/png gives image and video/mp4 gives other; a missing or empty type gives null.
 */
function mimeCategory(mimeType: string | null): Material["mimeCategory"] {
  const [category] = (mimeType ?? "").split("/");
  if (!category) return null;
  return (["image", "audio", "application", "text"] as const).find((known) => known === category) ?? "other";
}

/** The first role whose pattern for the name or for the MIME type matches. */
const roleRules: [VideoCorvantaAttachmentRole, name: RegExp, mimeType?: RegExp][] = [
  ["logo", /logo/],
  ["font", /font|\.(?:ttf|otf|woff2?)$/, /font/],
  ["audio", /audio|\.(?:mp3|wav|m4a|ogg)$/, /audio/],
  ["data", /json|csv|tsv|xml/, /json|csv|tsv|xml/],
  ["ui_image", /ui|screen|dashboard/],
  ["image", /image|png|jpe?g|webp|svg/, /image|png|jpe?g|webp|svg/],
];

/**
 * The patterns expect lower case. The order of the rules settles overlaps: dashboard.png is a
 * ui_image although its MIME type fits image, because the image rule comes later.
 */
function roleFor(attachment: ContextAttachment): VideoCorvantaAttachmentRole {
  const name = attachment.name.toLowerCase();
  const mimeType = attachment.mimeType?.toLowerCase() ?? "";
  return roleRules.find(([, inName, inType]) => inName.test(name) || inType?.test(mimeType))?.[0] ?? "other";
}

const confidenceWeights = { explicit: 4, high: 3, medium: 2, low: 1 };
const matchWeights = { confirmed: 4, auto_bound: 3, suggested: 2, excluded: 1, missing: 0 };

/**
 * The factor 10 exceeds every match weight, so the match decides only between equal confidences:
 * high with missing is 30, medium with confirmed 24.
 */
const attachmentRank = ({ confidence, matchStatus }: Material): number =>
  confidenceWeights[confidence] * 10 + matchWeights[matchStatus];

export const asOmissible = ({ attachmentId, provenance }: Material): Omissible => ({ id: attachmentId, provenance });

/** Makes the best-ranked of the records the envelope's attachments, each id once. `ties` says who wins at equal rank. */
export function budgetAttachments(envelope: Envelope, records: Material[], ties: "oldest" | "newest"): Envelope {
  const byId = new Map<string, Material>();
  const duplicates: Material[] = [];
  for (const record of records) {
    const earlier = byId.get(record.attachmentId);
    // The first record of an ID gets a lead of 1 and so is always taken.
    const lead = earlier ? attachmentRank(record) - attachmentRank(earlier) : 1;
    const wins = lead > 0 || (lead === 0 && ties === "newest");
    if (wins) byId.set(record.attachmentId, record);
    // Whichever record loses is listed as a duplicate, be it the new one or the one it displaced.
    if (earlier) duplicates.push(wins ? earlier : record);
  }
  const survivors = ties === "newest" ? [...byId.values()].reverse() : [...byId.values()];
  // The sort is stable, so records of equal rank stay in the order set above, which decides who
  // falls past the limit.
  const ranked = survivors.sort((one, other) => attachmentRank(other) - attachmentRank(one));
  const kept = { ...envelope, attachments: ranked.slice(0, LIMITS.attachments) };
  const overBudget = ranked.slice(LIMITS.attachments);
  return omit(omit(kept, "duplicate", duplicates.map(asOmissible)), "budget", overBudget.map(asOmissible));
}
