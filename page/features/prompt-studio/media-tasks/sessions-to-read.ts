// Which threads the studios look through for their generations, and how.
import type { RecentSessionSummary } from "../../../../shared/session/recent-session.ts";
import type { Session } from "../../../../shared/session/session.ts";

/** What the collections read of a thread. */
export type MediaSession = Pick<Session, "id" | "title" | "messages">;
export type SessionLoader<Loaded = MediaSession> = (sessionId: string) => Promise<Loaded | null>;
export type SessionSummary = Pick<RecentSessionSummary, "id" | "updatedAt">;

/** Every thread that the studios create begins with it. */
export const PROMPT_CORVANTA_SESSION_PREFIX = "prompt-corvanta-";

/**
 * What a history calls a generation: its thread's title. The studios name a thread after the first prompt in it, so there
 * each later attempt goes by its own. Only its first line counts: what a drama adds to its shots follows, in Chinese.
 */
export function titleInStudio(title: string, prompt: string | undefined): string {
  const prefix = "Prompt Corvanta · ";
  return title.startsWith(prefix) ? prompt?.trim().split("\n", 1)[0] || title.slice(prefix.length) : title;
}

/** How many threads a history reads at most. */
export const PROMPT_CORVANTA_SESSION_READ_CEILING = 60;
/** Other threads hold the generations of older versions and of the agent. */
const LEGACY_SCAN_LIMIT = 12;
const LEGACY_ONLY_WINDOW = 24;
const SESSION_READ_CONCURRENCY = 4;

export function promptCorvantaSessionIds(summaries: readonly { id: string }[]): string[] {
  const ids = summaries.map(({ id }) => id);
  const isOfStudio = (id: string) => id.startsWith(PROMPT_CORVANTA_SESSION_PREFIX);
  const ofStudio = ids.filter(isOfStudio);
  if (ofStudio.length === 0) return ids.slice(0, LEGACY_ONLY_WINDOW);
  return [...ofStudio, ...ids.filter((id) => !isOfStudio(id)).slice(0, LEGACY_SCAN_LIMIT)];
}

/** In the order of the ids; null for a thread that could not be read. */
export async function loadSessionsBounded<Loaded>(
  ids: readonly string[],
  loadSession: SessionLoader<Loaded>,
): Promise<(Loaded | null)[]> {
  const sessions: (Loaded | null)[] = [];
  for (let start = 0; start < ids.length; start += SESSION_READ_CONCURRENCY) {
    const round = ids.slice(start, start + SESSION_READ_CONCURRENCY);
    const settled = await Promise.allSettled(round.map(async (id) => loadSession(id)));
    sessions.push(...settled.map((read) => (read.status === "fulfilled" ? read.value : null)));
  }
  return sessions;
}
