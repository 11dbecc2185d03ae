/*
 * Checks how failures are worded, which support line is chosen, which films an account may see,
 * and how the history is collected and read again. The tables call one function per row, while the
 * last test runs readHistory on a test studio with a mocked loader. The entry, receipt and gateway
 * helpers build records that match each other by default, so a case states only what differs. Most
 * expected texts are Chinese, so a test that changes the language has to change it back.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { CHARGE_NOTES } from "../../../../../shared/media/failure-words.ts";
import type { PromptCorvantaMediaTask } from "../../../../../shared/media/generation.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../../shared/media/image-feedback.ts";
import { VIDEO_QUEUE_FULL, VIDEO_REFERENCE_REJECTION } from "../../../../../shared/media/video-feedback.ts";
import type { SessionMessage } from "../../../../../shared/session/session.ts";
import { setLanguage } from "../../../../texts/texts.ts";
import type { MediaSession } from "../../media-tasks/sessions-to-read.ts";
import { createTestVideoStudio } from "../studio.fixture.ts";
import type { PromptCorvantaGalleryInfo, PromptCorvantaVideoHistoryEntry } from "../video-records.ts";
import { collectPromptCorvantaVideoHistory } from "./collect-history.ts";
import { friendlyFailure, localVideoSubmissionFailure } from "./failure-texts.ts";
import { readHistory } from "./read-history.ts";
import { promptCorvantaVideoInvestigationLabel } from "./support-line.ts";
import { isVisibleTo } from "./visible-history.ts";

/**
 * Serves as both input and expected text below, because this message has to pass through
 * unchanged.
 */
const { submissionUncertain } = PROMPT_CORVANTA_IMAGE_FEEDBACK;

// A row holds the raw message and the text the user gets. Messages already fit to read stay as
// they are, and known codes or phrases become a sentence, even with a line break in the middle.
// Anything else gets the general text, so an address in a network error isn't shown.
test.each([
  ["video_queue_full", VIDEO_QUEUE_FULL],
  [VIDEO_REFERENCE_REJECTION, VIDEO_REFERENCE_REJECTION],
  [submissionUncertain, submissionUncertain],
  ["这次请求可能已经扣费，重试前请先查看账单。", "这次请求可能已经扣费，重试前请先查看账单。"],
  ["找不到参考素材或输出文件夹，请重新选择。", "找不到参考素材或输出文件夹，请重新选择。"],
  ["已达到每日\n使用上限", "同时进行的视频任务已达上限，请等待已有任务完成。"],
  ["PROMPT_IS_TOO_LONG", "视频 Prompt 过长，请缩短后重试。"],
  ["Insufficient credits", "视频次数不足，请先兑换。"],
  ["ECONNRESET at 10.0.0.1", "视频生成未成功，请重试。"],
])("%j is told as %j", (message, text) => {
  expect(friendlyFailure(message)).toBe(text);
});

test("what the host says of a charge is told in English too", () => {
  setLanguage("en-US");
  // Registered before the expectation, so that the language is restored even when the expectation
  // fails. Otherwise the Chinese texts expected by later tests would come out in English.
  onTestFinished(() => setLanguage("zh-CN"));
  expect(friendlyFailure(CHARGE_NOTES.notSubmitted)).toBe("Nothing was ordered or charged.");
});

test("the support line says whether the order ever left", () => {
  const supportId = "0f8fad5b-d9cb-469f-a165-70867728950e";
  // The given members come last and override the defaults, as status 500 does in the last case.
  const failed = (members: object) =>
    localVideoSubmissionFailure({ status: 400, code: "invalid_reference", ...members });
  const line = (id: string, isPending: boolean, failure?: ReturnType<typeof failed>) =>
    promptCorvantaVideoInvestigationLabel(id, "job", isPending, failure);
  // The first two IDs equal the job's own ID and count as none, and " S1 " is trimmed. A malformed
  // support ID is dropped, but the line still says that nothing was submitted. Status 500 yields
  // no failure, so the line falls back to the missing ID.
  expect([
    line("job", true),
    line("job", false),
    line(" S1 ", false),
    line("", false, failed({ supportId: "no uuid" })),
    line("", false, failed({ supportId })),
    line("", false, failed({ status: 500 })),
  ]).toEqual([
    "任务ID获取中…",
    "供应商未返回任务ID",
    "排查编号：S1",
    "尚未提交到 Velmora",
    `尚未提交到 Velmora · Corvanta 排查编号：${supportId}`,
    "供应商未返回任务ID",
  ]);
});

const entry = (jobId: string, info: PromptCorvantaGalleryInfo = {}): PromptCorvantaVideoHistoryEntry => ({
  id: `thread:${jobId}`,
  sessionId: "thread",
  threadTitle: "",
  timestampLabel: "",
  item: { id: jobId, path: "/a.mp4", status: "completed", promptCorvanta: { jobId, ...info } },
});
/**
 * The cast allows a partial record: by default it holds just the three members that isVisibleTo
 * compares, and they fit entry("job").
 */
const receipt = (members: Partial<PromptCorvantaMediaTask> = {}) =>
  ({ kind: "video", sessionId: "thread", logicalTaskId: "job", ...members }) as PromptCorvantaMediaTask;
const gateway = { billingMode: "velmora", billingVersion: 1 };

// The held receipt is null where the account has none. In the last row the model alone marks the
// film as the gateway's, yet gives no valid billing contract, so even a fitting receipt doesn't
// show it.
test.each<[string, PromptCorvantaGalleryInfo, PromptCorvantaMediaTask | null, boolean]>([
  ["without a mark of the gateway", {}, null, true],
  ["with its receipt", gateway, receipt(), true],
  ["without a receipt", gateway, null, false],
  ["with a picture's receipt", gateway, receipt({ kind: "image" }), false],
  ["with another thread's receipt", gateway, receipt({ sessionId: "other" }), false],
  ["billed by another version", { ...gateway, billingVersion: 2 }, receipt(), false],
  ["marked by its model alone", { model: "wan3.0-video" }, receipt(), false],
])("a film %s is shown or hidden", (_, info, held, isShown) => {
  expect(isVisibleTo(held ? [held] : [], entry("job", info))).toBe(isShown);
});

test("the history is newest first, and leaves out what the studio didn't make or can't read", async () => {
  const message = (id: string, ...jobIds: string[]): SessionMessage => ({
    ...{ id, role: "assistant", title: "", content: "", timestampLabel: id },
    blocks: [{ kind: "video_gallery", galleryId: id, items: [...jobIds.map(made), other] }],
  });
  // It has no promptCorvanta record, so it must be absent from the history although each gallery
  // contains it.
  const other = { id: "other", path: "/b.mp4", status: "completed" } as const;
  const made = (id: string) => ({ ...other, id, promptCorvanta: { jobId: id } });
  const sessions: Record<string, MediaSession> = {
    a: { id: "a", title: "", messages: [message("1", "one", "two"), message("2", "three")] },
    c: { id: "c", title: "", messages: [message("3", "four")] },
  };
  const summaries = ["a", "b", "c"].map((id) => ({ id, title: `Thread ${id}` }));
  // Thread b has no session and rejects, which must not cost the entries of a and c.
  const load = async (id: string) => sessions[id] ?? Promise.reject(new Error("unreadable"));
  const history = await collectPromptCorvantaVideoHistory(summaries, load);
  // Within a thread both messages and their items are reversed: "three" from message 2, then "two"
  // before "one" from message 1.
  expect(history.map(({ threadTitle, item }) => [threadTitle, item.id])).toEqual([
    ...[
      ["Thread a", "three"],
      ["Thread a", "two"],
      ["Thread a", "one"],
    ],
    ["Thread c", "four"],
  ]);
  // Four entries are available, and the last argument cuts them to two.
  expect(await collectPromptCorvantaVideoHistory(summaries, load, 60, 2)).toHaveLength(2);
});

test("of two reads only the later one counts, and it keeps what it didn't see", async () => {
  // Left open, so that the first read can be made to finish after the second.
  const first = Promise.withResolvers<PromptCorvantaVideoHistoryEntry[]>();
  const loadHistory = vi
    .fn()
    .mockReturnValueOnce(first.promise)
    .mockResolvedValueOnce([entry("new")]);
  const studio = createTestVideoStudio({}, { loadHistory });
  const paid = entry("paid", gateway);
  studio.state.history.entries = [entry("old"), paid];
  // Not awaited yet: the second read has to start while this one is still pending.
  const overtaken = readHistory(studio);
  await readHistory(studio);
  first.resolve([entry("late")]);
  // The overtaken read resolves to null, and its entry "late" never reaches the state.
  expect(await overtaken).toBeNull();
  // Without a receipt, a paid film belongs to another account.
  expect(studio.state.history.entries.map(({ item }) => item.id)).toEqual(["new", "old"]);
});
