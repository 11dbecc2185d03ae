// Turns the drafts that the host has kept back into what the studios edit.
import { type VideoMode, velmoraVideoProfile } from "../../../../shared/account/media-models.ts";
import type {
  ImageReference,
  ImageSettings,
  VideoReference,
  VideoSettings,
} from "../../../../shared/media/revision/records.ts";
import { DEFAULT_VIDEO_PROVIDER } from "../../../../shared/media/video-providers.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { ReferenceImage } from "../tasks/image-task.ts";
import { PROMPT_CORVANTA_VIDEO_PROVIDERS } from "../video/draft/provider-catalogue.ts";
import { canonicalVideoReferenceRole } from "../video/references/file-kinds.ts";
import type { VideoDraft } from "../video/video-records.ts";
import { recoveredVideoReferences } from "./recover-video-references.ts";
import { type UnsentDraft, unsentDrafts } from "./stored-targets.ts";

/**
 * An image draft as the studio takes it up. References without a usable file aren't lost: their
 * ids are in unavailableReferenceIds.
 */
export interface RecoveredImageDraft extends ImageSettings {
  sessionId: string;
  taskId: string;
  prompt: string;
  referenceImages: ReferenceImage[];
  unavailableReferenceIds: string[];
  preservedConstraints: string[];
  contextVersion: number;
  appliedAtMs: number;
}

/** Newest first. */
export function recoverPromptCorvantaImageRevisionDrafts(
  sessions: readonly Session[],
  limit = 4,
): RecoveredImageDraft[] {
  // A negative limit must become 0, since slice would otherwise count from the end and return all
  // but the last drafts.
  return unsentDrafts(sessions, "image").slice(0, Math.max(0, limit)).map(recoverImageDraft);
}

/**
 * Resolution and billing are carried over only for the gateway's billing mode. References that
 * were missing before are listed together with those that are missing now.
 */
function recoverImageDraft({ session, target, appliedAtMs }: UnsentDraft<"image">): RecoveredImageDraft {
  const { taskId, prompt, settings, preservedConstraints, contextVersion, references } = target.context;
  const { aspectRatio, model, resolution, billingMode, billingVersion } = settings;
  const found = imageReferences(session, references);
  return {
    sessionId: session.id,
    taskId,
    prompt,
    aspectRatio,
    model,
    ...(billingMode === "velmora" && { resolution, billingMode, billingVersion }),
    referenceImages: found.references,
    unavailableReferenceIds: unique(target.unavailableReferenceIds, found.unavailableReferenceIds),
    preservedConstraints: [...preservedConstraints],
    contextVersion,
    appliedAtMs,
  };
}

/** Finds the files of a draft's references in its thread. Their pictures have yet to be read. */
export function imageReferences({ attachmentMemory = [] }: Session, references: readonly ImageReference[]) {
  const attachments = new Map(attachmentMemory.map((one) => [one.id, one]));
  const found: ReferenceImage[] = [];
  const unavailable: string[] = [];
  for (const { id, name, role } of references) {
    const attachment = attachments.get(id);
    // A record with a blank path is as good as none. The name in the draft goes before that of the
    // file, which only fills in for an empty one.
    if (!attachment?.path.trim()) unavailable.push(id);
    else found.push({ id, path: attachment.path, name: name || attachment.name, dataUrl: null, role });
  }
  return { references: found, unavailableReferenceIds: unique(unavailable) };
}

/** Newest first. */
export const recoverPromptCorvantaVideoRevisionDrafts = (sessions: readonly Session[]): VideoDraft[] =>
  unsentDrafts(sessions, "video").map(recoverVideoDraft);

export const recoverPromptCorvantaVideoRevisionDraft = (sessions: readonly Session[]): VideoDraft | undefined =>
  recoverPromptCorvantaVideoRevisionDrafts(sessions)[0];

function recoverVideoDraft({ session, target, appliedAtMs }: UnsentDraft<"video">): VideoDraft {
  const { jobId, prompt, preservedConstraints, contextVersion } = target.context;
  // Drafts of older versions can lack settings that the type promises, so each is treated as
  // optional and gets a default below.
  const settings: Partial<VideoSettings> = target.context.settings;
  const { providerId = DEFAULT_VIDEO_PROVIDER, model, billingMode, billingVersion } = settings;
  const provider = PROMPT_CORVANTA_VIDEO_PROVIDERS.find(({ id }) => id === providerId);
  // The roles have to be canonical before the mode is inferred, which compares them by name.
  const canonical = target.context.references.map(withCanonicalRole);
  const { references, unavailableReferenceIds } = recoveredVideoReferences(session, canonical);
  // This looks at all references, including those whose files are gone, so a draft that has lost
  // its last frame still keeps the mode first-last-frame.
  const mode = inferredVideoMode(settings.mode, canonical);
  const [first] = references;
  // For the sound, null is a stored value and stays; only a missing setting takes the provider's
  // default. The duration falls to 0 if the draft has none and the provider isn't in the
  // catalogue.
  return {
    sessionId: session.id,
    jobId,
    ...(target.source && { source: { ...target.source } }),
    prompt,
    providerId,
    ...(providerId === "velmora" && { model, billingMode, billingVersion }),
    mode,
    resolution: settings.resolution ?? defaultVideoResolution(providerId, model),
    ratio: recoveredRatio(providerId, mode, settings.ratio),
    durationSeconds: settings.durationSeconds ?? provider?.defaultDuration ?? 0,
    generateAudio: settings.generateAudio === undefined ? (provider?.generateAudio ?? null) : settings.generateAudio,
    references,
    reference: first ? { id: first.id, path: first.path, name: first.name, kind: first.kind } : null,
    unavailableReferenceIds: unique(target.unavailableReferenceIds, unavailableReferenceIds),
    preservedConstraints: [...preservedConstraints],
    contextVersion,
    appliedAtMs,
  };
}

const withCanonicalRole = (reference: VideoReference) => ({
  ...reference,
  role: canonicalVideoReferenceRole(reference),
});

/**
 * A stored mode always wins. Otherwise a last frame is looked for before a first one, because a
 * draft with both is first-last-frame. Other references give "reference", and none at all gives
 * "text".
 */
export function inferredVideoMode(
  mode: VideoMode | undefined,
  references: readonly Pick<VideoReference, "role">[],
): VideoMode {
  const has = (role: string) => references.some((one) => one.role === role);
  if (mode) return mode;
  if (has("last_frame")) return "first-last-frame";
  if (has("first_frame")) return "first-frame";
  return references.length > 0 ? "reference" : "text";
}

/** The gateway's depends on the model. */
export function defaultVideoResolution(providerId: string, model = "wan3.0-video"): string {
  // An unknown model, or one without resolutions, gets 720p here.
  if (providerId === "velmora") return velmoraVideoProfile(model)?.resolutions[0] ?? "720p";
  return PROMPT_CORVANTA_VIDEO_PROVIDERS.find(({ id }) => id === providerId)?.defaultResolution ?? "2K";
}

/** A film that goes on from given material has the ratio of that material. */
function recoveredRatio(providerId: string, mode: VideoMode, ratio = "16:9"): string {
  // With "9:16", a first-frame film becomes adaptive, but keeps 9:16 with blueapi-seedance-20. A
  // text film keeps it too, except with tokenhub, where it becomes 16:9. A stored "adaptive" also
  // turns into 16:9 where the mode doesn't call for it.
  const beginsWithFrame = mode === "first-frame" || mode === "first-last-frame";
  const followsMaterial = mode === "edit" || mode === "extend";
  if (followsMaterial || (beginsWithFrame && providerId !== "blueapi-seedance-20")) return "adaptive";
  return providerId === "tokenhub" || ratio === "adaptive" ? "16:9" : ratio;
}

/**
 * Joins the lists in order of first appearance and takes a missing list as empty: a, b and b, c
 * give a, b, c.
 */
const unique = (...ids: (readonly string[] | undefined)[]): string[] => [...new Set(ids.flatMap((list) => list ?? []))];
