/*
 * Drives the coordinator through whole compactions with stub transactions and reads the outcome
 * from results and snapshots. Each test builds its own coordinator on the shared surface at
 * revision 4, and the transaction helper supplies a working default whose members a test replaces
 * to look inside a commit or to make an attempt fail. The cases cover a commit, failures at
 * different steps, request numbers across retries, and a restart from stored state. The
 * coordinator copies the surface it is given, so one constant can serve them all.
 */
import { expect, test, vi } from "vitest";
import type { CompactionSummary, ContextSurface } from "./compaction-state.ts";
import { ContextCompactionCoordinator } from "./coordinator.ts";
import type { CompactionTransaction } from "./transaction.ts";

const surface: ContextSurface = { revision: 4, sessionId: "s", updatedAt: "2026-01-01T00:00:00.000Z" };
const summary: CompactionSummary = { text: "So far so good.", source: "provider_summary", itemCount: 2, tokenCount: 5 };
const request = { reason: "manual", targetModelId: "m", safeBoundary: false } as const;

const transaction = (members: Partial<CompactionTransaction> = {}): CompactionTransaction => ({
  reason: "manual",
  targetModelId: "m",
  rawEvents: [],
  summarize: async () => summary,
  ...members,
});

const failing = () => transaction({ summarize: () => Promise.reject(new Error("no answer")) });

test("a compaction counts once it is committed", async () => {
  const coordinator = new ContextCompactionCoordinator(surface);
  expect(coordinator.snapshot()).toMatchObject({
    requestId: "",
    state: "requested",
    reason: null,
    attempts: 0,
    surface,
  });
  expect(coordinator.request(request)).toEqual({ status: "waiting", requestId: "compaction-1" });

  const seen: unknown[] = [];
  // Runs as both persist and append, so it sees the coordinator in the middle of the commit: the
  // snapshot passed in is already completed at revision 5, while the coordinator still says
  // summarizing at revision 4. A request made here is turned away without disturbing the running
  // attempt.
  const look = async ({ state, currentSurfaceRevision }: { state: string; currentSurfaceRevision: number }) => {
    const { state: now, surface } = coordinator.snapshot();
    seen.push([state, currentSurfaceRevision, now, surface.revision]);
    expect(coordinator.request(request)).toEqual({ status: "rejected", requestId: "compaction-1" });
    // The refusal takes queuePaused from the running attempt, so it is false although the status
    // is failed.
    expect(await coordinator.compactAtSafeBoundary(transaction())).toMatchObject({
      status: "failed",
      error: "compaction already in progress",
      queuePaused: false,
    });
  };
  const result = await coordinator.compactAtSafeBoundary(transaction({ persist: look, append: look }));
  expect(seen).toEqual([
    ["completed", 5, "summarizing", 4],
    ["completed", 5, "summarizing", 4],
  ]);
  expect(result).toMatchObject({
    status: "completed",
    requestId: "compaction-1",
    attempts: 1,
    previousSurfaceRevision: 4,
    currentSurfaceRevision: 5,
    surface: { ...surface, revision: 5, summary, tokenCount: 5 },
  });
});

test.each<[message: string, members: Partial<CompactionTransaction>]>([
  ["invalid summary shape", { summarize: async () => [] as unknown as CompactionSummary }],
  ["invalid summary token count", { summarize: async () => ({ ...summary, tokenCount: -1 }) }],
  ["invalid summary token count", { summarize: async () => ({ ...summary, tokenCount: Infinity }) }],
  ["disk full", { persist: () => Promise.reject(new Error("disk full")) }],
  [
    "too late",
    {
      // Thrown synchronously, yet it ends as a failed result, since the async #carryOut turns it
      // into a rejection.
      onStarted() {
        throw new Error("too late");
      },
    },
  ],
])("an attempt fails with %j and changes nothing", async (error, members) => {
  const coordinator = new ContextCompactionCoordinator(surface);
  const append = vi.fn();
  const result = await coordinator.compactAtSafeBoundary(transaction({ ...members, append }));
  expect(result).toMatchObject({ status: "failed", state: "failed", error, queuePaused: true, surface });
  expect(append).not.toHaveBeenCalled();
  expect(coordinator.canRetry()).toBe(true);
});

test("a retry is a new request, and the queue waits until one succeeds", async () => {
  const coordinator = new ContextCompactionCoordinator(surface);
  expect(await coordinator.retryAfterFailure()).toBeNull();
  await coordinator.compactAtSafeBoundary(failing());
  // This request takes number 2 and clears the error, but the pause from the first failure stays.
  // The next attempt uses that same number, so the retry becomes compaction-3.
  coordinator.request(request);
  expect(coordinator.snapshot()).toMatchObject({ queuePaused: true, error: null });
  await coordinator.compactAtSafeBoundary(failing());
  const retried = await coordinator.retryAfterFailure({ summarize: async () => summary });
  expect(retried).toMatchObject({ status: "completed", requestId: "compaction-3", attempts: 1, queuePaused: false });
});

test("a restored compaction goes on where it stood", async () => {
  const coordinator = new ContextCompactionCoordinator(surface);
  expect(coordinator.snapshotForPersistence()).not.toHaveProperty("targetModelId");
  expect(coordinator.snapshotForPersistence()).not.toHaveProperty("frozenRoute");
  // An explicit null is a stored value, unlike the missing route above, and must survive the round
  // trip.
  coordinator.request({ ...request, frozenRoute: null });
  await coordinator.compactAtSafeBoundary(failing());
  const stored = coordinator.snapshotForPersistence();
  expect(stored).toMatchObject({ requestSequence: 1, targetModelId: "m", frozenRoute: null });

  const restored = ContextCompactionCoordinator.restore(stored);
  expect(restored.snapshotForPersistence()).toEqual(stored);
  // A transaction isn't part of the stored state, so a failed compaction can be retried only when
  // restore is handed a new one.
  expect(restored.canRetry()).toBe(false);
  expect(ContextCompactionCoordinator.restore(stored, transaction()).canRetry()).toBe(true);

  // The greater number wins: 3 from the sequence and 7 from the id give 7, so the next request is
  // number 8.
  const ahead = { ...stored, requestSequence: 3, snapshot: { ...stored.snapshot, requestId: "compaction-7" } };
  expect(ContextCompactionCoordinator.restore(ahead).request(request).requestId).toBe("compaction-8");
});
