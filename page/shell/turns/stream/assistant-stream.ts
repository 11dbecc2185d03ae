// Streamed text goes straight into the element that shows it; the conversation is drawn only when a stream begins or ends.
import type { AssistantDelta, UnstampedRuntimeEvent } from "../../../../shared/session/progress/runtime-event.ts";
import {
  collapseOrdinaryAssistantTimelineSegments,
  type TaskTimelineEntry,
  withStreamedPiece,
} from "../../../../shared/session/progress/task-timeline.ts";
import { streamTextKey, timelineTextKey } from "../../../conversation/text/streaming/smooth-text.ts";
import { smoothConversationText } from "../../../conversation/turn/paced-text.ts";
import {
  patchReasoningStreamText,
  patchStreamingAnswerText,
  patchTaskTimelineAssistantText,
} from "../../../conversation/turn/patches.ts";
import { steeringMessagesForCurrentSession } from "../../../conversation/turn/viewed-turns.ts";
import { state } from "../../state.ts";
import { scheduleStreamingRender } from "../render-schedule.ts";
import { segmentIdOfStream, settleTurnBufferedText } from "./buffered-text.ts";
import { setTaskTimeline } from "./timeline.ts";

/** Only for accepted events of the viewed session: a repeated delta without an offset would double its text. */
export function applyAssistantDelta({ assistantDelta: delta, timelineEntry }: UnstampedRuntimeEvent): void {
  if (!delta) return;
  if (delta.discarded) {
    discardStream(delta, timelineEntry);
    return;
  }
  const { streamId, turnMessageId, phase, textDelta, done } = delta;
  const before = state.streamingAnswers[streamId]?.text ?? "";
  const beginsAnswer = phase === "answer" && before.trim() === "" && textDelta.trim() !== "";
  if (before === "" && textDelta !== "") settleTurnBufferedText(turnMessageId, streamId);
  const text = storeDelta(delta, before);
  if (delta.replaces) smoothConversationText.reopen(timelineTextKey(segmentIdOfStream(streamId)), text);

  const segment = phase === "answer" && timelineEntry?.kind === "assistant_segment" ? timelineEntry : null;
  if (segment && done && delta.messageId) keepFinalSegment(segment);
  const isPatched = segment
    ? patchTaskTimelineAssistantText(segment.id, segment.text ?? text, segment.status)
    : patchStream(delta, text);
  if (!isPatched || done || beginsAnswer) scheduleStreamingRender(done || (isPatched && segment !== null));
}

/** Returns the stream's text with the delta: an overlap adds only its new part, a gap stays a gap. */
function storeDelta(delta: AssistantDelta, before: string): string {
  const { streamId, turnMessageId, phase, done, messageId } = delta;
  const text = withStreamedPiece(before, delta);
  const stream = state.streamingAnswers[streamId] ?? { startedAt: Date.now() };
  if (done && !messageId && text === "") delete state.streamingAnswers[streamId];
  else
    state.streamingAnswers[streamId] = { ...stream, turnMessageId, phase, text, done, ...(messageId && { messageId }) };
  return text;
}

function patchStream({ streamId, phase, done }: AssistantDelta, text: string): boolean {
  if (phase === "answer") return patchStreamingAnswerText(streamId, text);
  return !done && patchReasoningStreamText(streamId, text);
}

/** In a steered turn every segment answers something of its own. */
function keepFinalSegment({ id, turnMessageId }: TaskTimelineEntry): void {
  if (steeringMessagesForCurrentSession().some((steering) => steering.turnMessageId === turnMessageId)) return;
  setTaskTimeline(collapseOrdinaryAssistantTimelineSegments(state.taskTimeline, turnMessageId, id));
}

/** What the user has already seen of a stream that the host gave up stays as it is, unless it was no answer. */
function discardStream(
  { streamId, turnMessageId, withdrawn }: AssistantDelta,
  entry: TaskTimelineEntry | undefined,
): void {
  const key = streamTextKey(streamId);
  const segmentId = segmentIdOfStream(streamId);
  if (withdrawn) {
    delete state.streamingAnswers[streamId];
    setTaskTimeline(state.taskTimeline.filter(({ id }) => id !== segmentId));
    scheduleStreamingRender(true);
    return;
  }
  const text = entry?.text ?? state.streamingAnswers[streamId]?.text ?? "";
  smoothConversationText.freeze(key, text);
  smoothConversationText.freeze(timelineTextKey(entry?.id ?? segmentId), smoothConversationText.text(key, text, true));
  delete state.streamingAnswers[streamId];
  setTaskTimeline(
    state.taskTimeline.map((held) =>
      held.id === segmentId && held.turnMessageId === turnMessageId && !held.messageId
        ? { ...held, status: "cancelled" }
        : held,
    ),
  );
  scheduleStreamingRender(true);
}
