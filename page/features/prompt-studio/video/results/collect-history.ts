// Finds the studio's earlier films in the galleries of the threads.
import type { SessionMessage } from "../../../../../shared/session/session.ts";
import {
  loadSessionsBounded,
  type MediaSession,
  PROMPT_CORVANTA_SESSION_READ_CEILING,
  promptCorvantaSessionIds,
  type SessionLoader,
} from "../../media-tasks/sessions-to-read.ts";
import type { PromptCorvantaVideoGalleryItem, PromptCorvantaVideoHistoryEntry } from "../video-records.ts";

/**
 * Counts films, not threads: one thread may hold several.
 */
export const HISTORY_LIMIT = 40;

/** In the order of the threads; newest first within one. A thread that can't be read is left out. */
export async function collectPromptCorvantaVideoHistory(
  summaries: readonly { id: string; title: string }[],
  loadSession: SessionLoader,
  sessionLimit = PROMPT_CORVANTA_SESSION_READ_CEILING,
  entryLimit = HISTORY_LIMIT,
): Promise<PromptCorvantaVideoHistoryEntry[]> {
  const titles = new Map(summaries.map(({ id, title }) => [id, title]));
  // Cut before loading, so at most sessionLimit threads are read however long the list is.
  const ids = promptCorvantaSessionIds(summaries).slice(0, sessionLimit);
  const entries: PromptCorvantaVideoHistoryEntry[] = [];
  for (const session of await loadSessionsBounded(ids, loadSession)) {
    // A failed read gives null and an id that isn't in the summaries gives undefined; both are
    // skipped. An empty title is neither, so that thread stays.
    const title = session && titles.get(session.id);
    if (title === null || title === undefined) continue;
    entries.push(...collectPromptCorvantaVideoHistoryForSession({ ...session!, title }));
    // The threads have been loaded by now, so stopping spares only the collecting. With 30 films
    // in the first thread and 25 in the second, the loop ends at 55 and the slice below returns
    // 40.
    if (entries.length >= entryLimit) break;
  }
  return entries.slice(0, entryLimit);
}

/** Newest first. */
export function collectPromptCorvantaVideoHistoryForSession({
  id: sessionId,
  title: threadTitle,
  messages,
}: MediaSession): PromptCorvantaVideoHistoryEntry[] {
  // toReversed copies, so the session's own messages keep their order.
  return messages.toReversed().flatMap((message) =>
    studioItems(message).map((item) => ({
      id: `${sessionId}:${item.id}`,
      sessionId,
      threadTitle,
      timestampLabel: message.timestampLabel,
      item: { ...item, sessionId: item.sessionId ?? sessionId },
    })),
  );
}

/** Newest first. */
function studioItems({ blocks = [] }: SessionMessage): PromptCorvantaVideoGalleryItem[] {
  // Blocks and items are both turned round: blocks [a, b] and [c] give c, b, a. Items without
  // promptCorvanta are dropped.
  const galleries = blocks.toReversed().filter((block) => block.kind === "video_gallery");
  return galleries.flatMap(({ items }) => items.toReversed()).filter((item) => item.promptCorvanta);
}
