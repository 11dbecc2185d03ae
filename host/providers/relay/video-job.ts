// The record of a video that the relay makes.
import { z } from "zod";
import { safeSupportId } from "../../../shared/account/support-id.ts";
import {
  supportsVideoDuration,
  VIDEO_MODES,
  VIDEO_PROVIDER_IDS,
  VIDEO_RATIOS,
} from "../../../shared/media/video-providers.ts";
import { count } from "../../../shared/schemas.ts";
import { parseProviderRequests } from "../../velmora/media/provider-diagnostics.ts";

const supportId = z
  .unknown()
  .optional()
  .transform((value) => safeSupportId(value) ?? null);

/** The providers' own ids and reports may be of any form: what is not fit to be kept is left out. */
export const RelayVideoJob = z
  .object({
    jobId: z.string().min(1),
    providerId: z.enum(VIDEO_PROVIDER_IDS),
    providerTaskId: supportId,
    providerRequestId: supportId,
    providerRequests: z.unknown().optional().transform(parseProviderRequests),
    mode: z
      .enum(VIDEO_MODES)
      .nullish()
      .transform((mode) => mode ?? undefined),
    status: z.enum(["creating", "submitted", "queued", "running", "succeeded", "failed", "cancelled"]),
    ratio: z.enum(VIDEO_RATIOS),
    durationSeconds: z.int(),
    referenceKind: z.enum(["image", "video", "audio"]).nullable(),
    artifactReady: z.boolean(),
    outputMimeType: z.string().nullable(),
    outputSizeBytes: count.nullable(),
    errorCode: z.string().nullable(),
    errorMessage: z.string().nullable(),
    createdAtMs: z.number().min(0),
    updatedAtMs: z.number().min(0),
  })
  .refine(({ providerId, durationSeconds }) => supportsVideoDuration(providerId, durationSeconds));
export type RelayVideoJob = z.infer<typeof RelayVideoJob>;
