import type { DramaDeliveryHistoryEntry } from "../../../../shared/drama/delivery-records.ts";

/** At most one entry for each delivery. A newer one takes the place of the older. */
export function mergedHistory(
  stored: readonly DramaDeliveryHistoryEntry[] = [],
  added: readonly DramaDeliveryHistoryEntry[] = [],
): DramaDeliveryHistoryEntry[] {
  const entries = new Map([...stored, ...added].map((entry) => [entry.delivery.id, entry]));
  return [...entries.values()];
}
