// Keeps a running turn current between renders. Each patch returns false when its element isn't on screen; the caller
// then renders the conversation.
import type { TaskTimelineEntryStatus } from "../../../shared/session/progress/task-timeline.ts";
import { state } from "../../shell/state.ts";
import { syncTurnActivityMotion } from "../chrome/activity-text.ts";
import { projectTurnPresentation } from "../result/turn-presentation.ts";
import { streamTextKey, timelineTextKey } from "../text/streaming/smooth-text.ts";
import { markSegment, updateRunningTimes } from "../tools/timeline-entry.ts";
import { findInLatestTurn, showPacedText, smoothConversationText } from "./paced-text.ts";
import { renderTurnProgressTail } from "./progress-tail.ts";
import { expertTaskWaterfall } from "./reasoning-segments.ts";
import { readTurn } from "./viewed-turns.ts";
import { renderTurnWorkStatus } from "./work-status.ts";

/**
 * The waterfall holds its own streams and elements, so this patch bypasses the search through the
 * latest turn.
 */
export function patchReasoningStreamText(streamId: string, text: string): boolean {
  return expertTaskWaterfall.patchStream(streamId, text);
}

/**
 * Finds the article by its stream id and hands the whole text so far to the pacing, under the key
 * that the first drawing used. A stream missing from the state counts as unfinished.
 */
export function patchStreamingAnswerText(streamId: string, text: string): boolean {
  const content = findInLatestTurn("data-streaming-answer", streamId)?.querySelector(".message-content");
  if (!content) return false;
  smoothConversationText.session(state.session?.id ?? "");
  showPacedText(content, streamTextKey(streamId), text, state.streamingAnswers[streamId]?.done ?? false);
  return true;
}

/**
 * The counterpart for an answer that has a timeline entry. Here the status alone decides whether
 * the segment is active and whether its text is complete.
 */
export function patchTaskTimelineAssistantText(
  entryId: string,
  text: string,
  status: TaskTimelineEntryStatus,
): boolean {
  const content = findInLatestTurn("data-task-timeline-assistant-content", entryId);
  if (!content) return false;
  markSegment(content.parentElement!, status, status === "streaming");
  smoothConversationText.session(state.session?.id ?? "");
  showPacedText(content, timelineTextKey(entryId), text, status !== "streaming");
  return true;
}

/** One tick of a turn's clock; also brings the end of its feed up to date. */
export function patchElapsedClock(turnMessageId: string): boolean {
  // The turn, its feed and the status row must all be there before anything is changed, so a false
  // result leaves the page untouched.
  const turn = readTurn(turnMessageId);
  const feed = findInLatestTurn("data-turn-feed", turnMessageId);
  const row = feed?.querySelector<HTMLElement>("[data-turn-work-status]");
  if (!turn || !feed || !row) return false;
  // Projected once and passed on, so that the status row and the end of the feed agree.
  const presentation = projectTurnPresentation(turn);
  renderTurnWorkStatus(row, turn, presentation);
  renderTurnProgressTail(feed, turn, presentation);
  updateRunningTimes(feed);
  // Comes last, because the step for the feed's end may have added or removed a row with activity
  // text.
  syncTurnActivityMotion(feed.parentElement!);
  return true;
}
