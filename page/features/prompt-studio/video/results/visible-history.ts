// A result that the gateway was paid for is shown only to the account that holds its receipt.
import { velmoraBillingContract } from "../../../../../shared/account/media-billing.ts";
import type { PromptCorvantaMediaTask } from "../../../../../shared/media/generation.ts";
import type { PromptCorvantaGalleryInfo, PromptCorvantaVideoHistoryEntry } from "../video-records.ts";
import { HISTORY_LIMIT } from "./collect-history.ts";

/**
 * Unmarked entries need no receipt. A marked one needs both a valid billing contract and a video
 * receipt of the same thread and job; a receipt for another thread doesn't count.
 */
export function isVisibleTo(
  receipts: readonly PromptCorvantaMediaTask[],
  { sessionId, item }: PromptCorvantaVideoHistoryEntry,
): boolean {
  const info = item.promptCorvanta ?? {};
  if (!isMarkedByGateway(info)) return true;
  return (
    velmoraBillingContract(info) === "velmora" &&
    receipts.some(
      (receipt) => receipt.kind === "video" && receipt.sessionId === sessionId && receipt.logicalTaskId === info.jobId,
    )
  );
}

/**
 * One mark is enough. A record with only some of its billing members therefore still has to pass
 * the contract and receipt checks.
 */
function isMarkedByGateway(info: PromptCorvantaGalleryInfo): boolean {
  return (
    info.providerId === "velmora" ||
    isPresent(info.model) ||
    info.billingMode === "velmora" ||
    isPresent(info.billingVersion) ||
    info.billing?.source === "velmora" ||
    Boolean(info.support?.velmoraRequestId || info.support?.velmoraTaskId)
  );
}

/**
 * Zero and an empty string count as present, unlike in a truth test.
 */
const isPresent = (value: unknown) => value !== undefined && value !== null;

/** The entries just read, then those from earlier reads that the account may still see. */
export function mergeHistory(
  fresh: readonly PromptCorvantaVideoHistoryEntry[],
  listed: readonly PromptCorvantaVideoHistoryEntry[],
  receipts: readonly PromptCorvantaMediaTask[],
): PromptCorvantaVideoHistoryEntry[] {
  // An entry read again replaces its earlier copy, so no ID from the new read is listed twice.
  const freshIds = new Set(fresh.map(({ id }) => id));
  const earlier = listed.filter((entry) => !freshIds.has(entry.id) && isVisibleTo(receipts, entry));
  // The limit cuts from the end, so earlier entries give way first.
  return [...fresh, ...earlier].slice(0, HISTORY_LIMIT);
}
