import { compactionMembers } from "../../../bridge/channels/context.ts";
import { CompactContextRequest } from "../../../shared/context/context-requests.ts";
import type { Subject } from "../../subject.ts";
import * as operations from "./operations.ts";

interface CompactionScheduling {
  /** The pending compactions that have a job; the others are deferred. */
  readonly scheduledCompactionOperationIds: Set<string>;
}

/** When a session's context is compacted. What a compaction does to the history is the context's own. */
export const compaction: Subject<CompactionScheduling, typeof operations> = {
  operations,
  createState: () => ({ scheduledCompactionOperationIds: new Set() }),
  answer(door, host) {
    door.answer(compactionMembers, {
      compactContext: (request) => host.compactContext(CompactContextRequest.parse(request)),
      retryContextCompaction: (request) => host.retryContextCompaction(CompactContextRequest.parse(request)),
    });
  },
  start: {
    others(host) {
      for (const sessionId of host.pendingCompactionsBySession.keys()) host.resumeDeferredCompaction(sessionId);
    },
  },
};
