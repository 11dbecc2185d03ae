// Answers that arrive without an entry in the timeline.
import type { SessionMessage } from "../../../shared/session/session.ts";
import { turnReplies } from "../../runtime/turn/turn-records.ts";
import type { StreamingAnswer } from "../../shell/state/conversation.ts";
import { state } from "../../shell/state.ts";
import { element } from "../element.ts";
import { streamTextKey } from "../text/streaming/smooth-text.ts";
import { showPacedText, smoothConversationText } from "./paced-text.ts";
import type { TurnStream } from "./turn.ts";

/**
 * The stream id on the article is what `patchStreamingAnswerText` searches for, and the text key
 * is the same in both, so later text continues in this element.
 */
export function renderStreamingAnswerArticle({ streamId, phase, text, done }: TurnStream): HTMLElement {
  const content = element("div", "message-content");
  showPacedText(content, streamTextKey(streamId), text, done);
  const classes = `message assistant streaming-answer streaming-${phase}`;
  return element("article", { class: classes, "data-streaming-answer": streamId }, content);
}

/** Drops the finished streams that the messages have replaced, once all their text is revealed. */
export function pruneStreamingAnswers(messages: readonly SessionMessage[]): void {
  const finished = Object.entries(state.streamingAnswers).filter(
    ([streamId, { done }]) => done && !smoothConversationText.pending(streamTextKey(streamId)),
  );
  if (finished.length === 0) return;
  const messageIds = new Set(messages.map(({ id }) => id));
  // A turn whose message is still queued isn't among the messages yet, but its answer must not
  // count as orphaned.
  const queued = state.submissionQueue?.items.filter(({ sessionId }) => sessionId === state.session?.id) ?? [];

  // A known message id decides alone. Without one, an assistant reply of the same turn must match
  // the text apart from outer whitespace: "Done" is replaced by "Done\n", but not by "Done."
  const isReplaced = ({ messageId, turnMessageId, text }: StreamingAnswer) =>
    messageId
      ? messageIds.has(messageId)
      : turnReplies(messages, turnMessageId).some(
          ({ role, content }) => role === "assistant" && content.trim() === text.trim(),
        );
  const hasTurn = ({ turnMessageId }: StreamingAnswer) =>
    messageIds.has(turnMessageId) || queued.some((item) => item.turnMessageId === turnMessageId);

  for (const [streamId, answer] of finished) {
    // A stream also goes when its turn is neither among the messages nor queued. `finished` is a
    // separate array, so deleting from the state doesn't disturb the loop.
    if (isReplaced(answer) || !hasTurn(answer)) delete state.streamingAnswers[streamId];
  }
}
