// Pictures from the chat's own provider, made one after the other and shown in one gallery message.
import type { GalleryItem, MessageBlock } from "../../../../shared/session/message-block.ts";
import type { SessionMessage } from "../../../../shared/session/session.ts";
import { recordAssistantAnswer, recordedAnswers } from "../../../context/recording/continuation.ts";
import { nowIso } from "../../../core/clock.ts";
import { createMessage } from "../../../core/records/session-message.ts";
import { warnUnwritten } from "../../../core/storage/storage-failure.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { changeThread } from "../../../permissions/approvals/thread-updates.ts";
import { isInWork } from "../../../sessions/special-routes/lifecycle-event.ts";
import { availableSession } from "../../../sessions/state/live-session.ts";
import { mediaProjectPath } from "../gateway/execution-context.ts";
import { withMessage } from "../gateway/gallery-session.ts";
import { isOutcomeForModel, itemsAsTold, outcomeForModel, progressText } from "./progress-text.ts";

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

interface ShownGallery {
  turnMessageId: string | null;
  galleryId: string;
  items: GalleryItem[];
}

function shownGalleries(messages: readonly SessionMessage[]): ShownGallery[] {
  const galleries: ShownGallery[] = [];
  let turnMessageId: string | null = null;
  for (const { id, role, blocks = [] } of messages) {
    if (role === "user") turnMessageId = id;
    for (const block of id.startsWith("image-gallery-") ? blocks : []) {
      if (block.kind === "image_gallery")
        galleries.push({ turnMessageId, galleryId: block.galleryId, items: block.items });
    }
  }
  return galleries;
}

/** Brings the text above the item's gallery up to date with its items, and tells the model once all have ended. */
export function retellGallery(host: CorvantaBackendHost, sessionId: string, itemId: string): void {
  const { messages, workspacePath } = availableSession(host, sessionId);
  for (const { turnMessageId, galleryId, items } of shownGalleries(messages)) {
    if (!items.some((item) => item.id === itemId)) continue;
    putGalleryMessage(host, sessionId, galleryId, progressText(host.preferences.language, items, workspacePath), items);
    if (turnMessageId && !items.some(isInWork)) tellModel(host, sessionId, turnMessageId, items);
  }
}

/**
 * Ends the pictures in work as the model has been told of them. Its history is written at once, a gallery only with the
 * next save, which a kill right after the last picture prevents.
 */
export function endAsTold(host: CorvantaBackendHost, sessionId: string): void {
  const { messages, workspacePath } = availableSession(host, sessionId);
  const turns = Map.groupBy(shownGalleries(messages), ({ turnMessageId }) => turnMessageId);
  for (const [turnMessageId, galleries] of turns) {
    if (!turnMessageId || !galleries.some(({ items }) => items.some(isInWork))) continue;
    const outcomes = toldOutcomes(host, sessionId, turnMessageId);
    // A turn makes its galleries one after the other, and each has one outcome.
    for (const [index, { galleryId, items }] of galleries.entries()) {
      const told = items.some(isInWork) ? itemsAsTold(outcomes[index] ?? "", items) : null;
      if (!told) continue;
      putGalleryMessage(host, sessionId, galleryId, progressText(host.preferences.language, told, workspacePath), told);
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

function toldOutcomes(host: CorvantaBackendHost, sessionId: string, turnMessageId: string): string[] {
  try {
    return recordedAnswers(host, sessionId, turnMessageId).filter(isOutcomeForModel);
  } catch (error) {
    // The pictures must end all the same.
    warnUnwritten("The history could not tell what became of the pictures.", error);
    return [];
  }
}

/** The given folder, else the one that the studios use. */
export async function outputWorkspace(host: CorvantaBackendHost, preferred = ""): Promise<string> {
  return preferred.trim() || mediaProjectPath(host);
}
