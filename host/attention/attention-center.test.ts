import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { approvalRequest, attentionRequest, imageRequest } from "../../shared/attention/records.fixture.ts";
import type { TaskAttentionRequest } from "../../shared/attention/records.ts";
import { createTestFolder } from "../test-folder.fixture.ts";
import { TaskAttentionCenter, TOMBSTONE_RETENTION_MS } from "./attention-center.ts";

function startStore() {
  const folder = createTestFolder();
  const filePath = join(folder, "task-attention.json");
  const reportError = vi.fn();
  const open = (now = 1000) => new TaskAttentionCenter({ filePath, now: () => now, reportError });
  return { folder, filePath, reportError, open };
}

const batchOf = (sessionIds: string[]) =>
  attentionRequest("prompt-image-terminal", "failed", {
    kind: "prompt-image-result",
    sessionId: null,
    sessionIds,
    batchId: "b",
  });
const design = (status: "succeeded" | "cancelled") =>
  attentionRequest("image-to-ui-terminal", status, {
    kind: "image-to-ui-result",
    documentId: "d",
    revisionId: null,
    jobId: "j",
  });

test.each([
  ["the id of another outcome", { ...imageRequest(), status: "failed" }],
  ["a kind that doesn't suit its target", { ...imageRequest(), kind: "prompt-video-terminal" }],
  ["a finished design without revision", design("succeeded")],
  ["a batch without sessions", batchOf([])],
  ["a session named twice", batchOf(["a", "a"])],
  ["an absent turn", { ...approvalRequest(), target: { ...approvalRequest().target, turnMessageId: undefined } }],
  ["a negative count", { ...imageRequest(), metadata: { failedCount: -1 } }],
])("refuses %s", (_, request) => {
  expect(() =>
    startStore()
      .open()
      .upsert(request as TaskAttentionRequest),
  ).toThrow("Invalid task attention request");
});

test("a repeated report renews the words and never makes a record unread again", () => {
  const center = startStore().open();
  const [image, approval] = [imageRequest(), approvalRequest()];
  for (const request of [image, approval, design("cancelled")]) center.upsert(request);
  center.markViewed(approval.id);
  expect(center.resolve(image.id)).toMatchObject({ unreadCount: 3, imageUnreadCount: 2, approvalUnreadCount: 1 });

  center.markViewed(image.id);
  center.resolve(approval.id);
  expect(center.upsert({ ...image, title: "New" })).toMatchObject({
    created: false,
    record: { title: "New", unread: false },
  });
  expect(center.upsert(approval)).toMatchObject({ record: { status: "resolved" }, snapshot: { unreadCount: 1 } });
});

test("a later start drops what was read long ago, and keeps what still waits", () => {
  const { open } = startStore();
  const center = open();
  const waiting = [batchOf(["a", "b"]), approvalRequest("waiting")];
  for (const request of [imageRequest(), approvalRequest(), ...waiting]) center.upsert(request);
  center.markViewed(imageRequest().id);
  center.resolve(approvalRequest().id);
  expect(open(1000 + TOMBSTONE_RETENTION_MS).snapshot()).toEqual(center.snapshot());
  expect(open(1001 + TOMBSTONE_RETENTION_MS).snapshot().records).toMatchObject(waiting.toReversed());
});

test.each(['"unread"', '"batchId"'])("a file with an unknown member beside %s is moved aside", (member) => {
  const { open, folder, filePath, reportError } = startStore();
  open().upsert(imageRequest());
  writeFileSync(filePath, readFileSync(filePath, "utf8").replace(member, `"extra":1,${member}`));
  expect(open().snapshot().records).toEqual([]);
  expect(readdirSync(folder)).toEqual(["task-attention.json.corrupt-1000"]);
  expect(reportError).toHaveBeenCalledOnce();
});

test("a file that can't be read or written stays, and the records live on in memory", () => {
  const { open, folder, filePath, reportError } = startStore();
  mkdirSync(filePath);
  expect(open().upsert(imageRequest()).snapshot.unreadCount).toBe(1);
  expect(readdirSync(folder)).toEqual(["task-attention.json"]);
  expect(reportError.mock.calls.map(([{ message }]) => message.split(" ").at(-1))).toEqual(["restored", "persisted"]);
});
