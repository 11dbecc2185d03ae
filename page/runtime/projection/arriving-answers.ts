import type { AssistantDelta, RuntimeEvent } from "../../../shared/session/progress/runtime-event.ts";
import { type TaskTimelineEntry, withStreamedPiece } from "../../../shared/session/progress/task-timeline.ts";

interface ArrivingText {
  /** Where the text begins in the answer: not at its start when the page was loaded in the middle of it. */
  start: number;
  text: string;
}

/**
 * An event brings only what is new of an answer. This keeps the rest, for threads that nobody looks at too, and gives the
 * entry of the timeline its whole text.
 */
export class ArrivingAnswers {
  readonly #texts = new Map<string, ArrivingText>();

  /** `shown` is what the page has read of the entry with the thread. */
  complete(event: RuntimeEvent, shown: (entryId: string) => string | undefined): RuntimeEvent {
    const { assistantDelta: delta, timelineEntry: entry } = event;
    if (delta?.done) this.#texts.delete(delta.streamId);
    if (!delta || entry?.kind !== "assistant_segment" || entry.text !== undefined) return event;
    const { start, text } = this.#take(delta);
    const beginning = start > 0 ? (shown(entry.id) ?? "").slice(0, start) : "";
    return { ...event, timelineEntry: { ...entry, text: beginning + text } satisfies TaskTimelineEntry };
  }

  #take(delta: AssistantDelta): ArrivingText {
    const { start, text } = this.#texts.get(delta.streamId) ?? { start: delta.textOffset ?? 0, text: "" };
    const textOffset = delta.textOffset && delta.textOffset - start;
    const arriving = { start, text: withStreamedPiece(text, { ...delta, textOffset }) };
    this.#texts.set(delta.streamId, arriving);
    return arriving;
  }
}
