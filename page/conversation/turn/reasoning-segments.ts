/*
 * Draws a turn's reasoning in separate pieces, divided at the times when steering messages were
 * submitted. Each call selects the streams of one piece and appends their waterfall to the feed.
 */
import { createExpertTaskWaterfall } from "../../runtime/timeline/reasoning-waterfall.ts";
import type { TurnPresentation } from "../../runtime/turn/types.ts";
import type { Turn } from "./turn.ts";
import { expertWaterfallStatus, turnProgressFlags } from "./turn-status.ts";

export const expertTaskWaterfall = createExpertTaskWaterfall(document);

/** Shows what the model thought after the turn's `segment`th steering message and before the next; 0 is its start. */
export function renderReasoningSegment(
  feed: Element,
  turn: Turn,
  presentation: TurnPresentation,
  segment: number,
): void {
  // With steering at times 10 and 20, segment 1 takes starts from 10 up to but not including 20. A
  // start that isn't finite belongs to segment 0.
  const opening = turn.steering[segment - 1];
  const closing = turn.steering[segment];
  const from = opening ? Date.parse(opening.submittedAt) : -Infinity;
  const until = closing ? Date.parse(closing.submittedAt) : Infinity;
  const streams = turn.streams
    .filter(({ phase }) => phase === "reasoning")
    .filter(({ startedAt }) => (Number.isFinite(startedAt) ? startedAt >= from && startedAt < until : segment === 0))
    .map(({ streamId, text, done }) => ({ streamId, text, done: done || closing !== undefined }));
  if (!streams.some(({ text }) => text.trim())) return;

  const { waiting, executing, answering } = turnProgressFlags(turn, presentation);
  // A later steering message closes this segment, even if one of its streams was never reported as
  // done.
  const isOver = closing !== undefined || waiting || executing || answering;
  const waterfall = expertTaskWaterfall.render({
    sessionId: turn.sessionId,
    turnMessageId: turn.id,
    segmentId: opening?.message.id,
    streams,
    status: isOver ? "done" : expertWaterfallStatus(turn),
  });
  if (waterfall) feed.append(waterfall);
}
