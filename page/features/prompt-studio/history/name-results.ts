import { messageTimeLabel } from "../../../../shared/text/time-labels.ts";
import { type ImageStudio, updateCreator } from "../studio/image-studio.ts";
import { batchIdOf } from "./collect-history.ts";
import { currentPromptCorvantaImageResultTarget } from "./open-result.ts";
import {
  hasEnded,
  type ImageBatch,
  promptCorvantaImageResultSourceFor,
  promptCorvantaImageResultTargetForBatch,
} from "./result-batches.ts";

/** Says above the results what they are, if they are exactly one finished batch. */
export function namePromptCorvantaImageResults(studio: ImageStudio, batchId: string): void {
  const { results } = studio.panelState.creator;
  if (results.length === 0 || !results.every((item) => hasEnded(item) && batchIdOf(item) === batchId)) return;
  const ids = new Set(results.map(({ sessionId }) => sessionId ?? ""));
  const batch: ImageBatch = {
    sessionId: ids.size === 1 ? [...ids][0] || null : null,
    batchId,
    entries: results.map((item, index) => ({
      id: item.id,
      sessionId: item.sessionId ?? "",
      threadTitle: "",
      timestampLabel: messageTimeLabel(),
      persistedItemIndex: index,
      item,
    })),
  };
  const target = promptCorvantaImageResultTargetForBatch(batch);
  const startedAt = studio.batchStarts.get(batchId);
  const attention = target && {
    kind: "prompt-image-terminal" as const,
    target,
    ...(startedAt !== undefined && { metadata: { elapsedMs: Date.now() - startedAt } }),
  };
  updateCreator(studio, { resultSource: promptCorvantaImageResultSourceFor(batch, attention ?? undefined) });
  studio.render(false);
  reportShownResult(studio);
}

/** Clears the notice of the batch that the user is looking at. Also for the moment in which the results come into sight. */
export function reportShownResult(studio: ImageStudio): void {
  const target = studio.page.whileShown().aborted ? null : currentPromptCorvantaImageResultTarget(studio);
  if (target) studio.options.onResultViewed(target);
}
