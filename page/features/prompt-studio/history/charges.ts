// The gateway settles a charge some time after the picture, and only the receipt hears of it at once.
import type { PromptCorvantaMediaTask } from "../../../../shared/media/generation.ts";
import { type ImageStudio, updateCreator } from "../studio/image-studio.ts";
import type { ImageResultItem } from "../tasks/image-task.ts";

/** Returns the same item if its receipt knows nothing new. */
export function withChargeOf(receipts: readonly PromptCorvantaMediaTask[], item: ImageResultItem): ImageResultItem {
  const { promptCorvanta: info } = item;
  if (!info?.billing || !isOpenCharge(item)) return item;
  const billing = receipts.find(({ logicalTaskId }) => logicalTaskId === (info.taskId ?? item.id))?.billing;
  if (!billing || billing.status === info.billing.status) return item;
  return { ...item, promptCorvanta: { ...info, billing } };
}

const isOpenCharge = ({ promptCorvanta }: ImageResultItem): boolean =>
  promptCorvanta?.billing?.status === "pending" || promptCorvanta?.billing?.status === "unknown";

/** For a poll while the results are in sight. */
export async function settleShownCharges(studio: ImageStudio): Promise<void> {
  if (!studio.panelState.creator.results.some(isOpenCharge)) return;
  const receipts = await studio.options.loadAccountTasks();
  const { results } = studio.panelState.creator;
  const settled = results.map((item) => withChargeOf(receipts, item));
  if (settled.every((item, index) => item === results[index])) return;
  updateCreator(studio, { results: settled });
  studio.render(false);
}
