import { renderConversationMarkdownInto } from "../../conversation/text/streaming/conversation-markdown.ts";

export type WaterfallStatus = "active" | "paused" | "done" | "failed";

export interface ReasoningStream {
  streamId: string;
  text: string;
  done: boolean;
}

/** The reasoning between two steering messages of a turn. */
export interface ReasoningSegment {
  sessionId: string;
  turnMessageId: string;
  /** The steering message that opens the segment; none for the first. */
  segmentId?: string | null;
  streams: readonly ReasoningStream[];
  status: WaterfallStatus;
}

interface SegmentView {
  /** Stays with the segment, so that each new element takes the place of the mounted one. */
  id: string;
  sessionId: string;
  turnMessageId: string;
  streams: ReasoningStream[];
}

let viewCount = 0;

/** Shows what the model thinks: a block for each segment of a turn, which grows in place between renders. */
export function createExpertTaskWaterfall(document: Document) {
  const views = new Map<string, SegmentView>();
  let currentSessionId: string | undefined;

  const mountedElements = (view: SegmentView) => [
    ...document.querySelectorAll(`[data-expert-waterfall-id="${view.id}"]`),
  ];
  const drop = (key: string, view: SegmentView) => {
    for (const element of mountedElements(view)) element.remove();
    views.delete(key);
  };

  return {
    /** The segment's new element, which the caller places; undefined while there is no reasoning. */
    render(segment: ReasoningSegment): HTMLElement | undefined {
      const { sessionId, turnMessageId, segmentId, status } = segment;
      currentSessionId = sessionId;
      const key = JSON.stringify([sessionId, turnMessageId, segmentId || null]);
      const known = views.get(key);
      const streams = segment.streams.filter(({ text }) => text.trim()).map((stream) => ({ ...stream }));
      if (streams.length === 0) {
        if (known) drop(key, known);
        return undefined;
      }
      const view = { id: known?.id ?? `reasoning-${++viewCount}`, sessionId, turnMessageId, streams };
      views.set(key, view);

      const element = document.createElement("section");
      element.className = "message assistant expert-task-waterfall";
      element.dataset.expertWaterfallTurn = turnMessageId;
      element.dataset.expertWaterfallId = view.id;
      element.dataset.status = status;
      element.dataset.source = "reasoning";
      const content = document.createElement("div");
      content.className = "message-content expert-task-waterfall-content";
      element.append(content);
      showStreams(content, streams);
      return element;
    },

    /** Shows the new text of a running stream; false when it isn't plain where, and a render has to do it. */
    patchStream(streamId: string, text: string): boolean {
      const isMeant = (stream: ReasoningStream) => stream.streamId === streamId;
      const view = only(
        [...views.values()].filter(
          (each) =>
            each.sessionId === currentSessionId && each.streams.some(isMeant) && mountedElements(each).length > 0,
        ),
      );
      const stream = view && only(view.streams.filter(isMeant));
      const content = view && only(mountedElements(view))?.querySelector(".expert-task-waterfall-content");
      if (!stream || stream.done || !content) return false;
      stream.text = text;
      showStreams(content, view.streams);
      return true;
    },

    /** Drops all but the given turns of the given session. */
    retain(sessionId: string, turnMessageIds: readonly string[]): void {
      currentSessionId = sessionId;
      for (const [key, view] of views) {
        if (view.sessionId !== sessionId || !turnMessageIds.includes(view.turnMessageId)) drop(key, view);
      }
    },

    reset(): void {
      for (const [key, view] of views) drop(key, view);
      currentSessionId = undefined;
    },
  };
}

function showStreams(content: Element, streams: readonly ReasoningStream[]): void {
  const text = streams.map((stream) => stream.text).join("\n\n");
  const growing = streams.some(({ done }) => !done);
  renderConversationMarkdownInto(content, text, [], growing);
}

function only<Item>(items: readonly Item[]): Item | undefined {
  return items.length === 1 ? items[0] : undefined;
}
