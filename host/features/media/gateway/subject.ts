// Orders pictures and videos, and sees each of them to the disk.
import type { PromptCorvantaMediaTask } from "../../../../shared/media/generation.ts";
import type { Subject } from "../../../subject.ts";
import type { VelmoraExecutionContext } from "../../../velmora/media-execution/generation.ts";
import { PromptCorvantaImageQueue } from "../images/image-queue.ts";
import * as images from "../images/operations.ts";
import * as videos from "../videos/operations.ts";
import {
  createVideoQueueState,
  restoreVideoQueue,
  stopVideoQueue,
  type VideoQueueState,
} from "../videos/queue-state.ts";
import { repairVideoSessions } from "../videos/repair-sessions.ts";
import { settleInterruptedImages } from "./interrupted-images.ts";
import * as gateway from "./operations.ts";
import { startBillingTimer } from "./recover-billing.ts";
import { answerGenerationRequests } from "./requests.ts";

export interface MediaGenerationState extends VideoQueueState {
  readonly promptCorvantaImageQueue: PromptCorvantaImageQueue;
  /** The gateway images that wait or run, by `mediaIdentity`. */
  readonly velmoraAcceptedImages: Map<string, { context: VelmoraExecutionContext; task: PromptCorvantaMediaTask }>;
  /** The accounts whose pending images are being fetched. */
  readonly velmoraImageRecoveryOwners: Set<string>;
  /**
   * Keeps billing lookups from overlapping: a pass that finds it set returns at once.
   */
  velmoraBillingRunning: boolean;
  /**
   * Holds the latest timer, as each pass sets the next one. Disposal clears it.
   */
  velmoraBillingTimer: NodeJS.Timeout | undefined;
}

/**
 * With equal names the later spread wins: videos over images, and images over the gateway's.
 */
const operations = { ...gateway, ...images, ...videos };

export const mediaGeneration: Subject<MediaGenerationState, typeof operations> = {
  operations,
  // Each host gets its own queue, maps and flags, so two hosts in one process share none of this
  // state.
  createState: (host) => ({
    ...createVideoQueueState(host),
    promptCorvantaImageQueue: new PromptCorvantaImageQueue(),
    velmoraAcceptedImages: new Map(),
    velmoraImageRecoveryOwners: new Set(),
    velmoraBillingRunning: false,
    velmoraBillingTimer: undefined,
  }),
  save: { promptCorvantaVideoGenerationQueue: (host) => host.promptCorvantaVideoGenerationQueue.snapshot() },
  restore: restoreVideoQueue,
  answer: answerGenerationRequests,
  start: {
    videoQueue: repairVideoSessions,
    // Not awaited, so the start does not wait for the queued videos to finish.
    videoWork: (host) => void host.drainPromptCorvantaVideoQueue(),
    // Settling images can take as long as their downloads, so it runs on in the background. Its
    // failure is only logged and stops neither the start nor the billing timer.
    others(host) {
      settleInterruptedImages(host).catch((error) =>
        console.warn("[media] Interrupted images could not be settled.", error),
      );
      // Set at once and not after the settling, so the first billing pass may run while
      // interrupted images are still being fetched.
      startBillingTimer(host);
    },
  },
  dispose: { accountMedia: (host) => clearTimeout(host.velmoraBillingTimer), videoQueue: stopVideoQueue },
};
