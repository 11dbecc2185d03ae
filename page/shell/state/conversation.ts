import type { GalleryItem } from "../../../shared/session/message-block.ts";
import type { TurnInterruption } from "../../../shared/session/runtime-event.ts";
import type { TaskTimelineEntry } from "../../../shared/session/task-timeline.ts";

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
  imageLightbox: null as ImageLightbox | null,
  ...liveTailState(),
});

/** How far the progress shown above the composer has come: by turn, the floor of a website's chain by session. */
export const liveTailState = () => ({
  liveTailVisibleStartedAtByTurn: {} as Record<string, number>,
  liveTailLastPercentByTurn: {} as Record<string, number>,
  liveTailLastCountLabelByTurn: {} as Record<string, string>,
  /** When the wait for the first streamed frame began; "streaming" once one has come. */
  liveTailPreStreamSilenceStartedAtByTurn: {} as Record<string, number | "streaming">,
  liveTailWebsiteChainFloorBySession: {} as Record<string, number>,
  liveTailCompletedAtByTurn: {} as Record<string, number>,
});
