import type { GalleryItem } from "../../../shared/session/message-block.ts";
import type { TurnInterruption } from "../../../shared/session/progress/runtime-event.ts";
import type { TaskTimelineEntry } from "../../../shared/session/progress/task-timeline.ts";
import { liveTailRecords } from "../../runtime/live/live-tail-records.ts";

/** A text that the model is writing. */
export interface StreamingAnswer {
  turnMessageId: string;
  phase: "reasoning" | "answer";
  text: string;
  done: boolean;
  /** Milliseconds since the epoch. */
  startedAt: number;
  /** Known once the host has stored the message. */
  messageId?: string;
}

export interface ImageLightbox {
  galleryId: string;
  index: number;
  zoom: "fit" | number;
  items?: GalleryItem[];
}

/** What the viewed thread's conversation shows beside its messages. */
export const conversationState = () => ({
  /** Only entries that the user may see; mirrored into the session. */
  taskTimeline: [] as TaskTimelineEntry[],
  /** By stream. */
  streamingAnswers: {} as Record<string, StreamingAnswer>,
  interruptions: [] as TurnInterruption[],
  expandedThreadTurnId: null as string | null,
  expandedThreadCommandId: null as string | null,
  taskDockCollapsed: false,
  /** The open rows, groups and disclosures of the feed. */
  expandedThreadEvidenceIds: new Set<string>(),
  /** By gallery: its first item in view. */
  imageGalleryView: {} as Record<string, { startIndex: number }>,
  imageLightbox: null as ImageLightbox | null,
  ...liveTailRecords(),
});
