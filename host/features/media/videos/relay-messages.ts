/*
 * Turns what is known of a failed relay video into one sentence for the user, and finds the id to
 * quote to support. Both look through the provider requests from the latest backwards, so a later
 * one outweighs an earlier one.
 */
import { safeSupportId } from "../../../../shared/account/support-id.ts";
import { mediaContentPolicyMessage } from "../../../../shared/media/content-policy.ts";
import { mediaProviderFailureMessage } from "../../../../shared/media/failure-category.ts";
import { mediaProviderFailure } from "../../../velmora/media/media-failure.ts";
import type { ProviderRequestRecord } from "../../../velmora/media/provider-diagnostics.ts";

interface RelayFailure {
  providerRequests: readonly ProviderRequestRecord[];
  upstreamStatus?: number;
  relayCode?: string;
}

const textByRelayCode = new Map([
  ["prompt_too_long", "视频 Prompt 过长，请缩短后重试"],
  ["insufficient_video_credits", "视频生成次数不足，请前往兑换。"],
  ["video_request_invalid", "视频生成参数或参考素材未被服务接受，请检查后重试。"],
]);

export function promptCorvantaVideoRelayErrorMessage({
  providerRequests,
  upstreamStatus,
  relayCode = "",
}: RelayFailure): string {
  const failure =
    providerRequests.findLast((request) => request.failure)?.failure ??
    (upstreamStatus === undefined ? undefined : mediaProviderFailure(undefined, upstreamStatus));
  if (failure?.category === "content_policy") return mediaContentPolicyMessage(failure.creditSettlementStatus);
  // An invalid request falls through, so that the relay's code can say more: "prompt_too_long"
  // names the length. An unknown or missing code ends in the general text.
  if (failure && failure.category !== "invalid_request") return mediaProviderFailureMessage(failure.category);
  return textByRelayCode.get(relayCode) ?? "视频生成服务暂不可用，请稍后重试。";
}

/** Of the last request that has one. An id in the body names the task more surely than one in a header. */
export function promptCorvantaProviderSupportId(requests: readonly ProviderRequestRecord[]): string | null {
  // Within a request, body ids come first, then `requestId`, then the rest. Body ids appear twice,
  // which is harmless, as the first acceptable id wins.
  const ids = requests
    .toReversed()
    .flatMap(({ requestId, requestIds }) => [
      ...requestIds.filter(({ source }) => source.startsWith("body.")).map(({ id }) => id),
      requestId,
      ...requestIds.map(({ id }) => id),
    ]);
  return ids.find((id) => safeSupportId(id)) ?? null;
}
