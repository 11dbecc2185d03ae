// Consecutive rows of work; those of one service or one group of actions fold into one row.
import type { TaskTimelineEntry } from "../../../shared/session/progress/task-timeline.ts";
import { permissionKinds } from "../../approvals/approval-identity.ts";
import { isActiveEntry, isDoneEntry } from "../../runtime/timeline/task-timeline.ts";
import { taskTimelineActionIconClass, toolTimelineKind } from "../../runtime/timeline/tools/action-kinds.ts";
import { isToolTimelineActivity } from "../../runtime/timeline/tools/tool-activity.ts";
import { groupToolTimelineEntries, toolTimelineGroupTitle } from "../../runtime/timeline/tools/tool-groups.ts";
import { toolTimelineSource } from "../../runtime/timeline/tools/tool-source.ts";
import { toolTimelineEntryWebSource } from "../../runtime/timeline/tools/web-sources.ts";
import { state } from "../../shell/state.ts";
import { currentLanguage } from "../../texts/texts.ts";
import { chevron } from "../chrome/process-disclosure.ts";
import { button, classes, element } from "../element.ts";
import { type Turn, taskTimelineActionResult } from "../turn/turn.ts";
import { renderPendingApprovalCard } from "./pending-approval.ts";
import { elementIdFor, rowHead } from "./row-head.ts";
import { renderTaskTimelineEntry } from "./timeline-entry.ts";

type Entries = readonly TaskTimelineEntry[];

/**
 * Icons by source id. A source that isn't listed gets the general apps icon in `toolGroup`.
 */
const sourceIcons = new Map([
  ["wecom", "ri-wechat-2-line"],
  ["ppt", "ri-slideshow-line"],
]);

/**
 * Filters the entries, divides them into groups and appends one run to `target`. The approval's
 * card is placed inside the run, next to the step that waits for it.
 */
export function renderToolTimelineRun(
  target: Element,
  turn: Turn,
  entries: Entries,
  activeEntry?: TaskTimelineEntry,
): void {
  // The filters must stay separate and in this order. `needsOwnRow` looks at the following
  // element, which has to be the next activity and not an entry that the first filter removes.
  const activities = entries.filter(isToolTimelineActivity).filter(needsOwnRow);
  // With nothing left to show, no empty run is added.
  if (!activities[0]) return;
  const resultOf = (entry: TaskTimelineEntry) => taskTimelineActionResult(turn, entry);
  const run = element("div", { class: "thread-tool-run", "data-tool-timeline-run": activities[0].id });

  for (const group of groupToolTimelineEntries(activities, resultOf)) {
    const first = group[0]!;
    // A single entry without a source is drawn directly in the run. A single entry that has a
    // source still gets a group, so that it appears under that source.
    const standsAlone = group.length === 1 && !toolTimelineSource(first, resultOf(first));
    const holder = standsAlone ? run : run.appendChild(toolGroup(turn, group, activeEntry));
    if (standsAlone) renderTaskTimelineEntry(run, turn, first, activeEntry);
    // The run is marked for every kind of approval, also for a permission, for which
    // `renderPendingApprovalCard` draws nothing. The mark tells `renderTurnProgressTail` that the
    // approval has its place, so it doesn't add a second run.
    if (turn.approval && holdsPendingApproval(group, turn.approval.id)) {
      run.dataset.toolTimelineApproval = turn.approval.id;
      renderPendingApprovalCard(holder, turn);
    }
  }
  target.append(run);
}

/** A granted permission says nothing that the row of its step doesn't, nor one that was asked for anew. */
function needsOwnRow({ kind, status, approvalRef }: TaskTimelineEntry, index: number, entries: Entries): boolean {
  if (kind === "approval" && status === "cancelled") return false;
  // For a granted permission followed by a `tool_event`, only the step's row remains. When the
  // permission is the last activity, or another approval follows, there is no such row and it
  // keeps its own.
  const isGranted = status === "approved" && permissionKinds.some((kind) => kind === approvalRef?.approvalKind);
  return !isGranted || entries[index + 1]?.kind !== "tool_event";
}

function holdsPendingApproval(group: Entries, approvalId: string): boolean {
  return group.some(
    ({ kind, status, approvalRef }) =>
      kind === "approval" && status === "pending" && approvalRef?.approvalId === approvalId,
  );
}

/**
 * Draws the heading from the first entry and from the group's title. The entries themselves are
 * drawn only while the group is open.
 */
function toolGroup(turn: Turn, group: Entries, activeEntry: TaskTimelineEntry | undefined): HTMLElement {
  const resultOf = (entry: TaskTimelineEntry) => taskTimelineActionResult(turn, entry);
  const first = group[0]!;
  const result = resultOf(first);
  const source = toolTimelineSource(first, result);
  // Built on the first entry, so a group keeps its open or closed state while further entries join
  // its end.
  const id = `tool-group:${turn.id}:${first.id}`;
  const isOpen = state.expandedThreadEvidenceIds.has(id);
  // A pending entry stops the running look of the whole group, even beside active ones: the group
  // then waits for somebody.
  const running = group.some(isActiveEntry) && !group.some(({ status }) => status === "pending");

  const items = element("div", {
    id: elementIdFor("tool-group-", first.id),
    class: "thread-tool-group-items",
    "data-tool-timeline-group-items": id,
    hidden: !isOpen,
  });
  if (isOpen) for (const entry of group) renderTaskTimelineEntry(items, turn, entry, activeEntry);

  // The first entry stands for the group: its source picks the icon or, without a source, its kind
  // of action does.
  const head = rowHead({
    title: toolTimelineGroupTitle(group, resultOf, currentLanguage()),
    iconClass: source
      ? (sourceIcons.get(source.id) ?? "ri-apps-line")
      : taskTimelineActionIconClass(toolTimelineKind(first, result)),
    source: toolTimelineEntryWebSource(first, result),
    running,
  });
  const toggle = {
    class: "thread-tool-summary",
    "data-tool-timeline-group-head": id,
    "data-task-timeline-toggle": id,
    "aria-expanded": String(isOpen),
    "aria-controls": items.id,
  };
  // A group that neither runs nor has all its entries done gets no status class.
  const attributes = {
    class: classes("thread-tool-group", running ? "status-running" : group.every(isDoneEntry) && "status-completed"),
    "data-tool-timeline-group": id,
    "data-tool-source": source?.id,
  };
  return element("section", attributes, button(toggle, ...head, chevron(isOpen)), items);
}
