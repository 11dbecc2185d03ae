/*
 * Ties the generation queue to the host: it builds the queue, drains it, plans the next drain with
 * one timer, and shuts it down. A job change first syncs the project's attempts and schedules a
 * save, then checks whether the job has ended. After a drain the queue's next due time sets the
 * timer, so polling and retries go on without outside calls.
 */
import type {
  DramaGenerationJob,
  PromptCorvantaDramaGenerationQueueState,
} from "../../../../shared/drama/generation-records.ts";
import { promptDramaAttentionFromTerminal } from "../../../attention/drama-attention.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { dramaProject } from "../projects/find-project.ts";
import {
  createPromptCorvantaDramaGenerationQueue,
  type PromptCorvantaDramaGenerationQueue,
} from "./generation-queue.ts";
import { isOfCanvas } from "./sync-attempts.ts";

export interface DramaQueueState {
  dramaGenerationQueue: PromptCorvantaDramaGenerationQueue;
  /** As the last save took it. */
  savedDramaQueue: PromptCorvantaDramaGenerationQueueState | undefined;
  dramaQueueRunning: boolean;
  readonly dramaQueueController: AbortController;
  dramaQueueTimer: { due: number; timer: NodeJS.Timeout } | undefined;
}

/** The pace at which the gateway is asked for a video. A run asks once, so that the other shots are ordered meanwhile. */
const POLL_DELAY_MS = 5_000;

export function createDramaQueue(
  host: CorvantaBackendHost,
  jobs: DramaGenerationJob[],
): PromptCorvantaDramaGenerationQueue {
  return createPromptCorvantaDramaGenerationQueue({
    initial: { jobs },
    pollDelayMs: host.options.mediaGateway?.pollIntervalMs ?? POLL_DELAY_MS,
    // Syncing the attempts first lets the scheduled save and tellOfEnd see the new status.
    persist(snapshot) {
      host.syncDramaQueueAttempts(snapshot);
      host.schedulePersist();
    },
    onChange: (job) => tellOfEnd(host, job),
  });
}

export async function drainDramaQueue(host: CorvantaBackendHost): Promise<void> {
  if (host.dramaQueueRunning || host.dramaQueueController.signal.aborted) return;
  // Without the receipts nobody knows which videos were paid for. The jobs wait for a start that has them.
  if (host.velmoraMediaReceiptsBlocked) return;
  host.dramaQueueRunning = true;
  try {
    await host.dramaGenerationQueue.drain(host.runDramaQueueJob);
  } finally {
    host.dramaQueueRunning = false;
    // In finally, so that a drain that throws still plans the next one. A time in the past gives a
    // delay of 0.
    const wakeAt = host.dramaGenerationQueue.nextWakeAt();
    if (wakeAt !== undefined) host.scheduleDramaQueue(Math.max(0, Date.parse(wakeAt) - Date.now()));
  }
}

/** Starts the due jobs after the delay, or earlier when an earlier start is planned already. */
export function scheduleDramaQueue(host: CorvantaBackendHost, delayMs = 0): void {
  if (host.dramaQueueController.signal.aborted) return;
  const due = Date.now() + delayMs;
  const planned = host.dramaQueueTimer;
  // The earlier timer is enough, because a drain plans the next start when it ends.
  if (planned && planned.due <= due) return;
  clearTimeout(planned?.timer);
  // The entry is cleared before the drain, or the schedule call at its end would take it for a
  // planned start. unref lets the process exit while the timer waits.
  const timer = setTimeout(() => {
    host.dramaQueueTimer = undefined;
    host.drainDramaQueue().catch((error) => console.error("[drama] The video queue stopped.", error));
  }, delayMs).unref();
  host.dramaQueueTimer = { due, timer };
}

export function stopDramaQueue(host: CorvantaBackendHost): void {
  host.dramaQueueController.abort("host_disposed");
  // The abort above keeps new timers and drains from starting; stop then fires the current run's
  // signal.
  host.dramaGenerationQueue.stop();
  clearTimeout(host.dramaQueueTimer?.timer);
}

function tellOfEnd(host: CorvantaBackendHost, job: DramaGenerationJob): void {
  if (isOfCanvas(job) || job.status === "queued" || job.status === "running") return;
  void host.reconcileQuickProduction(job.projectId);
  if (job.status === "cancelled") return;
  const project = dramaProject(host, job.projectId);
  const attempt = project?.generationAttempts.find(({ id }) => id === job.attemptId);
  // Attention is recorded only if the project's attempt agrees with the job in shot, job id and
  // status; a project that isn't found or an attempt that has moved on stays silent.
  if (!project || attempt?.shotId !== job.shotId || attempt.jobId !== job.jobId || attempt.status !== job.status)
    return;
  host.recordTaskAttention(
    promptDramaAttentionFromTerminal({
      project: { ...project, takes: project.takes ?? [] },
      attemptId: attempt.id,
      completedAt: job.updatedAt,
    }),
  );
}
