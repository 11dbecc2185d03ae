import { isNonBlank } from "../../../shared/rules.ts";
import { ifValid } from "../../core/storage/stored-records.ts";
import type { Subject } from "../../subject.ts";
import { answerSessionRequests } from "../session-requests.ts";
import { clearLogAfterSave } from "./deletion.ts";
import * as operations from "./operations.ts";

interface ThreadsState {
  /** The ids of deleted threads whose logs are still there. After a kill the next start removes them. */
  readonly deletedSessions: Set<string>;
}

export const threads: Subject<ThreadsState, typeof operations> = {
  operations,
  createState: () => ({ deletedSessions: new Set() }),
  save: { deletedSessions: ({ deletedSessions }) => (deletedSessions.size > 0 ? [...deletedSessions] : undefined) },
  restore(host, stored) {
    for (const sessionId of stored.list("deletedSessions", ifValid(isNonBlank))) {
      if (!host.sessions.has(sessionId)) clearLogAfterSave(host, sessionId);
    }
  },
  answer: answerSessionRequests,
};
