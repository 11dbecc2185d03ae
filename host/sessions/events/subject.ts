/*
 * Ties the operations, the maker of their state and the host's records by session together as one
 * subject.
 */
import type { Subject } from "../../subject.ts";
import { createEventState, type EventState } from "./event-state.ts";
import * as operations from "./operations.ts";

export const events: Subject<EventState, typeof operations> = {
  operations,
  createState: createEventState,
  bySession: (host) => [host.lastAssistantStreamBySession, host.lastQueueRevisionSent, host.lifecyclesTold],
};
