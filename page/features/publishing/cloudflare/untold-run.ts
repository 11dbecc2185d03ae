import type { RunState } from "../../../../shared/publishing/runs.ts";

/** What ended before this window began to load was told by the one before. */
export const isUntold = ({ outcome }: RunState<unknown, unknown>): boolean =>
  !outcome || outcome.endedAt > performance.timeOrigin;
