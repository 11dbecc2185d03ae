import type { Session } from "../../../../shared/session/session.ts";
import type { PromptCorvantaMediaAccountAccess } from "../account/media-account.ts";
import type { MediaSession, SessionLoader, SessionSummary } from "./sessions-to-read.ts";

interface Kept {
  /** The account and the state of the thread in which it was read. */
  version: string;
  reading: Promise<MediaSession | null>;
}

/**
 * Reads what the account's threads hold of generations, for the collections that ask for all of them again and again. A
 * thread is read anew only when it has changed, or while something in it is being made.
 */
export function createMediaSessionReader(
  account: Pick<PromptCorvantaMediaAccountAccess, "epoch" | "sessions">,
  recentThreads: () => readonly SessionSummary[],
): SessionLoader {
  const kept = new Map<string, Kept>();

  async function read(id: string, forget: () => void): Promise<MediaSession | null> {
    try {
      const [session] = await account.sessions([id]);
      const media = session ? galleriesOf(session) : null;
      if (!media || hasOpenWork(media)) forget();
      return media;
    } catch (error) {
      forget();
      throw error;
    }
  }

  return (id) => {
    const updatedAt = recentThreads().find((thread) => thread.id === id)?.updatedAt;
    const version = `${account.epoch()} ${updatedAt}`;
    const earlier = kept.get(id);
    if (earlier?.version === version) return earlier.reading;
    const own: Kept = { version, reading: Promise.resolve(null) };
    kept.set(id, own);
    own.reading = read(id, () => {
      if (kept.get(id) === own) kept.delete(id);
    });
    return own.reading;
  };
}

/** A chat can be long, and only its galleries are kept. */
const galleriesOf = ({ id, title, messages }: Session): MediaSession => ({
  id,
  title,
  messages: messages.flatMap((message) => {
    const blocks = message.blocks?.filter(({ kind }) => kind === "image_gallery" || kind === "video_gallery") ?? [];
    return blocks.length > 0 ? [{ ...message, content: "", blocks }] : [];
  }),
});

const hasOpenWork = ({ messages }: MediaSession): boolean =>
  messages
    .flatMap(({ blocks = [] }) => blocks)
    .some(
      (block) => "items" in block && block.items.some(({ status }) => status === "queued" || status === "generating"),
    );
