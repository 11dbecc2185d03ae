import type { AssistantDelta } from "../../../shared/session/progress/runtime-event.ts";

/** The answer that a session's model call is streaming. */
export interface LiveAnswerStream extends Pick<AssistantDelta, "streamId" | "turnMessageId" | "phase"> {
  /** Visible text has arrived. */
  sawText: boolean;
}

/** How far the numbers of runtime events have come, and what is known of the streams under way. */
export interface EventState {
  /** The number of the last event of each session; a lifecycle projection takes it as its revision. */
  readonly runtimeEventSequenceBySession: Map<string, number>;
  /** Of the queue that the page was last sent with its prompts. */
  readonly lastQueueRevisionSent: Map<string, number>;
  /** What the page had first heard of each session, by the number of its last event then. */
  readonly lifecyclesTold: Map<string, number>;
  /** Set by the model call, forgotten once the answer has become a message or was given up. */
  readonly lastAssistantStreamBySession: Map<string, LiveAnswerStream>;
  /** For each tool call that streams its arguments: when the last piece came, in milliseconds. */
  readonly toolArgsLastDeltaAtByStream: Map<string, number>;
  /** For the same calls: the last kilobyte of arguments that was logged. */
  readonly toolArgsDebugBucketByStream: Map<string, number>;
}

export function createEventState(): EventState {
  return {
    runtimeEventSequenceBySession: new Map(),
    lastQueueRevisionSent: new Map(),
    lifecyclesTold: new Map(),
    lastAssistantStreamBySession: new Map(),
    toolArgsLastDeltaAtByStream: new Map(),
    toolArgsDebugBucketByStream: new Map(),
  };
}
