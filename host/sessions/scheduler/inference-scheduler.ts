import { AsyncLocalStorage } from "node:async_hooks";
import { defaultMaxActiveSlots } from "../../../shared/session/queue/inference-states.ts";
import { HeldLeases } from "./held-leases.ts";
import {
  type InferenceJob,
  type JobAdmission,
  type JobPriority,
  jobPriorities,
  type SchedulerSnapshot,
  type WaitReason,
} from "./inference-job.ts";
import type { ResourceLease, ResourceLeaseRequest } from "./resource-leases.ts";

export interface InferenceSchedulerOptions {
  maxActiveSlots?: number;
  /** How many jobs may call a provider at once. */
  providerCaps?: Record<string, number>;
  /** Admits nothing, ever. */
  startPaused?: boolean;
  onStateChanged?: (snapshot: SchedulerSnapshot) => void;
}

interface Entry {
  readonly job: InferenceJob;
  /** Else a job that waited would act in the name of the session whose end started it. */
  readonly inOwnContext: <Result>(work: () => Result) => Result;
  readonly controller: AbortController;
  /** Fulfilled once nobody has to wait for the job any more. */
  readonly settled: PromiseWithResolvers<void>;
  lease?: ResourceLease;
  cancelled?: boolean;
}

/**
 * Decides which model work runs: one job for each session, a limited number over all, and nothing beside work that
 * touches the same files.
 */
export class InferenceScheduler {
  readonly #maxActiveSlots: number;
  readonly #providerCaps: ReadonlyMap<string, number>;
  readonly #startPaused: boolean;
  readonly #onStateChanged?: (snapshot: SchedulerSnapshot) => void;
  /** As they came; `#inOrder` tells whose turn it is. */
  readonly #queue = new Set<Entry>();
  readonly #active = new Set<Entry>();
  /** Jobs that have ended but keep their slot. */
  readonly #retained = new Set<Entry>();
  readonly #leases = new HeldLeases();
  readonly #startedJobIds = new Set<string>();
  readonly #idleWaiters: (() => void)[] = [];
  #disposed = false;

  constructor(options: InferenceSchedulerOptions = {}) {
    this.#maxActiveSlots = Math.max(1, options.maxActiveSlots ?? defaultMaxActiveSlots);
    this.#providerCaps = new Map(
      Object.entries(options.providerCaps ?? {}).map(([id, cap]) => [
        id,
        Math.min(this.#maxActiveSlots, Math.max(1, cap)),
      ]),
    );
    this.#startPaused = options.startPaused === true;
    this.#onStateChanged = options.onStateChanged;
  }

  /** Runs the job up to its first `await` before returning "running". */
  enqueue(job: InferenceJob): JobAdmission {
    if (this.#disposed) return { status: "rejected", reason: "queue_full", position: null };
    const entry: Entry = {
      job,
      inOwnContext: AsyncLocalStorage.snapshot(),
      controller: new AbortController(),
      settled: Promise.withResolvers(),
    };
    const reason = this.#reasonFor(job);
    if (!reason) {
      this.#start(entry);
      return { status: "running", reason: null, position: null };
    }
    this.#queue.add(entry);
    this.#report();
    return { status: "queued", reason, position: this.#inOrder().indexOf(entry) };
  }

  /** Withdraws a waiting job; a running one is told to stop and keeps its slot until its work has ended. */
  cancel(jobId: string): "queued" | "running" | "not_found" {
    const entry = findJob([...this.#queue, ...this.#occupants()], jobId);
    if (!entry || entry.cancelled) return "not_found";
    if (this.#queue.delete(entry)) {
      entry.settled.resolve();
      this.#advance();
      return "queued";
    }
    entry.cancelled = true;
    entry.controller.abort();
    if (this.#retained.has(entry)) this.#release(entry);
    this.#advance();
    return "running";
  }

  releaseRetainedSlot(jobId: string): boolean {
    const entry = findJob(this.#retained, jobId);
    if (!entry) return false;
    this.#release(entry);
    this.#advance();
    return true;
  }

  reprioritize(jobId: string, priority: JobPriority, prioritySequence: number): boolean {
    const entry = findJob(this.#queue, jobId);
    if (!entry) return false;
    Object.assign(entry.job, { priority, prioritySequence });
    this.#report();
    return true;
  }

  /** Does the work while no other job or lease touches the same files. */
  async withResourceLease<Result>(
    request: ResourceLeaseRequest,
    work: (lease: ResourceLease) => Promise<Result>,
    jobId = "resource-lease",
  ): Promise<Result> {
    if (this.#disposed) throw new Error("scheduler disposed");
    const lease = this.#leases.isFree(request)
      ? this.#leases.take(request, jobId)
      : await this.#leases.waitFor(request, jobId);
    this.#report();
    try {
      return await work(lease);
    } finally {
      this.#leases.giveBack(lease);
      this.#advance();
    }
  }

  snapshot(): SchedulerSnapshot {
    const queue = this.#inOrder();
    const everyone = [...this.#occupants(), ...queue];
    const providerIds = [...new Set([...this.#providerCaps.keys(), ...everyone.map(({ job }) => job.providerId)])];
    const providerStates = providerIds.map((id) => {
      const cap = this.#providerCaps.get(id) ?? this.#maxActiveSlots;
      return [id, { cap, active: countOf(this.#active, id), queued: countOf(queue, id) }] as const;
    });
    return {
      maxActiveSlots: this.#maxActiveSlots,
      activeSlots: this.#occupants().length,
      providerCaps: Object.fromEntries(this.#providerCaps),
      providerStates: Object.fromEntries(providerStates),
      providerActiveSlots: Object.fromEntries(
        providerStates.filter(([, { active }]) => active > 0).map(([id, { active }]) => [id, active]),
      ),
      queuedJobIds: queue.map(({ job }) => job.id),
      queuedReasons: Object.fromEntries(queue.map(({ job }) => [job.id, this.#reasonFor(job) ?? "queue_full"])),
      releaseCount: this.#leases.releaseCount,
    };
  }

  startedJobIds(): string[] {
    return [...this.#startedJobIds];
  }

  /** Returns when the job has ended or was withdrawn; at once when there is none. */
  async waitForJob(jobId: string, signal?: AbortSignal): Promise<void> {
    const stopped = Promise.withResolvers<never>();
    const stop = () => stopped.reject(new Error(`Waiting for job ${jobId} was cancelled`));
    if (signal?.aborted) stop();
    signal?.addEventListener("abort", stop);
    const entry = findJob([...this.#queue, ...this.#occupants()], jobId);
    try {
      await Promise.race([stopped.promise, entry?.settled.promise]);
    } finally {
      signal?.removeEventListener("abort", stop);
    }
  }

  /** Returns when nothing runs or waits; slots that are only kept don't count. */
  waitForIdle(): Promise<void> {
    const idle = Promise.withResolvers<void>();
    this.#idleWaiters.push(idle.resolve);
    this.#tellIdle();
    return idle.promise;
  }

  dispose(): void {
    if (this.#disposed) return;
    this.#disposed = true;
    this.#leases.refuseWaiters("scheduler disposed");
    for (const entry of [...this.#queue, ...this.#occupants()]) {
      entry.controller.abort();
      this.#release(entry);
    }
    this.#report();
    this.#tellIdle();
  }

  #start(entry: Entry): void {
    entry.lease = this.#leases.take(entry.job.resource, entry.job.id);
    this.#active.add(entry);
    this.#startedJobIds.add(entry.job.id);
    this.#report();
    void this.#run(entry);
  }

  async #run(entry: Entry): Promise<void> {
    try {
      await entry.inOwnContext(() => entry.job.run(entry.controller.signal));
    } catch {
      // A job deals with its own failure; here it has merely ended.
    }
    if (!this.#active.has(entry)) return;
    const keepsSlot = !entry.cancelled && entry.job.retainSlotAfterRun?.() === true;
    this.#release(entry);
    if (keepsSlot) this.#retained.add(entry);
    this.#advance();
  }

  #release(entry: Entry): void {
    if (entry.lease) this.#leases.giveBack(entry.lease);
    for (const entries of [this.#queue, this.#active, this.#retained]) entries.delete(entry);
    entry.settled.resolve();
  }

  /** Admits whatever can run by now, always the first in line that can. */
  #advance(): void {
    for (;;) {
      const next = this.#inOrder().find(({ job }) => !this.#reasonFor(job));
      if (next) {
        this.#queue.delete(next);
        this.#start(next);
      }
      if (!this.#leases.grantNext() && !next) break;
    }
    this.#report();
    this.#tellIdle();
  }

  /** Why the job can't run now, or null when it can. */
  #reasonFor({ sessionId, providerId, resource }: InferenceJob): WaitReason | null {
    const occupants = this.#occupants();
    if (occupants.some(({ job }) => job.sessionId === sessionId)) return "session_busy";
    if (!this.#leases.isFree(resource)) return "resource_conflict";
    const cap = this.#providerCaps.get(providerId) ?? Number.POSITIVE_INFINITY;
    if (countOf(this.#active, providerId) >= cap) return "provider_limit";
    return this.#startPaused || occupants.length >= this.#maxActiveSlots ? "global_limit" : null;
  }

  #inOrder(): Entry[] {
    return [...this.#queue].sort(compareJobs);
  }

  /** The entries that take a slot. */
  #occupants(): Entry[] {
    return [...this.#active, ...this.#retained];
  }

  #tellIdle(): void {
    if (this.#active.size + this.#queue.size > 0 || this.#leases.isAwaited) return;
    for (const tell of this.#idleWaiters.splice(0)) tell();
  }

  #report(): void {
    this.#onStateChanged?.(this.snapshot());
  }
}

function compareJobs({ job: left }: Entry, { job: right }: Entry): number {
  const place = ({ prioritySequence }: InferenceJob) => prioritySequence ?? Number.MAX_SAFE_INTEGER;
  return jobPriorities.indexOf(left.priority) - jobPriorities.indexOf(right.priority) || place(left) - place(right);
}

function findJob(entries: Iterable<Entry>, jobId: string): Entry | undefined {
  return [...entries].find(({ job }) => job.id === jobId);
}

function countOf(entries: Iterable<Entry>, providerId: string): number {
  return [...entries].filter(({ job }) => job.providerId === providerId).length;
}
