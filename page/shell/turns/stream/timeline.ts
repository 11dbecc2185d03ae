import type { TaskTimelineEntry } from "../../../../shared/session/progress/task-timeline.ts";
import { state } from "../../state.ts";

/** The viewed session's record mirrors the page's timeline. */
export function setTaskTimeline(taskTimeline: TaskTimelineEntry[]): void {
  state.taskTimeline = taskTimeline;
  if (state.session) state.session = { ...state.session, taskTimeline };
}

/** Returns true if the entry was new, or newer than the one with its id. */
export function mergeTaskTimelineEntry(entry: TaskTimelineEntry | undefined): boolean {
  if (entry?.visibility !== "user") return false;
  const { taskTimeline } = state;
  const index = taskTimeline.findLastIndex(({ id }) => id === entry.id);
  if (index >= 0 && taskTimeline[index]!.revision >= entry.revision) return false;
  setTaskTimeline(index < 0 ? [...taskTimeline, entry] : taskTimeline.with(index, entry));
  return true;
}
