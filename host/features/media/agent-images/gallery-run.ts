// Pictures from the chat's own provider, made one after the other and shown in one gallery message.
import type { GalleryItem, MessageBlock } from "../../../../shared/session/message-block.ts";
import { recordAssistantAnswer } from "../../../context/recording/continuation.ts";
import { nowIso } from "../../../core/clock.ts";
import { createMessage } from "../../../core/records/session-message.ts";
import { warnUnwritten } from "../../../core/storage/storage-failure.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { changeThread } from "../../../permissions/approvals/thread-updates.ts";
import { isInWork } from "../../../sessions/special-routes/lifecycle-event.ts";
import { availableSession } from "../../../sessions/state/live-session.ts";
import { mediaProjectPath } from "../gateway/execution-context.ts";
import { withMessage } from "../gateway/gallery-session.ts";
import { outcomeForModel, progressText } from "./progress-text.ts";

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

/** Brings the text above the item's gallery up to date with its items, and tells the model once all have ended. */
export function retellGallery(host: CorvantaBackendHost, sessionId: string, itemId: string): void {
  const { messages, workspacePath } = availableSession(host, sessionId);
  let turnMessageId: string | null = null;
  for (const { id, role, blocks = [] } of messages) {
    if (role === "user") turnMessageId = id;
    for (const block of id.startsWith("image-gallery-") ? blocks : []) {
      if (block.kind !== "image_gallery" || !block.items.some((item) => item.id === itemId)) continue;
      const text = progressText(host.preferences.language, block.items, workspacePath);
      putGalleryMessage(host, sessionId, block.galleryId, text, block.items);
      if (turnMessageId && !block.items.some(isInWork)) tellModel(host, sessionId, turnMessageId, block.items);
    }
  }
}

/** As a run does that ends by itself. */
function tellModel(host: CorvantaBackendHost, sessionId: string, turnMessageId: string, items: GalleryItem[]): void {
  try {
    recordAssistantAnswer(host, sessionId, turnMessageId, outcomeForModel(items));
  } catch (error) {
    // The other pictures must end all the same.
    warnUnwritten("The model could not be told what became of its pictures.", error);
  }
}

/** The given folder, else the one that the studios use. */
export async function outputWorkspace(host: CorvantaBackendHost, preferred = ""): Promise<string> {
  return preferred.trim() || mediaProjectPath(host);
}
