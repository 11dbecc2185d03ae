// Pictures from the chat's own provider, made one after the other and shown in one gallery message.
import type { GalleryItem, MessageBlock } from "../../../../shared/session/message-block.ts";
import { nowIso } from "../../../core/clock.ts";
import { createMessage } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { changeThread } from "../../../permissions/approvals/thread-updates.ts";
import { availableSession } from "../../../sessions/state/live-session.ts";
import { mediaProjectPath } from "../gateway/execution-context.ts";
import { withMessage } from "../gateway/gallery-session.ts";
import { progressText } from "./progress-text.ts";

export interface GalleryRun {
  sessionId: string;
  galleryId: string;
  turnMessageId: string | null;
}

/** Writes the gallery into the thread as it is now, and tells the page. */
export function showGallery(host: CorvantaBackendHost, run: GalleryRun, content: string, items: GalleryItem[]): void {
  const { sessionId, galleryId, turnMessageId } = run;
  if (host.disposed || !host.sessions.has(sessionId)) return;
  putGalleryMessage(host, sessionId, galleryId, content, items);
  host.emitImageGalleryDelta(sessionId, { turnMessageId, galleryId, content, items });
}

export function putGalleryMessage(
  host: CorvantaBackendHost,
  sessionId: string,
  galleryId: string,
  content: string,
  items: GalleryItem[],
  title = "Corvanta",
): void {
  const messages = host.sessions.get(sessionId)?.messages;
  if (!messages) return;
  // The page derives the same id from a delta.
  const id = `image-gallery-${galleryId}`;
  const blocks: MessageBlock[] = [
    { kind: "markdown", text: content },
    { kind: "image_gallery", galleryId, items },
  ];
  const shown = messages.find((message) => message.id === id) ?? createMessage("assistant", title, content);
  changeThread(host, sessionId, { messages: withMessage(messages, { ...shown, id, content, blocks }) });
  host.upsertRecentSession(host.sessions.get(sessionId)!, nowIso());
  host.schedulePersist();
}

/** Brings the text above the item's gallery up to date with its items. */
export function retellGallery(host: CorvantaBackendHost, sessionId: string, itemId: string): void {
  const { messages, workspacePath } = availableSession(host, sessionId);
  for (const block of messages.flatMap(({ id, blocks = [] }) => (id.startsWith("image-gallery-") ? blocks : []))) {
    if (block.kind !== "image_gallery" || !block.items.some(({ id }) => id === itemId)) continue;
    const text = progressText(host.preferences.language, block.items, workspacePath);
    putGalleryMessage(host, sessionId, block.galleryId, text, block.items);
  }
}

/** The given folder, else the one that the studios use. */
export async function outputWorkspace(host: CorvantaBackendHost, preferred = ""): Promise<string> {
  return preferred.trim() || mediaProjectPath(host);
}
