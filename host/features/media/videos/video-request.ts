// What is derived from a video request: its route, id, references, gallery item and snapshot.
import { randomUUID } from "node:crypto";
import { basename } from "node:path";
import {
  gatewayBilling,
  type VelmoraBilling,
  type VelmoraSupport,
  velmoraBillingContract,
} from "../../../../shared/account/media-billing.ts";
import { velmoraMediaModel } from "../../../../shared/account/media-models.ts";
import type {
  PromptCorvantaVideoJobSnapshot,
  PromptCorvantaVideoGenerationRequest as VideoRequest,
} from "../../../../shared/media/generation.ts";
import { isReferenceKind, KIND_OF_ROLE, type VideoReferenceFile } from "../../../../shared/media/reference-limits.ts";
import { isText } from "../../../../shared/rules.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import { statsOf } from "../../../core/path-identity.ts";
import type { VelmoraReference, VelmoraVideoInput } from "../../../velmora/media/media-input.ts";
import { validateVelmoraInput } from "../../../velmora/media/validate-input.ts";
import { validatePromptCorvantaVideoReference, validatePromptCorvantaVideoReferences } from "../reference-files.ts";

/**
 * One entry of a request's reference list, taken from the request type so that the two can't drift
 * apart.
 */
type Reference = NonNullable<VideoRequest["references"]>[number];

/**
 * Allows 8 to 128 characters: a lower-case letter or digit first, then 7 to 127 that may also be
 * hyphens. "video-job-two" passes, while "Video-job-two" fails on its capital and "video-1" on its
 * length of 7.
 */
const JOB_ID = /^[a-z0-9][a-z0-9-]{7,127}$/;

/** Also true for a request that names the gateway without its billing contract, which that route refuses. */
export const isForGateway = (request: VideoRequest): boolean =>
  velmoraBillingContract(request) === "velmora" || request.providerId === "velmora" || Boolean(request.model);

/** A new one in place of an id that is not valid. */
export function chooseVideoJobId({ jobId }: VideoRequest): string {
  // The id is tested and returned without its outer spaces. The generated one is 13 characters of
  // prefix and a lower-case UUID of 36, so its 49 characters pass the same pattern when it comes
  // back in a later request.
  return isText(jobId) && JOB_ID.test(jobId.trim()) ? jobId.trim() : `prompt-video-${randomUUID()}`;
}

/** Replacing a caller's id would make a repeated request pay again. */
export function gatewayJobId(request: VideoRequest): string {
  // The contract is checked before any id is chosen, so a request of the other route fails with
  // the billing code, whatever its id looks like.
  if (velmoraBillingContract(request) !== "velmora") throw new Error("invalid_velmora_billing_contract");
  const id = chooseVideoJobId(request);
  // A missing or blank id is no error and keeps the generated one. " video-job-two " equals its
  // trimmed form and passes, but "Video 1" was replaced by a random id one line earlier, so the
  // two differ and the request is refused.
  if (request.jobId?.trim() && request.jobId.trim() !== id) throw new Error("invalid_velmora_task_id");
  return id;
}

export const newVideoSessionId = (): string => `prompt-corvanta-video-job-${randomUUID()}`;

/**
 * The list wins over the older single path, even when it is empty, because only null or undefined
 * falls through. A lone path becomes a one-entry list with the role "reference_image", without a
 * look at the file.
 */
export function gatewayReferences({ references, referencePath }: VideoRequest): Reference[] {
  return references ?? (referencePath ? [{ path: referencePath, role: "reference_image" }] : []);
}

/** Fails with the user's text. */
export function relayReferences({ providerId, references, referencePath }: VideoRequest): VideoReferenceFile[] {
  // With a list present the older path is left out of the check, so a stale path can't make the
  // request fail.
  const older = validatePromptCorvantaVideoReference(references ? undefined : referencePath);
  // A reference that came from the older path passes the list check as well, so the provider's
  // rules for lists apply to both forms.
  const checked = validatePromptCorvantaVideoReferences(
    providerId,
    references ?? (older.reference ? [older.reference] : []),
  );
  // The older path's error goes first: without a reference from it, the list check has only seen
  // an empty list and can't tell what was wrong.
  const error = older.error ?? checked.error;
  if (error) throw new Error(error);
  return checked.references;
}

export function velmoraVideoInput(
  request: VideoRequest,
  references: VelmoraReference[],
  resumeOnly = false,
): VelmoraVideoInput {
  // A missing model or resolution becomes an empty string and a missing mode becomes "text", so
  // the checks below get a value in each case.
  const {
    providerId,
    model = "",
    prompt,
    ratio: aspectRatio,
    resolution = "",
    durationSeconds,
    mode = "text",
    generateAudio,
  } = request;
  // Stricter than isForGateway, where a single sign is enough: a request that has a model but
  // another provider is routed to the gateway and refused here.
  if (velmoraBillingContract(request) !== "velmora" || providerId !== "velmora")
    throw new Error("invalid_velmora_billing_contract");
  // An unknown model has no kind, so it is refused in the same way as a model of another kind.
  if (velmoraMediaModel(model)?.kind !== "video") throw new Error("invalid_velmora_video_model");
  const input = {
    model,
    prompt: prompt.trim(),
    aspectRatio,
    resolution,
    durationSeconds,
    mode,
    generateAudio,
    references,
  };
  // With resumeOnly just the detailed validation is skipped. The contract and the model are still
  // checked above.
  if (!resumeOnly) validateVelmoraInput(input, "video");
  return input;
}

export function velmoraVideoAttachments(
  references: Reference[],
  prepared: VelmoraReference[],
): PromptAttachmentSnapshot[] {
  // The two lists are paired by position: prepared needs an entry for each reference, in the same
  // order, or a file gets another one's type and size.
  return references.map(({ path }, index) => {
    const { mimeType, bytes } = prepared[index]!;
    const id = `prompt-corvanta-video-reference-${randomUUID()}`;
    // Anything that isn't an image counts as "file", so "video/mp4" does too.
    const kind = mimeType.startsWith("image/") ? "image" : "file";
    return { id, name: basename(path), path, kind, source: "picker", mimeType, size: bytes.length };
  });
}

export function queuedVideoItem(request: VideoRequest, jobId: string, sessionId: string): GalleryItem {
  const {
    providerId,
    model,
    prompt,
    ratio,
    durationSeconds,
    mode,
    resolution,
    generateAudio = null,
    inspiration = null,
  } = request;
  const isGateway = isForGateway(request);
  // For a relay request with just the older path, the validator decides the role. If it yields no
  // reference, gatewayReferences below supplies the path as "reference_image".
  const older =
    isGateway || request.references ? null : validatePromptCorvantaVideoReference(request.referencePath).reference;
  const references = (older ? [older] : gatewayReferences(request)).map(({ path, role }) => ({
    path,
    role,
    name: basename(path),
    kind: KIND_OF_ROLE[role],
  }));
  const [first] = references;
  // Spreading false adds nothing, so a relay item carries neither a model nor the billing fields.
  // Without references, the three fields of the first one are null.
  const promptCorvanta = {
    jobId,
    providerId,
    ...(isGateway && { model, ...gatewayBilling }),
    ratio,
    durationSeconds,
    mode,
    resolution,
    generateAudio,
    references,
    referencePath: first?.path ?? null,
    referenceName: first?.name ?? null,
    referenceKind: isGateway ? null : (first?.kind ?? null),
    inspiration,
  };
  // The path stays empty until there is a film, and videoSnapshot then reports no size.
  return { id: jobId, path: "", label: `${jobId}.mp4`, prompt, status: "queued", sessionId, promptCorvanta };
}

/**
 * Maps each gallery status to the job's word for it; "generating" becomes "running".
 */
const statusOfItem = { completed: "succeeded", failed: "failed", queued: "queued", generating: "running" } as const;

/** What the gallery item tells of its job. The time of creation is left to the queue, which knows it. */
export function videoSnapshot(request: VideoRequest, item: GalleryItem): PromptCorvantaVideoJobSnapshot {
  const { providerId, ratio, durationSeconds, mode, resolution, generateAudio = null } = request;
  // These come from the stored item, which may lack them, so both are checked below and replaced
  // by null if they don't fit.
  const { referenceKind, errorCode } = item.promptCorvanta ?? {};
  const artifactReady = item.status === "completed";
  // The MIME type depends on the status, but the size depends on the path: a completed item whose
  // file can't be found keeps "video/mp4" and has a null size.
  return {
    jobId: item.id,
    providerId,
    status: statusOfItem[item.status],
    ratio,
    durationSeconds,
    mode,
    resolution,
    generateAudio,
    referenceKind: isReferenceKind(referenceKind) ? referenceKind : null,
    artifactReady,
    outputMimeType: artifactReady ? "video/mp4" : null,
    outputSizeBytes: item.path ? (statsOf(item.path)?.size ?? null) : null,
    errorCode: isText(errorCode) ? errorCode : null,
    errorMessage: item.error ?? null,
    createdAtMs: 0,
    updatedAtMs: Date.now(),
  };
}

/**
 * Adds the model and what the item keeps of billing and support. The cast checks nothing at run
 * time, and an item without these fields leaves them undefined.
 */
export function velmoraVideoSnapshot(request: VideoRequest, item: GalleryItem): PromptCorvantaVideoJobSnapshot {
  const { billing, support } = (item.promptCorvanta ?? {}) as { billing?: VelmoraBilling; support?: VelmoraSupport };
  return { ...videoSnapshot(request, item), model: request.model, ...gatewayBilling, billing, support };
}
