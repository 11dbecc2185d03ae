// The record of a video that the relay makes.
import { z } from "zod";
import { safeSupportId } from "../../../shared/account/support-id.ts";
import { count } from "../../../shared/rules.ts";
import { parseProviderRequests } from "../../velmora/media/provider-diagnostics.ts";

/** The seconds that each provider's videos can have; -1 leaves them to the provider. */
const acceptedDurations = {
  qianfan: between(4, 15),
  tokenhub: (seconds: number) => seconds === 4 || seconds === 15,
  "minimax-official": between(4, 15),
  "seedance-official": openOrBetween(4, 30),
  "blueapi-seedance-20": between(1, 15),
  "blueapi-seedance-25": openOrBetween(4, 30),
  "wan-international": openOrBetween(2, 30),
  "tokendance-seedance-25": openOrBetween(4, 30),
  "tokendance-seedance-20": between(4, 15),
  "tokendance-seedance-20-fast": between(4, 15),
};
export type RelayVideoProviderId = keyof typeof acceptedDurations;

const supportId = z
  .unknown()
  .optional()
  .transform((value) => safeSupportId(value) ?? null);

/** The providers' own ids and reports may be of any form: what is not fit to be kept is left out. */
export const RelayVideoJob = z
  .object({
    jobId: z.string().min(1),
    providerId: z.enum(Object.keys(acceptedDurations) as RelayVideoProviderId[]),
    providerTaskId: supportId,
    providerRequestId: supportId,
    providerRequests: z.unknown().optional().transform(parseProviderRequests),
    mode: z
      .enum(["text", "first-frame", "first-last-frame", "reference", "edit", "extend"])
      .nullish()
      .transform((mode) => mode ?? undefined),
    status: z.enum(["creating", "submitted", "queued", "running", "succeeded", "failed", "cancelled"]),
    ratio: z.enum(["adaptive", "21:9", "16:9", "4:3", "1:1", "3:4", "9:16"]),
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
  .refine(({ providerId, durationSeconds }) => acceptedDurations[providerId](durationSeconds));
export type RelayVideoJob = z.infer<typeof RelayVideoJob>;

function between(least: number, most: number) {
  return (seconds: number) => seconds >= least && seconds <= most;
}

function openOrBetween(least: number, most: number) {
  return (seconds: number) => seconds === -1 || between(least, most)(seconds);
}
