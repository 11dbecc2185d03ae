/*
 * Checks how generations are gathered from threads and receipts, and how the resulting tasks are
 * put into words. The builders below make a thread, a gallery item, a receipt or a finished task
 * with sensible defaults, and each test overrides only what it is about. `collect` runs the real
 * collection over such threads with an in-memory loader, so reading, matching with receipts and
 * sorting are tested together. The remaining tests call the choice of threads, the failure codes
 * and the labels directly.
 */
import { expect, test, vi } from "vitest";
import { mediaContentPolicyMessage } from "../../../../shared/media/content-policy.ts";
import type { PromptCorvantaMediaTask } from "../../../../shared/media/generation.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../shared/media/image-feedback.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import { collectDesktopMediaTasks } from "./collect-tasks.ts";
import { failureCode } from "./failure-code.ts";
import type { MediaTask } from "./media-task.ts";
import { loadSessionsBounded, type MediaSession, promptCorvantaSessionIds, titleInStudio } from "./sessions-to-read.ts";
import {
  mediaTaskBillingLabel,
  mediaTaskModelLabel,
  mediaTaskReason,
  mediaTaskRequestId,
  mediaTaskStatusLabel,
} from "./task-labels.ts";

/**
 * The billing fields that mark an item as ordered through the gateway. Spread into an item's
 * record, they make it look for a receipt.
 */
const gateway = { billingMode: "velmora", billingVersion: 1 };

/**
 * One message per entry, in the order in which the entries are written, and the key becomes the
 * message's id. A key such as "message-1767225600000-x" therefore also gives the task its time. An
 * item with a `jobId` is put into a video gallery, the others into an image gallery.
 */
function session(id: string, messages: Record<string, GalleryItem>): MediaSession {
  return {
    id,
    title: id,
    messages: Object.entries(messages).map(([messageId, item]) => ({
      ...{ id: messageId, role: "assistant", title: "", content: "", timestampLabel: "" },
      blocks: [{ kind: item.promptCorvanta?.jobId ? "video_gallery" : "image_gallery", galleryId: "g", items: [item] }],
    })),
  };
}

/**
 * `info` becomes the `promptCorvanta` record, while `changes` replaces members of the item itself,
 * such as its status or error.
 */
const item = (id: string, info: object, changes: Partial<GalleryItem> = {}): GalleryItem => ({
  ...{ id, path: "/out.png", status: "completed", prompt: "A cat" },
  promptCorvanta: { ...info },
  ...changes,
});

/**
 * By default a paid image in thread "a" that was made and delivered. Its `createdAt` of 5 lies far
 * before the threads' time of 1000, which the expected orders depend on.
 */
const receipt = (logicalTaskId: string, changes: Partial<PromptCorvantaMediaTask> = {}): PromptCorvantaMediaTask => ({
  ...{ siteId: "production", logicalTaskId, sessionId: "a", kind: "image", model: "gpt-image-2-c", createdAt: 5 },
  ...{ billingMode: "velmora", billingVersion: 1, submission: "submitted", generation: "succeeded" },
  ...{ delivery: "delivered", support: {} },
  billing: { source: "velmora", status: "pending", currency: null, actualAmount: null },
  ...changes,
});

/**
 * Each thread was last changed one second after the epoch, hence `updatedAt: 1000`. Leaving out
 * `receipts` passes no evidence at all, which differs from an empty list: that one would hide
 * every gateway item.
 */
function collect(sessions: MediaSession[], receipts?: PromptCorvantaMediaTask[]) {
  const summaries = sessions.map(({ id }) => ({ id, updatedAt: "1970-01-01T00:00:01.000Z" }));
  const load = async (id: string) => sessions.find((one) => one.id === id) ?? null;
  return collectDesktopMediaTasks(summaries, load, receipts && { tasks: receipts });
}

test("the studios' threads are read first, and only a few others", async () => {
  const ids = (count: number, prefix = "chat") =>
    Array.from({ length: count }, (_, index) => ({ id: `${prefix}-${index}` }));
  expect(promptCorvantaSessionIds(ids(100))).toHaveLength(24);
  // Three studio threads plus the first 12 of the other 45 make 15. The studio's come first
  // although they stand in the middle of the input, and "chat-12" and later are dropped.
  const mixed = promptCorvantaSessionIds([...ids(40), ...ids(3, "prompt-corvanta"), ...ids(5, "late")]);
  expect([mixed.length, mixed[0], mixed[3], mixed.at(-1)]).toEqual([15, "prompt-corvanta-0", "chat-0", "chat-11"]);

  // `running` counts the loads that are under way and `most` keeps its peak. Seven ids are read in
  // rounds of four and three, so the peak is 4.
  let running = 0;
  let most = 0;
  const load = vi.fn(async (id: string) => {
    most = Math.max(most, ++running);
    await Promise.resolve();
    running--;
    // A rejected read must leave null in its own place and not disturb the rest of its round.
    if (id === "5") throw new Error("gone");
    return id;
  });
  const read = await loadSessionsBounded(["1", "2", "3", "4", "5", "6", "7"], load);
  expect([read, most]).toEqual([["1", "2", "3", "4", null, "6", "7"], 4]);
});

test("a later attempt in a studio's thread goes by its own prompt, one in a chat by the chat's title", () => {
  expect(titleInStudio("Prompt Corvanta · A cat", "A dog\n画面风格：电影感")).toBe("A dog");
  expect(titleInStudio("Prompt Corvanta · A cat", undefined)).toBe("A cat");
  expect(titleInStudio("Plans for the harbour", "A dog")).toBe("Plans for the harbour");
});

test("what another account has paid for is left out, and a receipt alone is a task too", async () => {
  // "own" has a receipt. "foreign" is billed through the gateway but has none, and "old" is known
  // only by its model, so both are left out. "credits" uses the model that threads share and
  // carries no billing fields, so it stays.
  const thread = session("a", {
    own: item("own", { ...gateway, taskId: "own", billing: {} }),
    "message-1767225600000-x": item("foreign", { ...gateway, taskId: "foreign" }),
    old: item("old", { model: "gpt-image-2-c" }),
    credits: item("credits", { model: "gemini-nano-banana-2.1", supportId: "s-1" }),
  });
  const tasks = await collect([thread], [receipt("own"), receipt("lone", { generation: "generating", createdAt: 9 })]);
  // Newest first: "credits" has no time of its own and takes the thread's 1000, "lone" has 9 and
  // "own" has 5 from their receipts.
  expect(tasks.map(({ id, status }) => [id, status])).toEqual([
    ["credits", "succeeded"],
    ["lone", "running"],
    ["own", "succeeded"],
  ]);
  expect(tasks[0]).toMatchObject({ updatedAt: 1000, result: { url: "/out.png", supportId: "s-1" }, error: null });
  expect(tasks[1]!.input).toEqual({ sessionId: "a", model: "gpt-image-2-c" });
  // Without receipts nothing is known of the account.
  expect((await collect([thread])).map(({ id }) => id)).toContain("foreign");
});

// The first attempt would be "unknown" by its error text. The second has the same id and a message
// id without a time, so it takes over the status but inherits 1767225600000.
test("a retry in a later message replaces the task and keeps its time", async () => {
  const thread = session("a", {
    "message-1767225600000-x": item(
      "one",
      {},
      { status: "failed", error: PROMPT_CORVANTA_IMAGE_FEEDBACK.submissionUncertain },
    ),
    later: item("one", {}, { status: "generating" }),
  });
  expect(await collect([thread])).toMatchObject([{ id: "one", status: "running", createdAt: 1767225600000 }]);
});

// No thread is given, so status, error and reason come from the receipt alone. In the second row
// the generation is still "pending", yet a submitted image order counts as succeeded.
test.each([
  [{ generation: "succeeded", delivery: "pending" }, "succeeded", null, "生成已完成，结果尚未保存到本地。"],
  [{ generation: "pending", submission: "submitted" }, "succeeded", null, "生成已完成，结果尚未保存到本地。"],
  [{ generation: "succeeded", delivery: "failed" }, "succeeded", null, "生成已完成，结果保存失败，请查看任务。"],
  [{ generation: "cancelled" }, "failed", "provider_rejected", "生成未成功，打开任务查看原因。"],
  [
    { generation: "failed", errorCode: "velmora_model_unavailable" },
    "failed",
    "velmora_model_unavailable",
    "这个模型目前不可用，请换一个模型。",
  ],
  [
    { generation: "pending", submission: "unknown" },
    "unknown",
    null,
    "生成结果待核实。为避免重复生成，任务不会自动重新提交。",
  ],
] as const)("a receipt with %o", async (state, status, code, reason) => {
  const [task] = await collect([], [receipt("one", state)]);
  expect([task!.status, task!.error?.code ?? null, mediaTaskReason(task!)]).toEqual([status, code, reason]);
});

// The receipt has no error code here, so the reason must come from the gallery item, while
// "failed" must win over the unknown submission.
test("an order that the gateway has refused reads so, with what to do", async () => {
  const refused = { generation: "failed", submission: "unknown", delivery: "pending" } as const;
  const codes = { billing: "余额不足，请充值后重试。", invalid_request: "生成参数或参考素材未被接受，请检查后重试。" };
  for (const [errorCode, reason] of Object.entries(codes)) {
    const failed = item("one", { ...gateway, taskId: "one", errorCode }, { status: "failed", error: "…" });
    const [task] = await collect([session("a", { failed })], [receipt("one", refused)]);
    expect(mediaTaskReason(task!)).toBe(reason);
  }
});

// The prefix of the provider is cut from a code. Without a code the text decides, and the text of
// an uncertain submission wins even over the code "timeout".
test.each([
  ["video_provider_rate_limit", "anything", "rate_limit"],
  [undefined, mediaContentPolicyMessage("released"), "content_policy"],
  [undefined, "生成供应商请求过于频繁，请稍后重试。", "rate_limit"],
  ["timeout", PROMPT_CORVANTA_IMAGE_FEEDBACK.submissionUncertain, "execution_uncertain"],
  [undefined, null, "provider_rejected"],
])("the failure %s with the text %s is %s", (code, message, expected) => {
  expect(failureCode(code, message)).toBe(expected);
});

const task = (changes: Partial<MediaTask>): MediaTask => ({
  ...{ id: "one", kind: "image", status: "failed", input: {}, updatedAt: 0, error: null, result: null },
  ...changes,
});

// The same kind of uncertain code reads differently by status: a failed task simply reads as
// failed, a running one as not yet answered.
test.each([
  [{ status: "failed", error: { code: "content_policy" } }, "内容审核不通过"],
  [{ status: "failed", error: { code: "unavailable" } }, "繁忙"],
  [{ status: "failed", error: { code: "invalid_request" } }, "参数不符合要求"],
  // Its outcome is known by now.
  [{ status: "failed", error: { code: "execution_uncertain" } }, "失败"],
  [{ status: "running", error: { code: "pending_unknown" } }, "接口未返回"],
  [{ status: "saving" }, "生成中"],
] as const)("%o reads %s", (outcome, label) => {
  expect(mediaTaskStatusLabel(task(outcome))).toBe(label);
});

test("names, numbers and charges", () => {
  // A known model has a name of its own, an unknown image model loses its "gpt-", an unknown video
  // model keeps its id, and a missing one is named by its kind.
  const model = (kind: MediaTask["kind"], id?: string) => mediaTaskModelLabel(task({ kind, input: { model: id } }));
  expect([
    model("image", "gpt-image-2-c"),
    model("image", "gpt-image-9"),
    model("video", "gpt-x"),
    model("video"),
  ]).toEqual(["GPT-Image2", "image-9", "gpt-x", "视频模型"]);
  // A `support` record, even an empty one, rules out the id in `input`. An id equal to the task's
  // own isn't shown either.
  expect([
    mediaTaskRequestId(task({ support: {}, input: { supportId: "s" } })),
    mediaTaskRequestId(task({ input: { supportId: "one" } })),
    mediaTaskRequestId(task({ error: { code: "", supportId: "s" } })),
  ]).toEqual([undefined, undefined, "s"]);
  // Null has to be passed explicitly, since undefined would bring back the default "USD". An
  // amount without a currency can't be shown as settled.
  const charge = (status: "reported" | "refunded" | "unknown", currency: string | null = "USD") =>
    mediaTaskBillingLabel({ status, currency, actualAmount: 0.5 }, "seedance-2.5");
  expect([charge("reported"), charge("reported", null), charge("refunded"), charge("unknown")]).toEqual([
    "已结算 $0.50",
    "费用待核实",
    "已退款",
    "费用待核实",
  ]);
});
