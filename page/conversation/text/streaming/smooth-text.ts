// Text arrives in deltas of uneven size; here its visible part grows at an even pace.
import type { TaskTimelineEntry } from "../../../../shared/session/progress/task-timeline.ts";
import { graphemesOf } from "./graphemes.ts";
import { motionReduced } from "./reduced-motion.ts";

/**
 * `batch` characters appear every 300 ms / `speed`, one after the other within 0.72 × `duration` / `speed`. Those two
 * times are alike, so that the last of a batch comes just before the first of the next. More appear at once when the
 * text runs ahead of its visible part.
 */
export const STREAM_TEXT_MOTION = { speed: 4, batch: 30, duration: 416 };

const interval = 300 / STREAM_TEXT_MOTION.speed;
const firstPaintDelay = 280;
/** What is still hidden shows in so many batches if no more arrives. */
const catchUpBatches = { growing: 12, done: 6 };

/** Told the visible part of a text after each growth, and whether that is the whole of a finished text. */
export type PaintText = (key: string, visible: string, complete: boolean) => void;

export interface SmoothTextStream {
  /** Names the session on screen; another one drops every text. */
  session(id: string): void;
  /** Takes the text received so far and returns its visible part. */
  text(key: string, source: string, done: boolean): string;
  /** Whether the text has changed other than by growing; returns true once for each such change. */
  revised(key: string): boolean;
  pending(key: string): boolean;
  /** Stops a text where it stands; an unknown one is shown whole as given. */
  freeze(key: string, source: string): boolean;
  resume(key: string): boolean;
  /** Shows a text whole from now on. */
  settle(key: string): boolean;
  /** Lets a text that had ended grow on from what is shown of it. */
  reopen(key: string, shown: string): void;
  discard(key: string): void;
}

interface PacedText {
  source: string;
  /** The length of the visible part; always between two characters as people count them. */
  visible: number;
  done: boolean;
  revised: boolean;
  settled: boolean;
  frozen: boolean;
  lastPaint: number;
}

export function createSmoothTextStream(paint: PaintText): SmoothTextStream {
  const texts = new Map<string, PacedText>();
  let currentSession: string | undefined;
  let requested: number | undefined;

  const requestFrame = () => {
    requested ??= requestAnimationFrame(grow);
  };

  function grow(now: number): void {
    requested = undefined;
    let unfinished = false;
    for (const [key, text] of texts) {
      if (!isPending(text)) continue;
      const end = nextEnd(text, now - text.lastPaint);
      if (end !== undefined) {
        text.visible = end;
        text.lastPaint = performance.now();
        paint(key, text.source.slice(0, end), text.done && end === text.source.length);
      }
      unfinished ||= isPending(text);
    }
    if (unfinished) requestFrame();
  }

  return {
    session(id) {
      if (id === currentSession) return;
      currentSession = id;
      texts.clear();
      if (requested !== undefined) cancelAnimationFrame(requested);
      requested = undefined;
    },
    text(key, source, done) {
      const text = texts.get(key) ?? (done ? undefined : newText({}));
      if (!text) return source;
      texts.set(key, text);
      if (text.frozen || (text.done && !done)) return visiblePart(text);
      if (source !== text.source) {
        text.revised = !source.startsWith(visiblePart(text)) || (text.done && text.visible === text.source.length);
        text.source = source;
        if (text.revised) text.visible = source.length;
      }
      text.done = done;
      if (text.settled || document.hidden || motionReduced()) text.visible = source.length;
      if (isPending(text)) requestFrame();
      return visiblePart(text);
    },
    revised(key) {
      const text = texts.get(key);
      const revised = text?.revised === true;
      if (text) text.revised = false;
      return revised;
    },
    pending(key) {
      const text = texts.get(key);
      return text !== undefined && isPending(text);
    },
    freeze(key, source) {
      const text = texts.get(key);
      if (text?.frozen) return false;
      if (text) text.frozen = true;
      else texts.set(key, newText({ source, visible: source.length, done: true, frozen: true }));
      return true;
    },
    resume(key) {
      const text = texts.get(key);
      if (!text?.frozen) return false;
      text.frozen = false;
      if (isPending(text)) requestFrame();
      return true;
    },
    settle(key) {
      const text = texts.get(key) ?? newText({});
      if (text.frozen || text.settled) return false;
      texts.set(key, text);
      text.settled = true;
      text.visible = text.source.length;
      return true;
    },
    reopen: (key, shown) => void texts.set(key, newText({ source: shown, visible: shown.length })),
    discard: (key) => void texts.delete(key),
  };
}

function newText(given: Partial<PacedText>): PacedText {
  const fresh = { source: "", visible: 0, done: false, revised: false, settled: false, frozen: false };
  return { ...fresh, lastPaint: performance.now(), ...given };
}

const visiblePart = (text: PacedText) => text.source.slice(0, text.visible);
const isPending = (text: PacedText) => !text.frozen && text.visible < text.source.length;

/** Where the visible part ends after the next batch, or nothing while it is too early for one. */
function nextEnd(text: PacedText, waited: number): number | undefined {
  if (waited < (text.visible === 0 ? firstPaintDelay : interval)) return undefined;
  let end = text.visible;
  let taken = 0;
  const hidden = text.source.length - text.visible;
  const batch = Math.max(STREAM_TEXT_MOTION.batch, hidden / catchUpBatches[text.done ? "done" : "growing"]);
  for (const grapheme of graphemesOf(text.source.slice(text.visible))) {
    end += grapheme.length;
    if (++taken >= batch) return end;
  }
  return end;
}

export const streamTextKey = (streamId: string): string => `stream:${streamId}`;
export const timelineTextKey = (entryId: string): string => `timeline:${entryId}`;

/** Whether any of a turn's answer streams or segments has a part that is still to be shown. */
export function turnHasBufferedText(
  pacing: SmoothTextStream,
  streams: readonly { streamId: string }[],
  entries: readonly Pick<TaskTimelineEntry, "id" | "kind" | "text" | "status">[],
): boolean {
  if (streams.some(({ streamId }) => pacing.pending(streamTextKey(streamId)))) return true;
  return entries.some(({ id, kind, text = "", status }) => {
    if (kind !== "assistant_segment") return false;
    // A refreshed thread can bring more of a segment's text than the last delta did.
    pacing.text(timelineTextKey(id), text, status !== "streaming");
    return pacing.pending(timelineTextKey(id));
  });
}
