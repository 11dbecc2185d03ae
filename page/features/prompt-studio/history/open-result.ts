// Leads from a notice, or from a row of the task centre, to the batch that it tells of.

import type { Session } from "../../../../shared/session/session.ts";
import { TaskAttentionTargetMissingError } from "../../../approvals/attention/attention-controller.ts";
import { type ImageResultTarget, type ImageStudio, updateCreator } from "../studio/image-studio.ts";
import { batchIdOf, collectPromptCorvantaImageHistoryForSession } from "./collect-history.ts";
import {
  itemsOf,
  promptCorvantaImageWorkIsActive,
  reportViewed,
  restorePromptCorvantaImageBatch,
} from "./restore-batch.ts";
import {
  hasEnded,
  type ImageAttention,
  type ImageBatch,
  promptCorvantaImageAttentionMatchesBatch,
  promptCorvantaImageBatchIsTerminal,
  promptCorvantaImageHistoryBatches,
  promptCorvantaImageResultSourceFor,
  promptCorvantaImageResultTargetForLiveItems,
  promptCorvantaImageTileIdentityMatches,
  sessionsOf,
  targetOf,
} from "./result-batches.ts";

/**
 * Resolves to true when the batch is on screen, and to false when it can't be shown now: running work, for one, is never
 * replaced. Rejects with `TaskAttentionTargetMissingError` when its threads or pictures are gone.
 */
export async function openPromptCorvantaImageResult(
  studio: ImageStudio,
  target: ImageResultTarget,
  attention?: ImageAttention,
): Promise<boolean> {
  const sequence = ++studio.promptCorvantaImageExactOpenSequence;
  const mayOpen = () =>
    sequence === studio.promptCorvantaImageExactOpenSequence && !promptCorvantaImageWorkIsActive(studio);
  const sessionIds = target.sessionId === null ? target.sessionIds : [target.sessionId];
  if (!mayOpen() || sessionIds.length === 0 || new Set(sessionIds).size < sessionIds.length) return false;

  const sessions = await Promise.all(sessionIds.map((id) => studio.options.loadSession(id))).catch(() => null);
  if (!sessions || !mayOpen()) return false;
  const entries = sessions.flatMap((session) => collectPromptCorvantaImageHistoryForSession(present(session)));
  if (sessions.some((session, index) => session?.id !== sessionIds[index])) return false;
  if (!entries.some(({ item }) => batchIdOf(item) === target.batchId)) throw new TaskAttentionTargetMissingError();

  const [batch, ...others] = promptCorvantaImageHistoryBatches(entries).filter(
    ({ batchId, sessionId }) =>
      batchId === target.batchId && (target.sessionId === null || sessionId === target.sessionId),
  );
  if (!batch || others.length > 0 || !promptCorvantaImageBatchIsTerminal(batch)) return false;
  if (currentExactTerminalImageBatchIsOpen(studio, batch)) refreshShown(studio, batch, attention);
  else restorePromptCorvantaImageBatch(studio, batch, attention);
  return true;
}

function present(session: Session | null): Session {
  if (!session) throw new TaskAttentionTargetMissingError();
  return session;
}

/** The line above the pictures may know more now, and a charge may have been settled. */
function refreshShown(studio: ImageStudio, batch: ImageBatch, attention?: ImageAttention): void {
  updateCreator(studio, {
    results: itemsOf(batch),
    ...(attention &&
      promptCorvantaImageAttentionMatchesBatch(attention, batch) && {
        resultSource: promptCorvantaImageResultSourceFor(batch, attention),
      }),
  });
  studio.render(false);
  reportViewed(studio, batch);
}

/** Whether the current results are this batch, picture by picture. */
export function currentExactTerminalImageBatchIsOpen({ panelState }: ImageStudio, batch: ImageBatch): boolean {
  const { history, resultSource, results } = panelState.creator;
  return (
    panelState.activeView === "creator" &&
    history.view === "current" &&
    resultSource?.batchId === batch.batchId &&
    resultSource.sessionId === batch.sessionId &&
    results.length === batch.entries.length &&
    batch.entries.every(({ item }, index) => promptCorvantaImageTileIdentityMatches(item, results[index]!))
  );
}

/** The batch that the current results show, so that its notice can be cleared. */
export function currentPromptCorvantaImageResultTarget({ panelState }: ImageStudio): ImageResultTarget | null {
  const { history, resultSource: source, results } = panelState.creator;
  if (history.view !== "current" || results.length === 0) return null;
  if (!source) {
    const batchId = results.map(batchIdOf).findLast(Boolean);
    return batchId ? promptCorvantaImageResultTargetForLiveItems(results, batchId) : null;
  }
  if (!results.every((item) => hasEnded(item) && batchIdOf(item) === source.batchId)) return null;
  return targetOf(source.batchId, source.sessionId ? [source.sessionId] : sessionsOf(results));
}

/** Whether the user is looking at exactly this finished batch. */
export function isExactPromptCorvantaImageResultOpen(studio: ImageStudio, target: ImageResultTarget): boolean {
  const { activeView, creator } = studio.panelState;
  return (
    activeView === "creator" &&
    !studio.page.whileShown().aborted &&
    creator.resultSource?.batchId === target.batchId &&
    (target.sessionId === null || creator.resultSource.sessionId === target.sessionId) &&
    currentPromptCorvantaImageResultTarget(studio) !== null
  );
}
