/*
 * Feeds successive sets of waiting approvals to createApprovalAttentionSync and reads from a
 * mocked host API which records were written and which were resolved. The cases cover the normal
 * course, an answer that arrives during a write, and records that the host held beforehand.
 */
import { expect, test, vi } from "vitest";
import { taskAttentionApprovalId } from "../../../shared/attention/record-ids.ts";
import { approvalRequest } from "../../../shared/attention/records.fixture.ts";
import { createApprovalAttentionSync } from "./approval-sync.ts";

/**
 * The blank label makes the message fall back to the wording for an unnamed operation.
 */
const waiting = (id: string) => ({ id, sessionId: `thread-${id}`, permissionLabel: " " });

function startSync() {
  const api = { upsertTaskAttention: vi.fn(), resolveTaskAttention: vi.fn() };
  const recorded = () => api.upsertTaskAttention.mock.calls.map(([{ target }]) => target.approvalId);
  return { api, recorded, sync: createApprovalAttentionSync(api) };
}

test("each thread's approval is recorded once, resolved alone, and never recorded again", async () => {
  const { api, sync, recorded } = startSync();
  // The third approval has no thread to lead to, so no record is made of it.
  await sync.syncAll([waiting("a"), waiting("b"), { ...waiting("c"), sessionId: "" }]);
  await sync.syncAll([waiting("b")]);
  // "a" was resolved by the sync before, so its return must not write it again.
  await sync.syncAll([waiting("a"), waiting("b")]);
  expect(recorded()).toEqual(["a", "b"]);
  expect(api.upsertTaskAttention.mock.lastCall?.[0].message).toBe("此操作需要你的确认后才能继续。");
  expect(api.resolveTaskAttention.mock.calls).toEqual([[taskAttentionApprovalId("a")]]);
});

test("an approval that is answered while its record is on the way is resolved, and the rest give way", async () => {
  const { api, sync, recorded } = startSync();
  // The nested sync must not be awaited: it is queued behind the reconciliation that waits for
  // this very call, and both would hang. It empties the current set, so "a" is resolved right
  // after its write and the loop stops before "b".
  api.upsertTaskAttention.mockImplementationOnce(async () => void sync.syncAll([]));
  await sync.syncAll([waiting("a"), waiting("b")]);
  expect([recorded(), api.resolveTaskAttention.mock.calls.length]).toEqual([["a"], 1]);
});

test("a record from before the page was loaded is resolved after the first sync, and again if that failed", async () => {
  const { api, sync } = startSync();
  // Before the first sync nobody knows which approvals still wait, so hydrating alone may resolve
  // nothing.
  await sync.hydrate({
    records: [{ ...approvalRequest(), createdAtMs: 0, updatedAtMs: 0, unread: true, resolvedAtMs: null }],
  });
  expect(api.resolveTaskAttention).not.toHaveBeenCalled();
  api.resolveTaskAttention.mockRejectedValueOnce(new Error("Busy"));
  // Round one fails and keeps the record, round two resolves it, and round three finds nothing
  // left, which makes two calls.
  for (let round = 0; round < 3; round++) await sync.syncAll([]);
  expect(api.resolveTaskAttention).toHaveBeenCalledTimes(2);
});
