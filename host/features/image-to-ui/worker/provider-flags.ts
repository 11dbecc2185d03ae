/*
 * Maps an error event's account of the model service to a code for the job. The first match wins,
 * so the order is part of the result.
 */
import type { ImageToUiCode } from "../../../../shared/image-to-ui/jobs.ts";
import { mediaProviderFailure } from "../../../velmora/media/media-failure.ts";
import type { WorkerErrorEvent } from "./parse-event.ts";

/** What a failure of the model service means for the job; undefined if the service isn't to blame. */
export function providerFailureCode({
  reason,
  statusCode,
  providerCode,
}: Pick<WorkerErrorEvent, "reason" | "statusCode" | "providerCode">): ImageToUiCode | undefined {
  // Comes before the status is looked at, so a filtered answer with status 503 counts as blocked,
  // not as unavailable.
  if (reason === "Provider content filter") return "provider_blocked";
  if (providerCode === "stream_interrupted") return "provider_interrupted";
  if ((statusCode === 400 || statusCode === 404) && providerCode === "model_not_found") return "provider_invalid";
  if (statusCode === 429 && providerCode === "model_cooldown") return "provider_cooldown";
  if (statusCode === 401) return "provider_unauthorized";
  // Quota is tested ahead of the general category, so a 429 with "insufficient_quota" means unpaid
  // rather than a rate limit.
  if (statusCode === 402 || providerCode === "insufficient_quota") return "provider_unpaid";
  const category =
    statusCode === undefined
      ? undefined
      : mediaProviderFailure({ error: { code: providerCode } }, statusCode)?.category;
  return category === "unavailable" || category === "rate_limit" ? "provider_unavailable" : undefined;
}
