/** How many sessions work at once, unless an execution says otherwise. */
export const defaultMaxActiveSlots = 4;

export const inferenceStates = [
  "queued",
  "planning",
  "executing",
  "verifying",
  "awaiting_approval",
  "compacting",
  /** Nothing runs; also the state of a session in which nothing has run yet. */
  "paused",
  "completed",
  "failed",
  "cancelled",
] as const;
export type InferenceState = (typeof inferenceStates)[number];
