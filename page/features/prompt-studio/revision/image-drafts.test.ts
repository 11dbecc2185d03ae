/*
 * Tests how picture drafts get into the creator, are revised there, are saved and come back. Each
 * test builds a studio without a screen from the fixture, changes it through the functions that
 * the page uses, and reads the panel state, the notices or the collaboration's snapshot. Fake host
 * calls and a fake storage let the tests control when a save ends and what a restarted window
 * finds.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { imageContext, proposalFor } from "../../../../shared/media/revision/contexts.fixture.ts";
import type { ImageRevisionContext } from "../../../../shared/media/revision/records.ts";
import type { SaveDraftRequest, SavedDraft } from "../../../../shared/media/targets/records.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { updateTask } from "../studio/image-studio.ts";
import type { ImageResultItem, ReferenceImage } from "../tasks/image-task.ts";
import { openPromptCorvantaContinuation } from "./continue-image.ts";
import { ensurePromptCorvantaImageAiCollaboration } from "./image-context.ts";
import { createTestImageStudio } from "./image-studio.fixture.ts";
import { keepImageDrafts } from "./kept-image-drafts.ts";
import { openPromptCorvantaImageRevision } from "./open-revision.ts";
import { restorePromptCorvantaImageRevisionDrafts } from "./restore-image-drafts.ts";
import { persistPromptCorvantaImageRevisionDraft } from "./save-draft.ts";

/**
 * `change` replaces whole fields: a new `promptCorvanta` isn't merged with this one.
 */
const picture = (change: Partial<ImageResultItem> = {}): ImageResultItem => ({
  ...{ id: "one", path: "/one.png", status: "completed", prompt: "A cat", sessionId: "chat" },
  promptCorvanta: { taskId: "cat", aspectRatio: "3:4", referenceImagePaths: ["/a.png"] },
  ...change,
});
const reference: ReferenceImage = { id: "own", path: "/a.png", name: "a.png", role: "style", dataUrl: null };

test("a continued picture takes the place of its own task, and a full list refuses it", async () => {
  const studio = createTestImageStudio([{ id: "cat", prompt: "Old", status: "failed" }, { prompt: "Other" }]);
  expect(openPromptCorvantaContinuation(studio, picture())).toBe(true);
  const { tasks, selectedTaskId, prompt, results } = studio.panelState.creator;
  // The failed task is found by the task id in the picture. Its prompt "Old" differs from "A cat",
  // but only a draft counts as edited, so the new task takes its index and "Other" stays second.
  expect(tasks.map((task) => task.prompt)).toEqual(["A cat", "Other"]);
  expect([tasks[0]!.id === selectedTaskId, prompt, results.length]).toEqual([true, "A cat", 1]);
  // The continuation is opened before its reference picture has been read; the data arrives later.
  await vi.waitFor(() =>
    expect(studio.panelState.creator.tasks[0]!.referenceImages[0]!.dataUrl).toContain("data:image"),
  );

  // Pressed again after the user has changed the prompt.
  updateTask(studio, selectedTaskId, { prompt: "A cat in the snow" });
  // This time the match is a draft whose prompt differs from the picture's. It is selected as it
  // stands, and the call still returns true.
  expect(openPromptCorvantaContinuation(studio, picture())).toBe(true);
  // `toMatchObject` wants arrays of equal length, so this also shows that no third task was added.
  expect(studio.panelState.creator).toMatchObject({ prompt: "A cat in the snow", tasks: [{}, { prompt: "Other" }] });

  const full = createTestImageStudio([1, 2, 3, 4].map((prompt) => ({ prompt: String(prompt) })));
  const before = full.panelState;
  expect(openPromptCorvantaContinuation(full, picture())).toBe(false);
  // The same `panelState` object shows that a refusal replaces nothing, not even with an equal
  // copy.
  expect([full.panelState === before, full.notices]).toEqual([true, ["最多保留 4 个待处理任务"]]);
  expect(openPromptCorvantaContinuation(full, picture({ prompt: " " }))).toBe(false);
});

test("a revision from the chat is opened once, and keeps the work that was done on it", () => {
  const studio = createTestImageStudio([{}, { prompt: "Other" }]);
  const context = imageContext({
    sessionId: "chat",
    contextVersion: 5,
    references: [{ id: "theirs", name: "a.png", kind: "image", role: "style" }],
  });
  // The suggestion names the reference by its id in the chat's context, "theirs", while the
  // picture that comes along has the id "own".
  const suggestion = { referenceId: "theirs", role: "style" } as const;
  const revision = (prompt: string) => ({
    kind: "image" as const,
    context,
    proposal: proposalFor(context, { prompt, referenceSuggestions: [suggestion] }),
    sourceResult: null,
    referenceImages: [reference],
  });
  // Opens a revision the way the chat does and returns the collaboration of whichever task is then
  // selected.
  const open = (prompt: string) => {
    expect(openPromptCorvantaImageRevision(studio, revision(prompt))).toBe(true);
    const { tasks, selectedTaskId } = studio.panelState.creator;
    const task = tasks.find(({ id }) => id === selectedTaskId)!;
    return { count: tasks.length, collaboration: ensurePromptCorvantaImageAiCollaboration(studio, task) };
  };
  const first = open("A dog");
  expect(first.count).toBe(2);
  // The version is taken over from the context, and the suggestion now points to "own", the id
  // that the task's reference has.
  expect(first.collaboration.snapshot()).toMatchObject({
    state: "proposal",
    contextVersion: 5,
    proposal: { prompt: "A dog", referenceSuggestions: [{ referenceId: "own" }] },
  });
  first.collaboration.apply();
  // Getting the identical object back means that the applied proposal wasn't thrown away by
  // opening the same revision again.
  expect(open("A dog").collaboration).toBe(first.collaboration);
  // A different proposal is shown in its place, still without a third task.
  const other = open("A bird");
  expect([other.count, other.collaboration.snapshot().proposal?.prompt]).toEqual([2, "A bird"]);
});

test("another setting or reference ends a revision, and keeps only its constraints", () => {
  const studio = createTestImageStudio([{ id: "cat", prompt: "A cat" }]);
  const ensure = () => ensurePromptCorvantaImageAiCollaboration(studio, studio.panelState.creator.tasks[0]!);
  const first = ensure();
  first.setConstraints(["保持主体不变"]);
  updateTask(studio, "cat", { prompt: "A [city] cat" });
  // The prompt isn't part of the context key, so the collaboration must remain the same object and
  // follow the new text.
  expect(ensure()).toBe(first);
  expect(first.snapshot()).toMatchObject({ prompt: "A [city] cat", variables: [{ label: "城市", value: "[city]" }] });
  updateTask(studio, "cat", { aspectRatio: "3:4" });
  // The aspect ratio is part of the key. The version stands at 4 after three changes, of
  // constraints, prompt and ratio, so it isn't counted afresh.
  expect(ensure().snapshot()).toMatchObject({ state: "closed", contextVersion: 4, constraints: ["保持主体不变"] });
});

test("saves of one task reach the host in their order, and none is used after a change of the account", async () => {
  // One open promise for each call that reaches the host; its length tells how many saves have
  // been sent.
  const answers: PromiseWithResolvers<void>[] = [];
  const persistPromptCorvantaRevisionDraft = vi.fn(async ({ context }: SaveDraftRequest): Promise<SavedDraft> => {
    answers.push(Promise.withResolvers());
    await answers.at(-1)!.promise;
    return { ok: true, context };
  });
  const studio = createTestImageStudio([{ id: "cat" }], { api: { persistPromptCorvantaRevisionDraft } });
  const save = (contextVersion: number) =>
    persistPromptCorvantaImageRevisionDraft(
      studio,
      studio.panelState.creator.tasks[0]!,
      imageContext({ contextVersion }),
    );
  const first = save(1);
  const second = save(2);
  // The second save waits while the first is unanswered.
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  answers[0]!.reject(new Error("full disk"));
  await expect(first).rejects.toThrow("full disk");
  // A failed save must not block the queue: the second is sent after the first was rejected.
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  // The account changes while the second save is under way, so even its successful answer has to
  // be refused.
  studio.imageAccountGeneration++;
  answers[1]!.resolve();
  await expect(second).rejects.toThrow("账户已切换");
  expect(studio.panelState.creator.tasks[0]!.continuationSessionId).toBeNull();
});

test("whatever was put into a task comes back after a quit, and what was emptied doesn't", async () => {
  const stored = new Map<string, string>();
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
  });
  vi.useFakeTimers();
  onTestFinished(() => void vi.unstubAllGlobals());
  onTestFinished(() => void vi.useRealTimers());
  const saved: SaveDraftRequest[] = [];
  const persistPromptCorvantaRevisionDraft = async (request: SaveDraftRequest): Promise<SavedDraft> => {
    saved.push(request);
    return { ok: true, context: request.context };
  };
  const api = { persistPromptCorvantaRevisionDraft };
  // Three cases: "cat" stays filled, "dog" is emptied later, and "picture" gets a reference but no
  // prompt.
  const studio = createTestImageStudio([{ id: "cat" }, { id: "dog" }, { id: "picture" }], { api });
  updateTask(studio, "cat", { prompt: "A cat", aspectRatio: "3:4" });
  updateTask(studio, "dog", { prompt: "A dog" });
  updateTask(studio, "picture", { referenceImages: [reference] });
  keepImageDrafts(studio);
  // Runs out the quiet second after the last change, together with the saves that it starts.
  await vi.runAllTimersAsync();
  // "picture" isn't sent, since the host's copy is made only of tasks with a prompt. The window's
  // storage alone keeps it.
  expect(saved.map(({ context }) => context.prompt)).toEqual(["A cat", "A dog"]);
  // The host still holds "A dog". The emptied task is written to the window's storage so that this
  // older copy can't bring it back.
  updateTask(studio, "dog", { prompt: "" });
  keepImageDrafts(studio);

  const sessions = saved.map(({ context }): Session => {
    const imageTasks = { [(context as ImageRevisionContext).taskId]: { context, iterations: [] } };
    const thread = { id: context.sessionId, messages: [], promptCorvantaRevisionContext: { imageTasks } };
    return thread as unknown as Session;
  });
  // Neither studio has an account identity, so both use the same storage key, as a restarted
  // window would.
  const next = createTestImageStudio([{}], { api, sessions });
  // Drawing before the restore must not wipe the storage: as long as the drafts haven't been taken
  // up, the stored ones are written back with the current ones.
  keepImageDrafts(next);
  await restorePromptCorvantaImageRevisionDrafts(next);
  expect(next.panelState.creator.tasks).toMatchObject([
    { id: "cat", prompt: "A cat", aspectRatio: "3:4" },
    { id: "picture", referenceImages: [{ path: reference.path }] },
  ]);
});

test("unsent drafts come back once, into a blank creator only", async () => {
  const context = imageContext({ contextVersion: 3, preservedConstraints: ["保持主体不变"] });
  const gone = { ...context, references: [{ id: "x", name: "x.png", kind: "image", role: "other" }] };
  const imageTasks = { cat: { context: gone, iterations: [{ appliedAtMs: 1 }] } };
  const stored = { id: context.sessionId, messages: [], promptCorvantaRevisionContext: { imageTasks, videoJobs: {} } };
  const sessions = [stored as unknown as Session];
  const studio = createTestImageStudio([{}], { sessions });
  await restorePromptCorvantaImageRevisionDrafts(studio);
  const [task] = studio.panelState.creator.tasks;
  expect(task).toMatchObject({ id: "cat", prompt: context.prompt, continuationSessionId: context.sessionId });
  // The lost reference is counted in the notice and doesn't stop the rest of the draft from coming
  // back.
  expect(studio.notices).toEqual(["已恢复上次保存的图片 Prompt 草稿；1 个参考图已不可用"]);
  expect(ensurePromptCorvantaImageAiCollaboration(studio, task!).snapshot()).toMatchObject({
    contextVersion: 3,
    constraints: ["保持主体不变"],
  });
  await restorePromptCorvantaImageRevisionDrafts(studio);
  const busy = createTestImageStudio([{ prompt: "Mine" }], { sessions });
  await restorePromptCorvantaImageRevisionDrafts(busy);
  // The fixture fills the tasks but not `creator.prompt`, so "" means that the restore wrote
  // nothing there, not that "Mine" was lost.
  expect([studio.notices.length, busy.panelState.creator.prompt, busy.notices]).toEqual([1, "", []]);
});
