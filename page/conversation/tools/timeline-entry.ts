// One entry of a turn's timeline: a piece of the answer, or a row of work.
import type { TaskTimelineEntry, TaskTimelineEntryStatus } from "../../../shared/session/progress/task-timeline.ts";
import { formatElapsedMs } from "../../runtime/time-labels.ts";
import { isActiveEntry, isDoneEntry } from "../../runtime/timeline/task-timeline.ts";
import type { EntryResult } from "../../runtime/timeline/tools/action-kinds.ts";
import { toolTimelineHasDetails } from "../../runtime/timeline/tools/tool-details.ts";
import { toolTimelineEntryWebSource } from "../../runtime/timeline/tools/web-sources.ts";
import { state } from "../../shell/state.ts";
import { defineTexts } from "../../texts/texts.ts";
import { chevron } from "../chrome/process-disclosure.ts";
import { button, classes, element, setAttribute, setText } from "../element.ts";
import { timelineTextKey } from "../text/streaming/smooth-text.ts";
import { showPacedText } from "../turn/paced-text.ts";
import { type Turn, taskTimelineActionResult } from "../turn/turn.ts";
import { wrapToolCallDetails } from "./details-window.ts";
import { renderTaskTimelineActionDetails } from "./entry-details.ts";
import { reviewedText, taskTimelineEntryTitle, taskTimelineIconClass, taskTimelineStatusLabel } from "./entry-texts.ts";
import { elementIdFor, rowHead } from "./row-head.ts";

const t = defineTexts({ completed: { "zh-CN": "已完成", "en-US": "Completed" } });

/**
 * Adds one element to `target`, or none for a pending approval that has its card. Without an
 * `activeEntry` no row is marked active, since an entry's id never equals undefined.
 */
export function renderTaskTimelineEntry(
  target: Element,
  turn: Turn,
  entry: TaskTimelineEntry,
  activeEntry?: TaskTimelineEntry,
): void {
  // The approval's card stands in its place.
  if (entry.kind === "approval" && entry.status === "pending" && turn.approval) return;
  const isActive = entry.id === activeEntry?.id;
  target.append(entry.kind === "assistant_segment" ? segment(entry, isActive) : toolRow(turn, entry, isActive));
}

/**
 * Used for the first drawing and for each patch of the text, so that both give an article the same
 * classes. Only a streaming segment is announced politely; any other status turns the
 * announcements off.
 */
export function markSegment(article: Element, status: TaskTimelineEntryStatus, isActive: boolean): void {
  const politeness = status === "streaming" ? "polite" : "off";
  setAttribute(
    article,
    "class",
    classes("message assistant task-assistant-segment", `status-${status}`, isActive && "is-active"),
  );
  setAttribute(article, "aria-live", politeness);
  setAttribute(article, "data-task-timeline-live", politeness);
}

/**
 * The content must stay a direct child of the article: the text patch finds the content by its
 * attribute and marks its parent as the segment. Both use the same text key, so a patch continues
 * the text begun here.
 */
function segment({ id, status, text = "" }: TaskTimelineEntry, isActive: boolean): HTMLElement {
  const content = element("div", { class: "message-content", "data-task-timeline-assistant-content": id });
  showPacedText(content, timelineTextKey(id), text, status !== "streaming");
  const article = element("article", { "data-task-timeline-entry": id, "aria-atomic": "false" }, content);
  markSegment(article, status, isActive);
  return article;
}

/**
 * Builds a row in one of two forms: a plain group when there is nothing to open, or a button with
 * a details element below it. The details are filled only while the row is open, so a closed row
 * costs no rendering of them.
 */
function toolRow(turn: Turn, entry: TaskTimelineEntry, isActive: boolean): HTMLElement {
  const result = taskTimelineActionResult(turn, entry);
  const title = taskTimelineEntryTitle(turn, entry);
  const status = taskTimelineStatusLabel(entry);
  // Names this row in the set of expanded ids and on its toggle. Groups of rows keep their ids in
  // the same set, under another prefix.
  const disclosureId = `timeline:${entry.id}`;
  const hasDetails = toolTimelineHasDetails(entry, result, title, Boolean(reviewedText(turn, entry)?.trim()));
  // An id may remain in the set after the details are gone; without this condition such a row
  // would count as open with nothing to show.
  const isOpen = hasDetails && state.expandedThreadEvidenceIds.has(disclosureId);
  const row = element("section", {
    class: classes("thread-tool-call", `status-${entry.status}`, isActive && "is-active", isOpen && "expanded"),
    "data-task-timeline-entry": entry.id,
  });

  const source = toolTimelineEntryWebSource(entry, result);
  const time = duration(result);
  const head = [
    ...rowHead({ title, iconClass: taskTimelineIconClass(entry, result), source, running: isActiveEntry(entry) }),
    status && element("span", "thread-tool-status", status),
    time,
  ];
  // Falsy parts drop out of the label. A command that has run for less than a second has a time
  // element with empty text, which would otherwise leave a stray separator.
  const summary = {
    class: "thread-tool-summary",
    "aria-label": [title, status, time?.textContent, isDoneEntry(entry) && t("completed")].filter(Boolean).join("，"),
  };
  if (!hasDetails) {
    row.append(element("div", { ...summary, role: "group" }, ...head));
    const latest = latestOutput(result);
    if (latest) row.append(latest);
    return row;
  }

  // Present even when closed, so that the toggle's `aria-controls` names an element that exists.
  const details = element("div", { id: elementIdFor("task-timeline-detail-", entry.id), hidden: !isOpen });
  if (isOpen) {
    renderTaskTimelineActionDetails(details, turn, entry);
    wrapToolCallDetails(details, title);
  }
  const toggle = {
    "data-task-timeline-toggle": disclosureId,
    "aria-expanded": String(isOpen),
    "aria-controls": details.id,
  };
  row.append(button({ ...summary, ...toggle }, ...head, chevron(isOpen)), details);
  // The running output shows only under a closed row; an open one has its details there.
  const latest = isOpen ? undefined : latestOutput(result);
  if (latest) row.append(latest);
  return row;
}

/** Only of work that takes long enough to notice. */
function duration(result: EntryResult): HTMLElement | undefined {
  // An approval gets no time, as its length would measure how long an answer took and not work.
  if (!result || result.actionKind === "approval") return undefined;
  const { startedAt, finishedAt, status } = result;
  // An action that has stopped without a finish time has no known length, so it shows none.
  if (!finishedAt && status !== "running") return undefined;
  // Only an unfinished action carries its start here. `updateRunningTimes` selects by this
  // attribute, so finished times stay as they were drawn.
  const time = element("span", { class: "thread-tool-time", "data-running-since": finishedAt ? undefined : startedAt });
  showElapsed(time, startedAt, finishedAt ? Date.parse(finishedAt) : Date.now());
  // A running action keeps its element even while empty, because the next tick needs one to fill.
  // A finished one that took 600 ms has empty text and gets no element.
  return time.textContent || !finishedAt ? time : undefined;
}

function showElapsed(time: Element, startedAt: string, now: number): void {
  const elapsedMs = now - Date.parse(startedAt);
  // 999 ms gives an empty text and 1000 ms the first visible one. A start that can't be parsed
  // gives NaN, which fails the comparison and also shows nothing.
  setText(time, elapsedMs >= 1000 ? formatElapsedMs(elapsedMs) : "");
}

/** One tick of the rows that run, between two renders. */
export function updateRunningTimes(feed: Element): void {
  for (const time of feed.querySelectorAll<HTMLElement>("[data-running-since]")) {
    showElapsed(time, time.dataset.runningSince!, Date.now());
  }
}

/** How a running command gets on; once it has ended, its row opens to the whole. */
function latestOutput(result: EntryResult): HTMLElement | undefined {
  const lines = result?.status === "running" && result.command?.stdout;
  return lines ? element("pre", { class: "thread-tool-latest", "aria-hidden": "true" }, lines) : undefined;
}
