/*
 * Turns the stored revisions of timeline entries into the rows shown for one turn, and finds the
 * entry at which that turn is working. Entries are narrowed to the turn, then to the latest
 * revision of each id in sequence order, then collapsed unless the caller wants the segments kept.
 * Blank answer segments are dropped last, before a single active entry moves to the end. The
 * active entry is looked up in this same projection, so it is one of the projected rows.
 */
import type { TaskChain } from "../../../shared/session/progress/task-chain.ts";
import {
  collapseOrdinaryAssistantTimelineSegments,
  type TaskTimelineEntry,
} from "../../../shared/session/progress/task-timeline.ts";

type Entries = readonly TaskTimelineEntry[];

export interface TaskTimelineProjection {
  entries: TaskTimelineEntry[];
  /** True for a turn without a timeline, which is shown from its older records. */
  legacyFallback: boolean;
}

/** What the timeline shows of one turn. */
export function projectTaskTimeline(
  entries: Entries | null | undefined,
  chain: TaskChain | null | undefined,
  { turnMessageId, preserveAssistantSegments = false }: { turnMessageId: string; preserveAssistantSegments?: boolean },
): TaskTimelineProjection {
  const latest = latestOfTurn(entries, turnMessageId);
  // Tested before blank segments are dropped, so a turn with entries can end up with no rows and
  // still not count as legacy.
  if (latest.length === 0) return { entries: [], legacyFallback: true };
  const told = preserveAssistantSegments ? latest : collapseOrdinaryAssistantTimelineSegments(latest);
  return { entries: moveUniqueLiveActiveToTail(told.filter(isRenderable), chain), legacyFallback: false };
}

/** The one entry at which the turn is working; none when several could be it. */
export function resolveVisibleActiveEntry(
  entries: Entries | null | undefined,
  chain: TaskChain | null | undefined,
  turnMessageId: string | null | undefined = chain?.rootTurnMessageId,
): TaskTimelineEntry | undefined {
  // An omitted id falls back to the chain's root turn, but an explicit null doesn't and gives no
  // active entry.
  if (!turnMessageId || isOver(chain)) return undefined;
  return onlyActiveEntry(projectTaskTimeline(entries, chain, { turnMessageId }).entries);
}

/** Each entry in its latest revision, in the order of the turn. */
export function projectLatestById(entries: Entries): TaskTimelineEntry[] {
  const latest = new Map<string, TaskTimelineEntry>();
  for (const entry of entries) {
    // With equal revisions the later record wins: of two records with revision 3, the second
    // replaces the first.
    if (entry.revision >= (latest.get(entry.id)?.revision ?? 0)) latest.set(entry.id, entry);
  }
  return [...latest.values()].sort((left, right) => left.sequence - right.sequence);
}

export function moveUniqueLiveActiveToTail(entries: Entries, chain?: TaskChain | null): TaskTimelineEntry[] {
  // Two running entries both stay in their places, since neither is the only one.
  const active = isOver(chain) ? undefined : onlyActiveEntry(entries);
  return active ? [...entries.filter((entry) => entry !== active), active] : [...entries];
}

export function isActiveEntry({ status }: TaskTimelineEntry): boolean {
  return status === "running" || status === "streaming";
}

export function isDoneEntry({ status }: TaskTimelineEntry): boolean {
  return status === "completed" || status === "approved";
}

function latestOfTurn(entries: Entries | null | undefined, turnMessageId: string): TaskTimelineEntry[] {
  return projectLatestById(entries?.filter((entry) => entry.turnMessageId === turnMessageId) ?? []);
}

function onlyActiveEntry(entries: Entries): TaskTimelineEntry | undefined {
  const active = entries.filter(isActiveEntry);
  return active.length === 1 ? active[0] : undefined;
}

function isRenderable({ kind, text }: TaskTimelineEntry): boolean {
  return kind !== "assistant_segment" || Boolean(text?.trim());
}

function isOver(chain: TaskChain | null | undefined): boolean {
  return chain?.state === "completed" || chain?.state === "failed";
}
