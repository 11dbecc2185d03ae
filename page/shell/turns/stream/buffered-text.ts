// Answers are revealed at an even pace, behind what has arrived. These end that pacing for a turn.

import { streamTextKey, timelineTextKey } from "../../../conversation/text/streaming/smooth-text.ts";
import { smoothConversationText } from "../../../conversation/turn/paced-text.ts";
import { timelineSource } from "../../../conversation/turn/viewed-turns.ts";
import { state } from "../../state.ts";
import { scheduleStreamingRender } from "../render-schedule.ts";

/** The timeline entry that holds a stream's answer. */
export const segmentIdOfStream = (streamId: string): string => `assistant:${streamId}`;

function answerTextsOf(turnMessageId: string, lastSequence = Infinity): { key: string; text: string }[] {
  const isLater = (segmentId: string) =>
    timelineSource().some(({ id, sequence }) => id === segmentId && sequence > lastSequence);
  const streams = Object.entries(state.streamingAnswers)
    .filter(([, stream]) => stream.turnMessageId === turnMessageId && stream.phase === "answer")
    .filter(([id]) => !isLater(segmentIdOfStream(id)))
    .map(([id, { text }]) => ({ key: streamTextKey(id), text }));
  const segments = timelineSource()
    .filter((entry) => entry.turnMessageId === turnMessageId && entry.kind === "assistant_segment")
    .filter(({ sequence }) => sequence <= lastSequence)
    .map(({ id, text = "" }) => ({ key: timelineTextKey(id), text }));
  return [...streams, ...segments];
}

/** Shows the turn's earlier answers whole, because another one begins. */
export function settleTurnBufferedText(turnMessageId: string, exceptStreamId: string): void {
  const spared = [streamTextKey(exceptStreamId), timelineTextKey(segmentIdOfStream(exceptStreamId))];
  const settled = answerTextsOf(turnMessageId).filter(
    ({ key }) => !spared.includes(key) && smoothConversationText.settle(key),
  );
  if (settled.length > 0) scheduleStreamingRender(true);
}

/** Stops the turn's answers up to a sequence where they stand, and returns the keys of those that were still moving. */
export function freezeTurnBufferedText(turnMessageId: string, lastSequence: number): string[] {
  const frozen = answerTextsOf(turnMessageId, lastSequence).filter(({ key, text }) =>
    smoothConversationText.freeze(key, text),
  );
  scheduleStreamingRender(true);
  return frozen.map(({ key }) => key);
}
