// The only place that says which step of start and end comes before which. A subject whose turn doesn't matter takes
// "others".

/** They run after the restore, before anybody can call the host. */
export const startSteps = [
  "programs",
  "queuedPrompts",
  "dramaQueue",
  "videoQueue",
  "dramaWork",
  "videoWork",
  "automation",
  "wecomChecks",
  "others",
] as const;
export type StartStep = (typeof startSteps)[number];

/** Work ends before whatever it still needs, so that nothing can start anew. */
export const disposalSteps = [
  "wecomChecks",
  "accountMedia",
  "sessionWork",
  "publishing",
  "dramaWork",
  "videoQueue",
  "dramaQueue",
  "automation",
  "modelRequests",
  "others",
  "lastSave",
] as const;
export type DisposalStep = (typeof disposalSteps)[number];
