/*
 * Checks the path of a picture from stored threads to the creator: collecting, grouping into
 * batches, naming, refreshing, settling charges and opening from a notice. Small builders make
 * pictures and threads, and the threads are fed either straight to the collector or through the
 * options of a test studio. The tests then read the panel state and the recorded calls for viewed
 * results. Within a test the steps build on each other, since the studio, the mocks and the stored
 * threads change as it goes on.
 */
import { expect, test, vi } from "vitest";
import type { PromptCorvantaMediaTask } from "../../../../shared/media/generation.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { TaskAttentionTargetMissingError } from "../../../approvals/attention/attention-controller.ts";
import { createTestImageStudio } from "../revision/image-studio.fixture.ts";
import {
  type ImageResultTarget,
  type ImageStudio,
  type ImageStudioOptions,
  updateCreator,
} from "../studio/image-studio.ts";
import type { ImageHistoryEntry } from "../studio/panel-state.ts";
import type { ImageResultInfo, ImageResultItem } from "../tasks/image-task.ts";
import { settleShownCharges } from "./charges.ts";
import { collectPromptCorvantaImageHistory } from "./collect-history.ts";
import { createImageHistoryState } from "./history-state.ts";
import {
  currentPromptCorvantaImageResultTarget,
  isExactPromptCorvantaImageResultOpen,
  openPromptCorvantaImageResult,
} from "./open-result.ts";
import { refreshPromptCorvantaImageHistory } from "./refresh-history.ts";
import {
  type ImageAttention,
  promptCorvantaImageHistoryBatches,
  promptCorvantaImageResultSourceFor,
  promptCorvantaImageResultTargetForBatch,
  promptCorvantaImageResultTargetForLiveItems,
} from "./result-batches.ts";

/**
 * The task id equals the picture id, so a receipt can be matched by either. Info is merged into
 * the studio's part of the item, while changes are laid over the whole item.
 */
const picture = (
  id: string,
  batchId: string,
  changes: Partial<ImageResultItem> = {},
  info: Partial<ImageResultInfo> = {},
): ImageResultItem => ({
  ...{ id, path: `/${id}.png`, status: "completed" as const },
  promptCorvanta: { batchId, taskId: id, ...info },
  ...changes,
});

/**
 * One message with one gallery, whose items stand in stored order and are therefore collected in
 * reverse. The cast is needed because only the fields that the collector uses are filled in.
 */
const thread = (id: string, ...items: ImageResultItem[]) =>
  ({
    id,
    title: id,
    messages: [{ id: "m", timestampLabel: "12:00", blocks: [{ kind: "image_gallery", galleryId: "g", items }] }],
  }) as unknown as Session;

function createStudio(options: Partial<ImageStudioOptions> = {}, isShown = true) {
  const viewed = vi.fn();
  const studio = createTestImageStudio();
  Object.assign(studio, createImageHistoryState());
  // Visibility is read from the signal: one that is already aborted means that the page isn't in
  // sight.
  Object.assign(studio.page, { whileShown: () => (isShown ? new AbortController().signal : AbortSignal.abort()) });
  // The given options come last, so a test can replace the spy as well.
  Object.assign(studio.options, { onResultViewed: viewed, ...options });
  studio.panelState.activeView = "creator";
  return Object.assign(studio, { viewed });
}

/**
 * An id without a thread loads as null, and at most 60 threads are read. Only the limit of entries
 * varies between the tests.
 */
const read = async (sessions: Session[], entries = 40) =>
  collectPromptCorvantaImageHistory(sessions, async (id) => sessions.find((one) => one.id === id) ?? null, 60, entries);
const idsOf = (entries: ImageHistoryEntry[]) => entries.map(({ item }) => item.id);
const shown = (studio: ImageStudio) => studio.panelState.creator.results.map(({ id }) => id);

test("a batch that was begun is completed beyond the limit, and a new one isn't begun there", async () => {
  const sessions = [
    thread("a", picture("1", "x")),
    thread("b", picture("2", "y")),
    thread("c", picture("3", "z")),
    thread("d", picture("4", "x"), { ...picture("none", ""), promptCorvanta: undefined }),
  ];
  // Pictures 1 and 2 fill the limit of two. Picture 3 would begin batch z and is dropped, 4
  // completes x, and the last item doesn't come from the studio.
  expect(idsOf(await read(sessions, 2))).toEqual(["1", "2", "4"]);
});

test("the pictures of a batch come together from their threads, in the order of the order", async () => {
  const at = (batchItemIndex: number) => ({ batchItemIndex });
  // The threads arrive as 2, 1, 3. Positions 1 and 0 put picture 1 before 2, and picture 3, which
  // has no position, goes last.
  const entries = await read([
    thread("b", picture("2", "x", {}, at(1))),
    thread("a", picture("1", "x", { status: "failed" }, at(0))),
    thread("c", picture("3", "x")),
  ]);
  const [batch] = promptCorvantaImageHistoryBatches(entries);
  expect(idsOf(batch!.entries)).toEqual(["1", "2", "3"]);
  const target = promptCorvantaImageResultTargetForBatch(batch!)!;
  expect(target).toEqual({ kind: "prompt-image-result", sessionId: null, sessionIds: ["a", "b", "c"], batchId: "x" });

  const metadata = { elapsedMs: 125_000, modelLabel: " GPT ", succeededCount: 2, failedCount: 1 };
  // The same threads in another order still name the same batch, so the notice's metadata is used.
  const reordered: ImageResultTarget = { ...target, sessionId: null, sessionIds: ["c", "a", "b"] };
  const notice: ImageAttention = { kind: "prompt-image-terminal", target: reordered, metadata };
  // The model label is trimmed, and 125,000 ms become 2 minutes and 5 seconds.
  expect(promptCorvantaImageResultSourceFor(batch!, notice).provenance()).toBe(
    "上次提交 · GPT · 12:00 · 用时 2分5秒 · 2 张成功，1 张未成功",
  );
  // A notice of batch y doesn't belong here: model and duration fall away, and the counts come
  // from the entries, two completed and one failed.
  const foreign = { ...notice, target: { ...target, batchId: "y" } };
  expect(promptCorvantaImageResultSourceFor(batch!, foreign).provenance()).toBe(
    "上次提交 · 12:00 · 2 张成功，1 张未成功",
  );
});

test("live results have a target once all have ended", () => {
  const items = [picture("1", "x", { sessionId: "b" }), picture("2", "x", { sessionId: "a" })];
  // The items name b before a, but the target lists its threads sorted.
  expect(promptCorvantaImageResultTargetForLiveItems(items, "x")).toMatchObject({ sessionIds: ["a", "b"] });
  // One picture that is still being made holds back the target of the whole batch.
  const running = [...items, picture("3", "x", { status: "generating", sessionId: "c" })];
  expect(promptCorvantaImageResultTargetForLiveItems(running, "x")).toBeNull();
});

test("what was paid for is shown to whoever holds the receipt; the newest batch fills an empty creator", async () => {
  const gateway = { billingMode: "velmora", billingVersion: 1 } as const;
  const charge = { source: "velmora", currency: null, actualAmount: null } as const;
  const open = { ...gateway, billing: { ...charge, status: "unknown" } as const };
  // Picture 1 carries gateway marks and has a receipt. "foreign" has the marks but no receipt, and
  // "old" is marked only by the ending of its model name. Picture 2 has no marks and needs no
  // receipt.
  const sessions = [
    thread("a", picture("1", "x", {}, open), picture("foreign", "x", {}, gateway)),
    thread("b", picture("2", "y"), picture("old", "z", {}, { model: "gpt-image-2-c" })),
  ];
  const settled = { ...charge, status: "reported", currency: "USD", actualAmount: 0.2 };
  const receipts = [{ kind: "image", sessionId: "a", logicalTaskId: "1", billing: settled }];
  const studio = createStudio({
    loadHistory: () => read(sessions),
    loadAccountTasks: async () => receipts as PromptCorvantaMediaTask[],
  });
  await refreshPromptCorvantaImageHistory(studio);
  expect(idsOf(studio.panelState.creator.history.entries)).toEqual(["1", "2"]);
  // Batch x comes first in the history, and its hidden picture is missing from the restored
  // results too.
  expect([shown(studio), studio.viewed.mock.calls[0]![0].batchId]).toEqual([["1"], "x"]);
  expect(studio.panelState.creator.results[0]!.promptCorvanta!.billing!.status).toBe("reported");

  // The open charge is put back into the results, so that this time the poll has to settle it and
  // not the refresh.
  updateCreator(studio, { results: [picture("1", "x", {}, open)] });
  await settleShownCharges(studio);
  expect(studio.panelState.creator.results[0]!.promptCorvanta!.billing!.status).toBe("reported");

  // Out of sight, the refresh neither fills the creator nor reports a result as viewed.
  const away = createStudio({ loadHistory: () => read(sessions) }, false);
  await refreshPromptCorvantaImageHistory(away);
  expect([shown(away), away.viewed.mock.calls]).toEqual([[], []]);
});

test("a later reading wins, and a failed one keeps the list", async () => {
  const first = Promise.withResolvers<ImageHistoryEntry[]>();
  // The single answers are used up in order before the lasting one: the first call waits, the
  // second yields the picture "new", and from the third on the reading fails.
  const loadHistory = vi.fn().mockReturnValueOnce(first.promise).mockRejectedValue(new Error("offline"));
  loadHistory.mockResolvedValueOnce(await read([thread("a", picture("new", "x"))]));
  const studio = createStudio({ loadHistory });
  const readings = [refreshPromptCorvantaImageHistory(studio), refreshPromptCorvantaImageHistory(studio)];
  first.resolve([]);
  // The first reading ends after the second has begun, so its empty list is dropped and null comes
  // back.
  expect(await readings[0]).toBeNull();
  await readings[1];
  // The third reading fails: only the status changes, and the entries of the second stay.
  expect(await refreshPromptCorvantaImageHistory(studio)).toBeNull();
  const { status, entries } = studio.panelState.creator.history;
  expect([status, idsOf(entries)]).toEqual(["unavailable", ["new"]]);
});

test("a notice leads to its batch, and never replaces running work", async () => {
  const sessions = new Map(
    [thread("a", picture("1", "x")), thread("b", picture("2", "x"))].map((one) => [one.id, one]),
  );
  const studio = createStudio({ loadSession: async (id) => sessions.get(id) ?? null });
  const target: ImageResultTarget = {
    kind: "prompt-image-result",
    sessionId: null,
    sessionIds: ["a", "b"],
    batchId: "x",
  };
  const open = (changes = {}) => openPromptCorvantaImageResult(studio, { ...target, ...changes });

  // This call isn't awaited yet. The next one raises the sequence while it waits for its threads,
  // so the earlier one gives way and resolves to false.
  const overtaken = open();
  expect([await open(), await overtaken]).toEqual([true, false]);
  expect([shown(studio), currentPromptCorvantaImageResultTarget(studio)]).toEqual([["1", "2"], target]);
  expect(isExactPromptCorvantaImageResultOpen(studio, target)).toBe(true);

  // Both cases reject: a thread that loads as null, and threads that load but hold no picture of
  // the batch.
  await expect(open({ sessionIds: ["a", "gone"] })).rejects.toThrow(TaskAttentionTargetMissingError);
  await expect(open({ batchId: "gone" })).rejects.toThrow(TaskAttentionTargetMissingError);
  // Picture 2 is queued in the stored thread now, so the batch hasn't ended and isn't opened.
  sessions.set("b", thread("b", picture("2", "x", { status: "queued" })));
  expect(await open()).toBe(false);

  // A batch with open tasks counts as running work. Thread b is finished again, so the running
  // work alone explains the refusal, and the empty results stay as they are.
  updateCreator(studio, { batchTaskIds: new Map([["y", ["3"]]]), results: [] });
  sessions.set("b", thread("b", picture("2", "x")));
  expect([await open(), shown(studio)]).toEqual([false, []]);
});
