export { timelineForRuntimeStep } from "./runtime-step-entries.ts";
export { saveTaskTimelineStore, taskTimelineStoreForSession } from "./session-timelines.ts";
