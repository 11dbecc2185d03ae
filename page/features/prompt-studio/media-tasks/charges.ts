// The gateway settles a charge some time after the result, and only the receipt hears of it.
import type { VelmoraBilling } from "../../../../shared/account/media-billing.ts";
import type { PromptCorvantaMediaTask } from "../../../../shared/media/generation.ts";

interface PaidItem {
  id: string;
  promptCorvanta?: { taskId?: string; jobId?: string; billing?: Partial<VelmoraBilling> };
}

export const hasOpenCharge = ({ promptCorvanta }: PaidItem): boolean =>
  promptCorvanta?.billing?.status === "pending" || promptCorvanta?.billing?.status === "unknown";

/** Returns the same item if its receipt knows nothing new. */
export function withSettledCharge<Item extends PaidItem>(
  receipts: readonly PromptCorvantaMediaTask[],
  item: Item,
): Item {
  if (!hasOpenCharge(item)) return item;
  const { taskId, jobId, billing: known } = item.promptCorvanta!;
  const billing = receipts.find(({ logicalTaskId }) => logicalTaskId === (jobId ?? taskId ?? item.id))?.billing;
  if (!billing || billing.status === known?.status) return item;
  return { ...item, promptCorvanta: { ...item.promptCorvanta, billing } };
}
