// Finds the studio's earlier pictures in the galleries of the threads.
import type { RecentSessionSummary } from "../../../../shared/session/recent-session.ts";
import {
  loadSessionsBounded,
  type MediaSession,
  PROMPT_CORVANTA_SESSION_READ_CEILING,
  promptCorvantaSessionIds,
  type SessionLoader,
} from "../media-tasks/sessions-to-read.ts";
import type { ImageHistoryEntry } from "../studio/panel-state.ts";
import type { ImageResultItem } from "../tasks/image-task.ts";

/**
 * The default number of entries taken from the threads, and the length to which the refresh cuts
 * its merged list.
 */
export const IMAGE_HISTORY_LIMIT = 40;

/**
 * Newest first within a thread. A batch has a thread for each of its pictures, so one that was begun is completed beyond
 * the limit.
 */
export async function collectPromptCorvantaImageHistory(
  summaries: readonly Pick<RecentSessionSummary, "id" | "title">[],
  loadSession: SessionLoader,
  maximumSessions = PROMPT_CORVANTA_SESSION_READ_CEILING,
  maximumEntries = IMAGE_HISTORY_LIMIT,
): Promise<ImageHistoryEntry[]> {
  const titles = new Map(summaries.map(({ id, title }) => [id, title]));
  const ids = promptCorvantaSessionIds(summaries).slice(0, maximumSessions);
  const taken: ImageHistoryEntry[] = [];
  const batches = new Set<string>();
  for (const session of await loadSessionsBounded(ids, loadSession)) {
    const title = session && titles.get(session.id);
    // A thread that couldn't be loaded, or whose id isn't among the summaries, is passed over. An
    // empty title still counts, so the test is for null and undefined and not for a falsy value.
    if (title === null || title === undefined) continue;
    for (const entry of collectPromptCorvantaImageHistoryForSession({ ...session!, title })) {
      const batchId = batchIdOf(entry.item);
      // Passes over the entry and goes on, because a later thread may still hold a picture of a
      // batch that was begun. A picture without a batch id can't get in once the list is full.
      if (taken.length >= maximumEntries && !(batchId && batches.has(batchId))) continue;
      taken.push(entry);
      if (batchId) batches.add(batchId);
    }
  }
  return taken;
}

export function collectPromptCorvantaImageHistoryForSession({
  id: sessionId,
  title: threadTitle,
  messages,
}: MediaSession): ImageHistoryEntry[] {
  // Messages, blocks and items are each reversed, since a single reversal would leave the pictures
  // within a gallery oldest first.
  return messages.toReversed().flatMap(({ timestampLabel, blocks = [] }) =>
    blocks
      .toReversed()
      .flatMap((block) => (block.kind === "image_gallery" ? itemsOf(block.items) : []))
      .map(({ item, index }) => ({
        id: `${sessionId}:${batchIdOf(item) ?? ""}:${item.id}`,
        sessionId,
        threadTitle,
        timestampLabel,
        persistedItemIndex: index,
        item: { ...item, sessionId: item.sessionId ?? sessionId },
      })),
  );
}

/**
 * The index is taken before the filter, so it stays the place in the stored gallery: of [other, A,
 * B], B comes first with 2, then A with 1.
 */
const itemsOf = (items: readonly ImageResultItem[]) =>
  items
    .map((item, index) => ({ item, index }))
    .filter(({ item }) => item.promptCorvanta)
    .toReversed();

/**
 * An empty batch id becomes undefined, so such pictures are never grouped as one batch.
 */
export const batchIdOf = ({ promptCorvanta }: ImageResultItem): string | undefined =>
  promptCorvanta?.batchId || undefined;
