/*
 * Joins account state, operations and request handling into one subject for the host; restoring it
 * opens media execution, and disposing of it aborts the media controller with the reason
 * `host_disposed`.
 */
import type { Subject } from "../subject.ts";
import { answerAccountRequests } from "./account-requests.ts";
import { type AccountState, createAccountState } from "./account-state.ts";
import { type MediaExecutionState, openMediaExecution } from "./media-execution/host-media.ts";
import * as operations from "./operations.ts";

export const account: Subject<AccountState & MediaExecutionState, typeof operations> = {
  operations,
  createState: (host) => createAccountState(host) as AccountState & MediaExecutionState,
  restore: openMediaExecution,
  answer: answerAccountRequests,
  dispose: { accountMedia: (host) => host.velmoraMediaController.abort("host_disposed") },
};
