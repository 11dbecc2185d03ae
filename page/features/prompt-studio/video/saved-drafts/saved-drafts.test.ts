/*
 * Runs a scripted video studio through saving, leaving, restoring and handing over prompt drafts.
 * Each test opens its studio through `startVideoStudio`, changes it by typing or by replacing its
 * state, and compares the stored prompts, the notices and the state with what a user should find.
 * Saves are asynchronous, so a test awaits the operation or polls with `eventually` before it
 * reads the drafts. Failures are played by swapping the persist method on the api that the studio
 * already holds.
 */
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { CorvantaApi } from "../../../../../bridge/bridge-api.ts";
import { onePixel } from "../../../../../host/agent/turn/scripted-host.fixture.ts";
import { folderWith } from "../../../../../host/test-folder.fixture.ts";
import { eventually } from "../../../../../shared/eventually.fixture.ts";
import type { VideoHandoff } from "../../../../../shared/media/feed-media.ts";
import { resetPromptCorvantaVideoAccount } from "../controls/account-reset.ts";
import { startNewVideoTask } from "../controls/leave-draft.ts";
import { openPromptCorvantaVideoDraftPrompt } from "../entries/open-chat-draft.ts";
import { restorePromptCorvantaVideoRevisionDraft } from "../entries/recover-draft.ts";
import { startVideoStudio, type } from "../host-studio.fixture.ts";
import { beginReferenceUpload } from "../references/upload-batch.ts";
import { testReference } from "../studio.fixture.ts";
import { flushVideoDraft, scheduleVideoDraftSave } from "./save-draft.ts";

/**
 * Keeps the Map's insertion order, so the expectations check the order of the drafts as well as
 * their text.
 */
const promptsOf = (studio: { savedVideoDrafts: Map<string, { prompt: string }> }) =>
  [...studio.savedVideoDrafts.values()].map(({ prompt }) => prompt);

test("a draft that is left is kept, and the newest comes back after a restart with its picture", async () => {
  const { open, restart } = await startVideoStudio();
  const studio = open();
  type(studio, "Waves");
  await startNewVideoTask(studio);
  const path = join(folderWith({ "cat.png": onePixel }), "cat.png");
  studio.state = { ...studio.state, prompt: "A cat", mode: "reference", references: [testReference({ path })] };
  await flushVideoDraft(studio);
  expect(promptsOf(studio)).toEqual(["Waves", "A cat"]);

  const next = await restart();
  await restorePromptCorvantaVideoRevisionDraft(next);
  expect(next.state).toMatchObject({ prompt: "A cat", references: [{ path, role: "reference_image" }] });
  // The order is turned round by the restart: "Waves" was stored first, yet "A cat", the newest,
  // now leads and is the one restored.
  expect([promptsOf(next), next.notices]).toEqual([["A cat", "Waves"], ["已恢复上次保存的视频 Prompt 草稿"]]);
});

test("what is typed during a save is saved too, and a failed save keeps the user with the draft", async () => {
  const { open, api } = await startVideoStudio();
  // Taken before the override below, which still needs the working save to store the draft.
  const save = api.persistPromptCorvantaRevisionDraft!;
  const answers = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  const prompts: string[] = [];
  const studio = open({
    api: {
      async persistPromptCorvantaRevisionDraft(draft) {
        // `push` returns the new length, so the first save waits for answer 0 and the second for
        // answer 1; a third would find none and go straight on. The prompt is recorded before the
        // wait, which lets the test see that a save has begun.
        await answers[prompts.push(draft.context.prompt) - 1]?.promise;
        return save(draft);
      },
    } as CorvantaApi,
  });
  type(studio, "Wa");
  const flushing = flushVideoDraft(studio);
  // The first save must have taken "Wa" before more is typed. Otherwise the flush could store
  // "Waves" at once and nothing would have been typed during a save.
  await eventually(() => expect(prompts).toEqual(["Wa"]));
  type(studio, "Waves");
  for (const { resolve } of answers) resolve();
  // Elements are evaluated from left to right, so the drafts are read after the flush has ended.
  // Two saves leave one draft, because the second replaces the first.
  expect([await flushing, prompts, promptsOf(studio)]).toEqual([true, ["Wa", "Waves"], ["Waves"]]);

  type(studio, "Waves at dawn");
  Object.assign(studio.options.api, { persistPromptCorvantaRevisionDraft: () => Promise.reject(new Error("full")) });
  await startNewVideoTask(studio);
  expect(studio.state).toMatchObject({ prompt: "Waves at dawn", statusText: "草稿保存失败，请重试" });
});

test("what the last window had no time to save comes back from a full disk too", async () => {
  const { open, restart, api } = await startVideoStudio();
  // Lives outside the studio, so its content outlasts the restart as a window's storage would.
  const stored = new Map<string, string>();
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
    removeItem: (key: string) => void stored.delete(key),
  });
  const studio = open();
  type(studio, "Waves");
  // Scheduled but not flushed: the restart comes before the draft is stored, so "Waves" can only
  // return from the stubbed storage.
  scheduleVideoDraftSave(studio);
  const next = await restart();
  // A save can also fail by resolving with `ok: false`; the test before this one covers a rejected
  // promise.
  const refusal = { ok: false, code: "storage_failed", message: "full" } as const;
  Object.assign(next.options.api, { persistPromptCorvantaRevisionDraft: async () => refusal });
  await restorePromptCorvantaVideoRevisionDraft(next);
  expect([next.state.prompt, promptsOf(next)]).toEqual(["Waves", []]);
  Object.assign(next.options.api, api);
  expect([await flushVideoDraft(next), promptsOf(next)]).toEqual([true, ["Waves"]]);
});

test("while a reference is prepared, the draft's own save waits without a word", async () => {
  const { open } = await startVideoStudio();
  const studio = open();
  // Only these two timers are faked, so promises still settle by themselves. The hook below
  // restores the real ones even when an expectation fails.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  type(studio, "Waves");
  const isPrepared = beginReferenceUpload(studio, 1);
  scheduleVideoDraftSave(studio);
  vi.advanceTimersByTime(2_500);
  expect(studio.notices).toEqual([]);
  // Calling this ends the upload begun above; one more second is then enough for the waiting save
  // to start.
  isPrepared();
  vi.advanceTimersByTime(1_000);
  vi.useRealTimers();
  await eventually(() => expect(promptsOf(studio)).toEqual(["Waves"]));
});

test("a save that ends after a change of account shows nothing to the next one", async () => {
  const { open } = await startVideoStudio();
  const studio = open();
  type(studio, "Waves");
  const flushing = flushVideoDraft(studio);
  // Runs while the flush is still pending. The flush then reports false, and neither a draft nor a
  // status is left for the next account.
  resetPromptCorvantaVideoAccount(studio);
  expect([await flushing, promptsOf(studio), studio.state.prompt, studio.videoDraftSaveStatus]).toEqual([
    ...[false, [], "", ""],
  ]);
});

const handoff: VideoHandoff = {
  source: { kind: "assistant-message", sessionId: "chat", messageId: "plan" },
  prompt: "A plan",
};

test("a chat's plan that is handed over twice opens once, with what the user has made of it", async () => {
  const { open, restart } = await startVideoStudio();
  const studio = open();
  // Both calls start before either has finished, so the second can't rely on a draft that the
  // first has already stored.
  const opened = await Promise.all([1, 2].map(() => openPromptCorvantaVideoDraftPrompt(studio, handoff)));
  expect([opened, promptsOf(studio), studio.state.statusText]).toEqual([
    ...[[true, true], ["A plan"], "方案已带入，请在01生成设置中添加产品参考图"],
  ]);
  type(studio, "A better plan");
  await startNewVideoTask(studio);
  const next = await restart();
  // The same source leads back to the edited draft: "A better plan" stays, and "A plan" is not put
  // over it.
  expect(await openPromptCorvantaVideoDraftPrompt(next, handoff)).toBe(true);
  expect([next.state.prompt, promptsOf(next)]).toEqual(["A better plan", ["A better plan"]]);
});

test("a plan whose pictures no model takes is refused, and the studio keeps its draft", async () => {
  const { open } = await startVideoStudio();
  const studio = open();
  type(studio, "Waves");
  const picture = { name: "a.png", kind: "image", role: "reference_image", size: 1 } as const;
  // Eleven pictures with distinct ids and paths, so they can't be merged as duplicates and their
  // number is what gets refused.
  const references = Array.from({ length: 11 }, (_, index) => ({ ...picture, id: `${index}`, path: `/${index}.png` }));
  expect(await openPromptCorvantaVideoDraftPrompt(studio, { ...handoff, references })).toBe(false);
  expect([studio.state.prompt, studio.notices]).toEqual([
    "Waves",
    ["本轮参考图片数量超过当前模型支持的上限，请减少图片或更换模型后重试。"],
  ]);
});
