import type { Subject } from "../subject.ts";
import { answerAccountRequests } from "./account-requests.ts";
import { type AccountState, createAccountState } from "./account-state.ts";
import * as operations from "./operations.ts";

export const account: Subject<AccountState, typeof operations> = {
  operations,
  createState: createAccountState,
  answer: answerAccountRequests,
  dispose: { accountMedia: (host) => host.velmoraMediaController.abort("host_disposed") },
};
