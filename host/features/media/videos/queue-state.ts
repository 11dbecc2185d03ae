/*
 * Keeps the video queue and what belongs to its runs as state on the host. The host begins with an
 * empty queue, which `restoreVideoQueue` replaces by one with the stored jobs, and
 * `stopVideoQueue` ends the work. Both queues are built the same way, so a change in either
 * schedules a save.
 */
import type { PromptCorvantaVideoProgress } from "../../../../shared/media/generation.ts";
import { isOneOf, isRecord, isText } from "../../../../shared/rules.ts";
import type { StoredRecords } from "../../../core/storage/stored-records.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import {
  createPromptCorvantaVideoGenerationQueue,
  type PromptCorvantaVideoGenerationJob,
  type PromptCorvantaVideoGenerationQueue,
  VIDEO_JOB_STATUSES,
} from "./video-queue.ts";

export type VideoListener = (progress: PromptCorvantaVideoProgress) => void;

export interface VideoQueueState {
  /**
   * Not readonly, because restoring puts a new queue in its place. Read it from the host each time
   * rather than keeping a reference from before.
   */
  promptCorvantaVideoGenerationQueue: PromptCorvantaVideoGenerationQueue;
  /** Of the callers that wait, by `videoJobKey`. */
  readonly promptCorvantaVideoQueueListeners: Map<string, Set<VideoListener>>;
  promptCorvantaVideoQueueDraining: boolean;
  promptCorvantaVideoQueueWake: NodeJS.Timeout | undefined;
  /** The drains in a row that tried jobs and finished none. */
  promptCorvantaVideoQueueSetbacks: number;
  readonly promptCorvantaVideoQueueController: AbortController;
}

/**
 * Also the key in the stored document. Under another name the stored jobs wouldn't be found, and
 * the queue would start empty.
 */
const MEMBER = "promptCorvantaVideoGenerationQueue";

export function createVideoQueueState(host: CorvantaBackendHost): VideoQueueState {
  return {
    promptCorvantaVideoGenerationQueue: createQueue(host, []),
    promptCorvantaVideoQueueListeners: new Map(),
    promptCorvantaVideoQueueDraining: false,
    promptCorvantaVideoQueueWake: undefined,
    promptCorvantaVideoQueueSetbacks: 0,
    promptCorvantaVideoQueueController: new AbortController(),
  };
}

export function restoreVideoQueue(host: CorvantaBackendHost, stored: StoredRecords): void {
  const state = stored.document[MEMBER] ?? { jobs: [] };
  // A missing entry counts as no jobs, but one of the wrong shape goes to `refuse`. Single jobs
  // are then checked by `isStoredJob`.
  const jobs = isRecord(state) && Array.isArray(state.jobs) ? state.jobs : stored.refuse(MEMBER);
  host.promptCorvantaVideoGenerationQueue = createQueue(host, stored.validOf(MEMBER, jobs, isStoredJob));
}

export function stopVideoQueue(host: CorvantaBackendHost): void {
  host.promptCorvantaVideoGenerationQueue.stop();
  // An aborted controller stays aborted, so the host can't take up its runs again with this state.
  host.promptCorvantaVideoQueueController.abort("host_disposed");
  clearTimeout(host.promptCorvantaVideoQueueWake);
}

/** A change only asks for a save. The runs wait for it before they submit. */
function createQueue(host: CorvantaBackendHost, jobs: PromptCorvantaVideoGenerationJob[]) {
  return createPromptCorvantaVideoGenerationQueue({ initial: { jobs }, persist: () => host.schedulePersist() });
}

/**
 * Dates are checked only for being text, not for being readable.
 */
function isStoredJob(job: unknown): boolean {
  if (!isRecord(job) || !isRecord(job.request) || !isOneOf(VIDEO_JOB_STATUSES)(job.status)) return false;
  const { id, ownerId, fingerprint, sessionId, projectPath, outputDirectory, createdAt, updatedAt, request } = job;
  return [
    id,
    ownerId,
    fingerprint,
    sessionId,
    projectPath,
    outputDirectory,
    createdAt,
    updatedAt,
    request.prompt,
  ].every(isText);
}
