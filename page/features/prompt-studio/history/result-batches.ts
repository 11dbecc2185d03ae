/*
 * Groups history entries into batches and gives each batch an identity by which notices, stored
 * threads and shown results can be matched. Entries become batches, a batch or a list of live
 * items becomes a target, and targets are compared to decide whether a notice's metadata may
 * describe the batch. The line above the results is built from that metadata, with the batch's own
 * pictures filling in the counts. Nothing here changes the studio or its arguments.
 */
import type { TaskAttentionMetadata, TaskAttentionRecord } from "../../../../shared/attention/records.ts";
import type { ImageResultTarget } from "../studio/image-studio.ts";
import type { ImageHistoryEntry, ImageResultSource } from "../studio/panel-state.ts";
import type { ImageResultItem } from "../tasks/image-task.ts";
import { batchIdOf } from "./collect-history.ts";
import { t } from "./texts.ts";

/** The pictures of one order. */
export interface ImageBatch {
  /** Null if they lie in several threads. */
  sessionId: string | null;
  batchId: string;
  /** In the order in which they were ordered. */
  entries: ImageHistoryEntry[];
}

/** In the order of each batch's first entry. */
export function promptCorvantaImageHistoryBatches(entries: readonly ImageHistoryEntry[]): ImageBatch[] {
  // The grouping keeps the order in which batch ids first appear, so a list that is newest first
  // gives its newest batch first. Entries without a batch id share the key undefined and are
  // dropped.
  const byBatch = Map.groupBy(entries, ({ item }) => batchIdOf(item));
  byBatch.delete(undefined);
  return [...byBatch].map(([batchId, ofBatch]) => {
    // One thread gives its id; none or several give null.
    const [sessionId = null, ...others] = sessionsOf(ofBatch.map(itemInThread));
    return {
      sessionId: others.length > 0 ? null : sessionId,
      batchId: batchId!,
      entries: ofBatch.toSorted(byPosition),
    };
  });
}

const itemInThread = ({ item, sessionId }: ImageHistoryEntry): ImageResultItem => ({
  ...item,
  sessionId: item.sessionId ?? sessionId,
});

function byPosition(a: ImageHistoryEntry, b: ImageHistoryEntry): number {
  // Positions decide when both are known, and an entry without one goes last: positions 1, 0 and
  // none become 0, 1 and none. If neither has one, the place in the stored gallery decides, and
  // ties keep their given order.
  const [first, second] = [a, b].map(({ item }) => item.promptCorvanta?.batchItemIndex);
  if (first !== undefined && second !== undefined) return first - second;
  if (first === undefined && second === undefined) return (a.persistedItemIndex ?? 0) - (b.persistedItemIndex ?? 0);
  return first === undefined ? 1 : -1;
}

export const hasEnded = ({ status }: ImageResultItem): boolean => status === "completed" || status === "failed";

export const promptCorvantaImageBatchIsTerminal = ({ entries }: ImageBatch): boolean =>
  entries.every(({ item }) => hasEnded(item));

export const promptCorvantaImageResultTargetForBatch = ({
  sessionId,
  batchId,
  entries,
}: ImageBatch): ImageResultTarget | null =>
  targetOf(batchId, sessionId ? [sessionId] : sessionsOf(entries.map(itemInThread)));

/** Null until every picture of the batch has ended and has a thread. */
export function promptCorvantaImageResultTargetForLiveItems(
  items: readonly ImageResultItem[],
  batchId: string,
): ImageResultTarget | null {
  const ofBatch = items.filter((item) => batchIdOf(item) === batchId);
  // An empty selection passes this test, but then there is no thread and the target is null all
  // the same.
  if (!ofBatch.every((item) => hasEnded(item) && item.sessionId?.trim())) return null;
  // Sorted, so the target doesn't depend on the order of the results. The sort works on a new
  // array, not on the caller's items.
  return targetOf(batchId, sessionsOf(ofBatch).sort());
}

/**
 * Expects ids without duplicates, since the count picks the form: one thread goes into
 * `sessionId`, several go into `sessionIds` with `sessionId` null. No thread gives null.
 */
export function targetOf(batchId: string, sessionIds: readonly string[]): ImageResultTarget | null {
  const [sessionId, ...others] = sessionIds;
  if (!sessionId) return null;
  const kind = "prompt-image-result";
  return others.length === 0
    ? { kind, sessionId, batchId }
    : { kind, sessionId: null, sessionIds: [...sessionIds], batchId };
}

/**
 * Blank ids are left out, and each remaining id appears once, at the place where it first occurs.
 */
export const sessionsOf = (items: readonly ImageResultItem[]): string[] => [
  ...new Set(items.flatMap(({ sessionId }) => (sessionId?.trim() ? sessionId : []))),
];

export type ImageAttention = Pick<TaskAttentionRecord, "kind" | "target" | "metadata">;

export function promptCorvantaImageAttentionMatchesBatch(attention: ImageAttention, batch: ImageBatch): boolean {
  const own = promptCorvantaImageResultTargetForBatch(batch);
  const { kind, target } = attention;
  return (
    own !== null &&
    kind === "prompt-image-terminal" &&
    target.kind === "prompt-image-result" &&
    isSameTarget(own, target)
  );
}

export function isSameTarget(a: ImageResultTarget, b: ImageResultTarget): boolean {
  if (a.batchId !== b.batchId || a.sessionId !== b.sessionId) return false;
  // Equal ids that aren't null settle it; the lists are compared only when both targets span
  // several threads.
  if (a.sessionId !== null || b.sessionId !== null) return true;
  // Compared as sets, so [a, b] equals [b, a].
  const ids = new Set(a.sessionIds);
  return ids.size === new Set(b.sessionIds).size && b.sessionIds.every((id) => ids.has(id));
}

/** The notice of a batch knows how long it took and which model made it. */
export function promptCorvantaImageResultSourceFor(batch: ImageBatch, attention?: ImageAttention): ImageResultSource {
  const { sessionId, batchId, entries } = batch;
  // Metadata of a notice for another batch is ignored, as its numbers would describe other
  // pictures.
  const known: TaskAttentionMetadata =
    (attention && promptCorvantaImageAttentionMatchesBatch(attention, batch) && attention.metadata) || {};
  const countOf = (status: ImageResultItem["status"]) => entries.filter(({ item }) => item.status === status).length;
  // A count of 0 in the notice is kept; only a missing one is replaced by counting the entries.
  const succeeded = known.succeededCount ?? countOf("completed");
  const failed = known.failedCount ?? countOf("failed");
  // A function, so the text is put together when it is asked for, from the counts fixed here.
  // Parts that are missing or empty leave no separator behind.
  const provenance = () =>
    [
      t("lastOrder"),
      known.modelLabel?.trim(),
      entries[0]?.timestampLabel,
      known.elapsedMs === undefined ? "" : elapsedText(known.elapsedMs),
      failed > 0 ? t("partlyDone", { succeeded, failed }) : t("allDone", { succeeded }),
    ]
      .filter(Boolean)
      .join(" · ");
  return { sessionId, batchId, provenance };
}

/**
 * Whole seconds, rounded down: 125,000 ms give 2 minutes and 5 seconds.
 */
const elapsedText = (ms: number): string =>
  t("elapsed", { minutes: Math.floor(ms / 60_000), seconds: Math.floor((ms % 60_000) / 1000) });

/** The same picture in the same state. */
export const promptCorvantaImageTileIdentityMatches = (a: ImageResultItem, b: ImageResultItem): boolean =>
  a.id === b.id && a.status === b.status && a.path === b.path;
