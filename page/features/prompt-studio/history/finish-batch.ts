import { refreshPromptCorvantaCredits } from "../billing/balance.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import { batchIdOf } from "./collect-history.ts";
import { refreshPromptCorvantaImageHistory } from "./refresh-history.ts";

/** After the last picture of a batch: the balance and the history are read again. */
export async function finishPromptCorvantaImageBatch(studio: ImageStudio, batchId: string): Promise<void> {
  const account = studio.imageAccountGeneration;
  const sessionIds = new Set(
    studio.panelState.creator.results.flatMap((item) => (batchIdOf(item) === batchId ? (item.sessionId ?? []) : [])),
  );
  // The prices may have changed too. The studio says what is missing.
  const readings = [studio.options.imageBilling?.renew(), ...[...sessionIds].map(studio.options.onGenerationComplete)];
  await Promise.allSettled(readings);
  if (account !== studio.imageAccountGeneration) return;
  await Promise.all([
    refreshPromptCorvantaCredits(studio),
    refreshPromptCorvantaImageHistory(studio, { recover: false }),
  ]);
}
