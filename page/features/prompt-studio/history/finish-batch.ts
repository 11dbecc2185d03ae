import { messageTimeLabel } from "../../../../shared/text/time-labels.ts";
import { refreshPromptCorvantaCredits } from "../billing/balance.ts";
import { type ImageStudio, updateCreator } from "../studio/image-studio.ts";
import { batchIdOf } from "./collect-history.ts";
import { currentPromptCorvantaImageResultTarget } from "./open-result.ts";
import { refreshPromptCorvantaImageHistory } from "./refresh-history.ts";
import {
  hasEnded,
  type ImageBatch,
  promptCorvantaImageResultSourceFor,
  promptCorvantaImageResultTargetForBatch,
} from "./result-batches.ts";

/** After the last picture of a batch: its results get their line, and the balance and the history are read again. */
export async function finishPromptCorvantaImageBatch(studio: ImageStudio, batchId: string): Promise<void> {
  const account = studio.imageAccountGeneration;
  nameResults(studio, batchId);
  const sessionIds = new Set(
    studio.panelState.creator.results.flatMap((item) => (batchIdOf(item) === batchId ? (item.sessionId ?? []) : [])),
  );
  // The prices may have changed too. The studio says what is missing.
  const readings = [
    studio.options.imageBilling?.refresh(),
    ...[...sessionIds].map(studio.options.onGenerationComplete),
  ];
  await Promise.allSettled(readings);
  if (account !== studio.imageAccountGeneration) return;
  await Promise.all([
    refreshPromptCorvantaCredits(studio),
    refreshPromptCorvantaImageHistory(studio, { recover: false }),
  ]);
}

function nameResults(studio: ImageStudio, batchId: string): void {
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
