// Orders the videos of shots, sees each of them to the disk and into the cut, and keeps the logs of all drama work.
import { dramaVideoMembers } from "../../../../bridge/channels/drama.ts";
import { copyWithSharing } from "../../../core/storage/shared-copy.ts";
import { ifSavable, whenSaved } from "../../../core/storage/when-saved.ts";
import type { Subject } from "../../../subject.ts";
import * as logs from "../logs/operations.ts";
import { watchDramaOrders } from "../shots/cancel-shot.ts";
import * as shots from "../shots/operations.ts";
import {
  createDramaQueue,
  type DramaQueueState,
  drainDramaQueue,
  scheduleDramaQueue,
  stopDramaQueue,
} from "./queue-wiring.ts";
import { storedDramaJobs } from "./restore-jobs.ts";
import { endLostAttempts, syncDramaQueueAttempts } from "./sync-attempts.ts";

/**
 * The host offers these as its own methods, which is why the code below calls
 * host.syncDramaQueueAttempts without passing the host. In the spread, a later entry of the same
 * name would replace an earlier one.
 */
const operations = { drainDramaQueue, scheduleDramaQueue, syncDramaQueueAttempts, ...logs, ...shots };

export const dramaVideos: Subject<DramaQueueState, typeof operations> = {
  operations,
  createState: (host) => ({
    dramaGenerationQueue: createDramaQueue(host, []),
    savedDramaQueue: undefined,
    dramaQueueRunning: false,
    dramaQueueController: new AbortController(),
    dramaQueueTimer: undefined,
  }),
  save: {
    // Finished jobs are kept for ever: only those that changed are encoded again.
    promptCorvantaDramaGenerationQueue(host) {
      // The copy of the last save goes in as the base and the result takes its place, so each save
      // builds on the one before it.
      host.savedDramaQueue = copyWithSharing(host.dramaGenerationQueue.snapshot(), host.savedDramaQueue);
      return host.savedDramaQueue;
    },
  },
  restore(host, stored) {
    // Takes the place of the empty queue from createState. A reference to that queue kept from
    // earlier would miss the restored jobs.
    host.dramaGenerationQueue = createDramaQueue(host, storedDramaJobs(stored));
  },
  answer(door, host) {
    door.answer(dramaVideoMembers, {
      generatePromptCorvantaDramaShots: ifSavable(host, host.generatePromptCorvantaDramaShots, () =>
        watchDramaOrders(host),
      ),
      cancelPromptCorvantaDramaShot: whenSaved(host, host.cancelPromptCorvantaDramaShot),
      listPromptCorvantaDramaGenerationLogs: host.listPromptCorvantaDramaGenerationLogs,
      getPromptCorvantaDramaAuthoringLog: host.getPromptCorvantaDramaAuthoringLog,
      getPromptCorvantaDramaGenerationLog: host.getPromptCorvantaDramaGenerationLog,
    });
  },
  start: {
    dramaQueue(host) {
      // The order counts. The sync writes each job's jobId to its attempt, and endLostAttempts
      // then searches the queue for that id. The other way round, an attempt stored without its
      // jobId would be failed, and the sync, which doesn't touch errorCode, would leave the
      // uncertain-order code on it.
      host.syncDramaQueueAttempts(host.dramaGenerationQueue.snapshot());
      endLostAttempts(host);
    },
    dramaWork: (host) => host.scheduleDramaQueue(),
  },
  dispose: { dramaQueue: stopDramaQueue },
};
