/*
 * Tracks which leases are held and which requests wait in line for one. A caller asks `isFree` and
 * then calls `take`, or queues with `waitFor`. `giveBack` only removes a lease; it wakes nobody,
 * so waiting requests move on only through `grantNext`, which grants at most one per call and
 * returns false when none can be met.
 */
import { canonicalPath, conflicts, type ResourceLease, type ResourceLeaseRequest } from "./resource-leases.ts";

interface LeaseWaiter {
  readonly request: ResourceLeaseRequest;
  readonly jobId: string;
  readonly granted: PromiseWithResolvers<ResourceLease>;
}

/** The leases of all running work, and who waits for one. */
export class HeldLeases {
  readonly #held = new Set<ResourceLease>();
  readonly #waiters = new Set<LeaseWaiter>();
  #releaseCount = 0;

  get releaseCount(): number {
    return this.#releaseCount;
  }

  get isAwaited(): boolean {
    return this.#waiters.size > 0;
  }

  /**
   * Looks at held leases only: a request can be free while others still wait in line.
   */
  isFree(request: ResourceLeaseRequest): boolean {
    return ![...this.#held].some((lease) => conflicts(lease, request));
  }

  /**
   * Doesn't check for conflicts; that is up to the caller. Paths are made canonical against the
   * workspace before they are kept.
   */
  take({ workspacePath, ownedPaths, access }: ResourceLeaseRequest, jobId: string): ResourceLease {
    const lease = {
      jobId,
      workspacePath: canonicalPath(workspacePath, "."),
      ownedPaths: ownedPaths.map((path) => canonicalPath(workspacePath, path)),
      access,
    };
    this.#held.add(lease);
    return lease;
  }

  /** Granted by a later `grantNext`. */
  waitFor(request: ResourceLeaseRequest, jobId: string): Promise<ResourceLease> {
    const granted = Promise.withResolvers<ResourceLease>();
    this.#waiters.add({ request, jobId, granted });
    return granted.promise;
  }

  /** Grants the first request in line that can be met, and returns true if there was one. */
  grantNext(): boolean {
    // A set keeps the order of arrival, so the oldest request that fits wins; one that is blocked
    // doesn't hold up those behind it.
    const waiter = [...this.#waiters].find(({ request }) => this.isFree(request));
    if (!waiter) return false;
    this.#waiters.delete(waiter);
    // The lease is held before the waiter's code resumes, so the next `isFree` already counts it.
    waiter.granted.resolve(this.take(waiter.request, waiter.jobId));
    return true;
  }

  giveBack(lease: ResourceLease): void {
    // Leases are told apart by identity, and giving one back twice counts once.
    if (this.#held.delete(lease)) this.#releaseCount++;
  }

  refuseWaiters(reason: string): void {
    for (const { granted } of this.#waiters) granted.reject(new Error(reason));
    this.#waiters.clear();
  }
}
