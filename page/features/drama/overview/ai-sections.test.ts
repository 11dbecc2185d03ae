/*
 * Runs AiSections with real SectionNotes against a fake host, whose stored project, version and
 * pending answer the tests change at will. A result can reach the notes in two ways: through the
 * answer to a request, or through a poll that lists the stored project. The tests set the order in
 * which saves, typing, polls and answers happen, and then look at the notes, at the state of the
 * section and at the projects passed to onProject.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { DramaAuthoringTask } from "../../../../shared/drama/authoring-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { DramaSettlementSave } from "../../../../shared/drama/requests.ts";
import { quickFilm } from "../quick/quick-film.fixture.ts";
import { AiSections } from "./ai-sections.ts";
import { SectionNotes } from "./notes.ts";

// The poll waits 1500 ms on a timer, so the tests move the clock themselves. Advancing by 0 only
// lets promises that are already settled run on.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const task = (id: string, status: DramaAuthoringTask["status"], errorMessage?: string): DramaAuthoringTask => ({
  ...{ id, kind: "settlement", episodeId: "episode-1", targetId: "lighting", status, createdAt: "", updatedAt: "" },
  ...(errorMessage && { errorMessage }),
});

/**
 * The note is stored in the episode's settlement, where AiSections looks before it falls back to
 * that of the project. Later tasks in the list count as newer.
 */
const film = (lighting: string, ...authoringTasks: DramaAuthoringTask[]): DramaProjectDocument => {
  const [episode] = quickFilm().episodes;
  const settlement = { schemaVersion: 1, savedAt: "", notes: { lighting } } as const;
  return quickFilm({ episodes: [{ ...episode!, settlement }], authoringTasks });
};

/** A host whose AI answers when the test says so. */
function overviewOf(project: DramaProjectDocument) {
  const host = {
    ...{ stored: project, version: 1, answer: Promise.withResolvers<DramaProjectDocument>() },
    listed: Promise.resolve(),
  };
  const notes = new SectionNotes(project.episodes[0]!.settlement?.notes);
  const taken: DramaProjectDocument[] = [];
  // Reads the promise at the moment of the call, so a test must replace host.answer before it asks
  // again.
  const ask = vi.fn(() => host.answer.promise);
  const save = vi.fn(async (request: DramaSettlementSave) => ({ project: film(request.notes.lighting ?? "") }));
  const ai = new AiSections({
    project,
    episodeId: "episode-1",
    api: {
      expandPromptCorvantaDramaSettlement: ask,
      savePromptCorvantaDramaSettlement: save,
      getPromptCorvantaDramaVersion: async () => host.version,
      listPromptCorvantaDramaProjects: async () => {
        // Taken before the wait: a list that is held back still brings the project that was stored
        // when it was asked for.
        const projects = [host.stored];
        await host.listed;
        return { projects, templates: [] };
      },
    },
    notes,
    onProject: (newer) => void taken.push(newer),
    changed() {},
    notify() {},
  });
  // Changes the project together with its version, as a host does after a write. Nothing reaches
  // AiSections until it reads again.
  const store = (newer: DramaProjectDocument) => {
    host.stored = newer;
    host.version++;
  };
  return { host, notes, taken, ask, save, ai, store };
}

test("the AI's text replaces the note that it was asked for, but nothing that was typed afterwards", async () => {
  const { host, notes, ask, save, ai } = overviewOf(film("旧"));
  notes.edit("lighting", " 逆光 ");
  const first = ai.expand("lighting");
  // The first call marks the section as running before it awaits anything, so this one returns at
  // once and the AI is asked only once.
  void ai.expand("lighting");
  await vi.advanceTimersByTimeAsync(0);
  // The host compares the note when the AI has ended, so it must be the one that the AI was asked with.
  expect([save.mock.calls[0]![0].notes, notes.hasUnsaved]).toEqual([{ lighting: " 逆光 " }, false]);
  // The brief is trimmed, while the note was saved just as it was typed, with its spaces.
  expect(ask.mock.calls).toEqual([[{ projectId: "film", episodeId: "episode-1", section: "lighting", brief: "逆光" }]]);
  host.answer.resolve(film("金色逆光", task("a", "succeeded")));
  await first;
  expect([notes.text("lighting"), notes.hasUnsaved]).toEqual(["金色逆光", false]);

  host.answer = Promise.withResolvers();
  const second = ai.expand("lighting");
  // The request began at 1 edit and this makes 2. The difference tells AiSections to keep the
  // typed text and to put the AI's text aside.
  notes.edit("lighting", "我的说明");
  host.answer.resolve(film("蓝色夜光", task("a", "succeeded"), task("b", "succeeded")));
  await second;
  expect([notes.text("lighting"), notes.hasUnsaved]).toEqual(["我的说明", true]);
  expect(ai.state("lighting")).toMatchObject({
    status: "succeeded",
    message: "AI 已补充并保存，保留了你刚输入的说明。",
  });
  // Saving the user's note would be the end of the AI's text, which the user has never seen.
  ai.addAside("lighting");
  expect([notes.text("lighting"), notes.hasUnsaved]).toEqual(["我的说明\n\n蓝色夜光", true]);
  expect(ai.state("lighting")?.aside).toBeUndefined();
});

test("work that was begun before the overview was opened ends in it, and the poll ends with it", async () => {
  const { notes, ai, store } = overviewOf(film("", task("a", "running")));
  expect(ai.isRunning("lighting")).toBe(true);
  // The poll finds task a known as running and now succeeded. No edit was made since, so the
  // stored text goes into the note, and with nothing left to wait for no new timer is set.
  store(film("金色逆光", task("a", "succeeded")));
  await vi.advanceTimersByTimeAsync(1500);
  expect([ai.isRunning("lighting"), notes.text("lighting"), vi.getTimerCount()]).toEqual([false, "金色逆光", 0]);
});

test("an earlier task's end isn't taken for that of the new request", async () => {
  const { host, notes, ai, store } = overviewOf(film("旧", task("a", "succeeded")));
  const request = ai.expand("lighting");
  // Task a is the previousTaskId of the request, so its success is passed over when the poll lists
  // it again.
  store(film("旧", task("a", "succeeded")));
  await vi.advanceTimersByTimeAsync(1500);
  expect(ai.isRunning("lighting")).toBe(true);
  // The newest task is now b, which isn't the previous one, so the state takes its id in place of
  // the local one.
  store(film("旧", task("a", "succeeded"), task("b", "running")));
  await vi.advanceTimersByTimeAsync(1500);
  host.answer.resolve(film("新", task("a", "succeeded"), task("b", "succeeded")));
  await request;
  expect([notes.text("lighting"), ai.state("lighting")?.taskId]).toEqual(["新", "b"]);
});

test("a poll that began before a save doesn't bring the older project back", async () => {
  const { host, taken, ai, store } = overviewOf(film("", task("a", "running")));
  const saved = film("已保存", task("a", "running"));
  const listed = Promise.withResolvers<void>();
  // Holds the first poll between reading the stored project and handing it over, so that the save
  // can overtake it.
  host.listed = listed.promise;
  store(film("旧", task("a", "running")));
  await vi.advanceTimersByTimeAsync(1500);
  store(saved);
  // Raises the revision. The poll noted the earlier one when it began, so its project is dropped;
  // the next poll starts from the new revision and is taken.
  ai.takeSaved(saved);
  listed.resolve();
  await vi.advanceTimersByTimeAsync(0);
  expect(taken).toEqual([saved]);
  await vi.advanceTimersByTimeAsync(1500);
  expect(taken).toHaveLength(2);
});

test("a failure is told in words, for the whole studio, and can be tried again", async () => {
  const { host, taken, ask, ai } = overviewOf(film("旧"));
  const request = ai.expand("lighting");
  await vi.advanceTimersByTimeAsync(0);
  // The request adds a local running task to the project and passes it on before the host has
  // answered.
  expect(taken.at(-1)?.authoringTasks).toMatchObject([{ status: "running", targetId: "lighting" }]);
  host.answer.reject(
    new Error("Error invoking remote method 'drama:expand-settlement': Error: velmora_llm_unavailable"),
  );
  await request;
  const message = "没有可用的语言模型，请在设置中连接模型后重试。";
  expect(ai.state("lighting")).toMatchObject({ status: "failed", message });
  // Second to last, because after the failed tasks were passed on the project is read from the
  // host once more, and that one comes last.
  expect(taken.at(-2)?.authoringTasks).toMatchObject([{ status: "failed", errorMessage: message }]);
  void ai.expand("lighting").catch(() => {});
  expect(ask).toHaveBeenCalledTimes(2);
});

test("a failure after the overview was closed doesn't bring back the project as it was then", async () => {
  const { host, taken, ai, store } = overviewOf(film("旧"));
  const request = ai.expand("lighting");
  await vi.advanceTimersByTimeAsync(0);
  ai.close();
  const edited = { ...film("旧", task("a", "failed")), title: "后来改过" };
  store(edited);
  host.answer.reject(new Error("velmora_llm_unavailable"));
  await request;
  // The first entry is the project with the local running task. After close() a failure passes on
  // only what the host has now, not the old copy with its task marked as failed, which would undo
  // the new title.
  expect(taken.slice(1)).toEqual([edited]);
});
