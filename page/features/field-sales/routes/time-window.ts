import type { VisitStop } from "../../../../shared/field-sales/records.ts";

/** Clearing one time clears the window. Returns the same stop if nothing changes, or the times are in the wrong order. */
export function applyTimeWindow(stop: VisitStop, start: string | null, end: string | null): VisitStop {
  if (!start || !end) {
    const isClear = !stop.startTime && !stop.endTime && !stop.timeWindowLocked;
    return isClear ? stop : { ...stop, startTime: null, endTime: null, timeWindowLocked: false };
  }
  const isSame = stop.startTime === start && stop.endTime === end && stop.timeWindowLocked;
  return isSame || start >= end ? stop : { ...stop, startTime: start, endTime: end, timeWindowLocked: true };
}
