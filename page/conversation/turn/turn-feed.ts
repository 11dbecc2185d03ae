// What goes into a turn's feed, and in which order.

import type { TaskTimelineEntry } from "../../../shared/session/progress/task-timeline.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";
import { labelTime } from "../../runtime/time-labels.ts";
import { legacyToolTimelineEntries, mergeLegacyToolTimelineEntries } from "../../runtime/timeline/legacy-entries.ts";
import { mergeTaskTimelineWithAssistantMessages } from "../../runtime/timeline/message-placement.ts";
import { projectTaskTimeline, resolveVisibleActiveEntry } from "../../runtime/timeline/task-timeline.ts";
import { isToolTimelineActivity } from "../../runtime/timeline/tools/tool-activity.ts";
import { toolTimelineSource } from "../../runtime/timeline/tools/tool-source.ts";
import type { TurnPresentation } from "../../runtime/turn/types.ts";
import { defineTexts } from "../../texts/texts.ts";
import { element } from "../element.ts";
import { appendTurnExpertIdentity } from "../messages/expert-identity.ts";
import { shownReplies } from "../messages/feed-filter.ts";
import { renderMessageBlocks } from "../messages/message-blocks.ts";
import { renderWebsiteCapturePlaceholder } from "../result/capture-placeholder.ts";
import { renderExpertPreparationRetry } from "../result/expert-retry.ts";
import { isSidebarReviewTimelineEntry } from "../tools/entry-texts.ts";
import { renderTaskTimelineEntry } from "../tools/timeline-entry.ts";
import { renderToolTimelineRun } from "../tools/tool-run.ts";
import { renderTurnProgressTail } from "./progress-tail.ts";
import { renderReasoningSegment } from "./reasoning-segments.ts";
import { renderStreamingAnswerArticle } from "./streaming-answer.ts";
import { answerStreams, type Turn, taskTimelineActionResult } from "./turn.ts";

const t = defineTexts({
  afterCommand: { "zh-CN": "正在运行的命令结束后送达", "en-US": "Delivered when the running command ends" },
});

/** Returns the element that stands for a message. */
export type MessageRenderer = (message: SessionMessage) => HTMLElement;

/**
 * Bundles the arguments of renderTurnFeedProjection for the helpers of both kinds of feed. The
 * target is appended to in place, so the order of calls is the order on the page.
 */
interface Feed {
  target: HTMLElement;
  turn: Turn;
  presentation: TurnPresentation;
  renderMessage: MessageRenderer;
}

export function renderTurnFeedProjection(
  target: HTMLElement,
  turn: Turn,
  presentation: TurnPresentation,
  renderMessage: MessageRenderer,
): void {
  const feed = { target, turn, presentation, renderMessage };
  // Assistant segments are asked to stay separate only when there are steering messages, which
  // renderTimelineFeed places between entries by their sequence.
  const { entries, legacyFallback } = projectTaskTimeline(turn.entries.filter(isToolTimelineActivity), turn.chain, {
    turnMessageId: turn.id,
    preserveAssistantSegments: turn.steering.length > 0,
  });
  target.classList.toggle("expert-turn-feed", Boolean(turn.prompt.expertContext));
  target.classList.toggle("task-timeline-feed", !legacyFallback);

  appendTurnExpertIdentity(target, turn.prompt);
  // Segment 0 belongs ahead of every steering message. renderSteering draws segment index + 1
  // after each message, so two steering messages give the segments 0, 1 and 2.
  renderReasoningSegment(target, turn, presentation, 0);
  renderExpertPreparationRetry(target, turn);
  if (legacyFallback) renderLegacyFeed(feed);
  else renderTimelineFeed(feed, entries);
  renderTurnProgressTail(target, turn, presentation);
}

/**
 * Walks entries and stored replies in one merged order. Neighbouring entries that aren't answers
 * collect in a run and are drawn together; an answer or a steering message closes the run first,
 * so that rows never slip past it.
 */
function renderTimelineFeed(feed: Feed, projected: readonly TaskTimelineEntry[]): void {
  const { target, turn, presentation } = feed;
  const merged = mergeLegacyToolTimelineEntries(projected, turn.id, presentation.process.steps, turn.steering);
  const entries = withPresentationSource(turn, merged);
  const active = resolveVisibleActiveEntry(entries, turn.chain, turn.id);
  const run: TaskTimelineEntry[] = [];
  // Index of the next steering message to draw. It only grows, so each message is drawn once, and
  // it relies on turn.steering being sorted by afterSequence.
  let placedSteering = 0;

  // The splice empties the run while handing it over, so the same rows can't be drawn by a later
  // flush.
  const flushRun = () => renderToolTimelineRun(target, turn, run.splice(0), active);
  const placeSteeringBefore = (sequence: number) => {
    // A message with afterSequence 5 goes below the entry with sequence 5 and above the one with
    // 6. Past the end of the list the fallback is Infinity, which is never less than the sequence,
    // so the loop stops even when called with Infinity.
    while ((turn.steering[placedSteering]?.afterSequence ?? Infinity) < sequence) {
      flushRun();
      renderSteering(feed, placedSteering++);
    }
  };

  for (const item of mergeTaskTimelineWithAssistantMessages(entries, shownReplies(turn))) {
    // A stored message has no sequence of its own and borrows that of the entry with its message
    // id. Without such an entry it moves no steering message ahead of itself.
    const entry =
      item.type === "timeline" ? item.entry : entries.find(({ messageId }) => messageId === item.message.id);
    if (entry) placeSteeringBefore(entry.sequence);
    if (item.type === "timeline" && item.entry.kind !== "assistant_segment") {
      // The row is changed in a copy, because the entry belongs to the turn's record.
      run.push(isAnsweredBySteering(turn, item.entry) ? { ...item.entry, status: "completed" } : item.entry);
      continue;
    }
    flushRun();
    if (item.type === "timeline") renderTaskTimelineEntry(target, turn, item.entry, active);
    else renderStoredAnswer(feed, item.message, entry);
  }
  // Needed for rows that follow the last answer: placeSteeringBefore flushes only when it has a
  // message to draw, so without any left these rows would be lost.
  flushRun();
  placeSteeringBefore(Infinity);
  renderWebsiteCapturePlaceholder(target, turn);
}

/** Where the message only adds files to the streamed text, the segment stays, and with it its pace and any selection. */
function renderStoredAnswer(
  { target, turn, renderMessage }: Feed,
  message: SessionMessage,
  segment?: TaskTimelineEntry,
): void {
  // Only the first block is compared with the segment, and surrounding white space is ignored.
  // With no further blocks the check on files holds as well, so a message of plain text also keeps
  // its segment.
  const [text, ...added] = message.blocks ?? [];
  const isSameText = text?.kind === "markdown" && text.text.trim() === segment?.text?.trim();
  if (segment && isSameText && added.every(({ kind }) => kind === "file")) {
    renderTaskTimelineEntry(target, turn, segment);
    // The files go into whatever stands last in the target, which has to be the segment drawn by
    // the line above; nothing may be appended in between.
    renderMessageBlocks(target.lastElementChild!, added, message.id);
  } else {
    target.append(renderMessage(message));
  }
}

/** For a turn without a timeline: its steps, then its streams and messages by their times. */
function renderLegacyFeed(feed: Feed): void {
  const { target, turn, presentation, renderMessage } = feed;
  renderProcessDisclosure(target, turn, presentation);

  const streams = answerStreams(turn);
  // A reply that a stream already shows is left out, or it would appear twice. An unfinished
  // stream matches only by id, because its text may still be partial; a finished one also matches
  // by equal text.
  const isStreamed = ({ id, content }: SessionMessage) =>
    streams.some(({ messageId, done, text }) => messageId === id || (done && text.trim() === content.trim()));
  const renderReply = (message: SessionMessage) => {
    const article = renderMessage(message);
    const isSummary = presentation.result !== null && message.id === presentation.evidence.finalMessage?.id;
    article.classList.toggle("thread-result-summary-message", isSummary);
    return article;
  };
  // A time of 0 or NaN becomes Number.MAX_VALUE, so undated output sorts to the end. The sort is
  // stable, so at equal times streams stay ahead of messages.
  const outputs = [
    ...streams.map((stream) => ({ time: stream.startedAt, article: renderStreamingAnswerArticle(stream) })),
    ...shownReplies(turn)
      .filter((message) => !isStreamed(message))
      .map((message) => ({ time: labelTime(message.timestampLabel), article: renderReply(message) })),
  ]
    .map(({ time, article }) => ({ time: time || Number.MAX_VALUE, article }))
    .sort((left, right) => left.time - right.time);

  for (const [index, { submittedAt }] of turn.steering.entries()) {
    // With outputs at 100, 200 and 300 and a message submitted at 200, the first two go above the
    // message and the third stays for the next message or the end.
    while (outputs[0] && outputs[0].time <= Date.parse(submittedAt)) target.append(outputs.shift()!.article);
    renderSteering(feed, index);
  }
  target.append(...outputs.map(({ article }) => article));
}

/** Shows the turn's process steps as tool rows. */
function renderProcessDisclosure(target: HTMLElement, turn: Turn, { process }: TurnPresentation): void {
  // In a paused turn no row is left as running, so the search below finds no active row either.
  const rows = withPresentationSource(turn, legacyToolTimelineEntries(turn.id, process.steps)).map((row) =>
    turn.end === "paused" && row.status === "running" ? { ...row, status: "pending" as const } : row,
  );
  renderToolTimelineRun(
    target,
    turn,
    rows,
    rows.find(({ status }) => status === "running"),
  );
}

function renderSteering({ target, turn, presentation, renderMessage }: Feed, index: number): void {
  const bubble = renderMessage(turn.steering[index]!.message);
  bubble.classList.add("steering-message");
  target.append(bubble);
  const awaitsCommand =
    turn.steering[index]!.isWaiting &&
    turn.toolActions.some(({ actionKind, status }) => actionKind === "shell" && status === "running");
  if (awaitsCommand) target.append(element("p", "steering-wait", t("afterCommand")));
  renderReasoningSegment(target, turn, presentation, index + 1);
}

/** The rows of a presentation's turns fold into one group, unless they belong to another service. */
function withPresentationSource(turn: Turn, entries: TaskTimelineEntry[]): TaskTimelineEntry[] {
  // Outside such a chain the entries pass through as they are. Inside it, a tool row that already
  // has a source keeps it, and only the others are copied with the shared one.
  if (turn.chain?.kind !== "ppt-corvanta") return entries;
  return entries.map((entry) =>
    entry.kind === "assistant_segment" || toolTimelineSource(entry, taskTimelineActionResult(turn, entry))
      ? entry
      : { ...entry, toolRef: { ...entry.toolRef, source: "ppt" } },
  );
}

/** A review to which the user replied in the chat no longer waits. */
function isAnsweredBySteering(turn: Turn, entry: TaskTimelineEntry): boolean {
  // The reply must stand at or after the review: for a review with sequence 4, an afterSequence of
  // 4 or 5 answers it, while 3 means that the message came before it.
  return (
    entry.status === "pending" &&
    isSidebarReviewTimelineEntry(turn, entry) &&
    turn.steering.some(({ afterSequence }) => afterSequence >= entry.sequence)
  );
}
