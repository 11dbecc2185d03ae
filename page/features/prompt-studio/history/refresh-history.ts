import { velmoraBillingContract } from "../../../../shared/account/media-billing.ts";
import type { PromptCorvantaMediaTask } from "../../../../shared/media/generation.ts";
import { withSettledCharge } from "../media-tasks/charges.ts";
import { type ImageStudio, updateCreator } from "../studio/image-studio.ts";
import type { ImageHistory, ImageHistoryEntry } from "../studio/panel-state.ts";
import type { ImageResultInfo } from "../tasks/image-task.ts";
import { IMAGE_HISTORY_LIMIT } from "./collect-history.ts";
import { restoreNewestPromptCorvantaImageBatchIfEligible } from "./restore-batch.ts";

/**
 * Brings the history up to date. Unless `recover` is false, a studio that shows nothing takes up the newest batch. Returns
 * what was read, or null if it failed or a later read has begun.
 */
export async function refreshPromptCorvantaImageHistory(
  studio: ImageStudio,
  { recover = true }: { recover?: boolean } = {},
): Promise<ImageHistoryEntry[] | null> {
  const sequence = ++studio.imageHistoryLoadSequence;
  const isLatest = () => sequence === studio.imageHistoryLoadSequence;
  updateHistory(studio, { status: "loading" });
  try {
    const [entries, receipts] = await Promise.all([
      studio.options.loadHistory(),
      // Without receipts nothing that was paid for is shown.
      studio.options.loadAccountTasks().catch(() => []),
    ]);
    if (!isLatest()) return null;
    const fresh = entries
      .filter((entry) => isVisibleTo(receipts, entry))
      .map((entry) => ({ ...entry, item: withSettledCharge(receipts, entry.item) }));
    const freshIds = new Set(fresh.map(({ id }) => id));
    const stale = studio.panelState.creator.history.entries.filter(
      (entry) => !freshIds.has(entry.id) && isVisibleTo(receipts, entry),
    );
    updateHistory(studio, { status: "ready", entries: [...fresh, ...stale].slice(0, IMAGE_HISTORY_LIMIT) });
    if (recover) restoreNewestPromptCorvantaImageBatchIfEligible(studio);
    return fresh;
  } catch (error) {
    if (!isLatest()) return null;
    console.warn("The image history could not be read:", error);
    updateHistory(studio, { status: "unavailable" });
    return null;
  }
}

export function updateHistory(studio: ImageStudio, changes: Partial<ImageHistory>): void {
  const { history } = studio.panelState.creator;
  updateCreator(studio, { history: { ...history, ...changes } });
  if (history.view === "history") studio.render(false);
}

/** A picture that the gateway was paid for is shown only to the account that holds its receipt. */
function isVisibleTo(receipts: readonly PromptCorvantaMediaTask[], { sessionId, item }: ImageHistoryEntry): boolean {
  const info = item.promptCorvanta;
  if (!info || !isMarkedByGateway(info)) return true;
  return (
    velmoraBillingContract(info) === "velmora" &&
    receipts.some(
      (receipt) =>
        receipt.kind === "image" &&
        receipt.sessionId === sessionId &&
        [info.taskId, item.id].includes(receipt.logicalTaskId),
    )
  );
}

const isMarkedByGateway = ({ billingMode, billingVersion, model, billing, support }: Partial<ImageResultInfo>) =>
  billingMode === "velmora" ||
  (billingVersion ?? null) !== null ||
  model?.endsWith("-c") ||
  billing?.source === "velmora" ||
  Boolean(support?.velmoraRequestId || support?.velmoraTaskId);
