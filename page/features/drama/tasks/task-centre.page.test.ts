/*
 * Opens the task centre over a test studio and reads its rows, histories and logs from the
 * document. The host's answers change while it is open, and the tests poll until the page has
 * followed. Most cases concern what must survive such a refresh: the order, an open history, and
 * logs that can't be read again.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { DramaGenerationLogEntry } from "../../../../shared/drama/generation-records.ts";
import type { DramaGenerationAttempt, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { DramaHostCalls } from "../host-calls.ts";
import { openTestDramaStudio } from "../studio/drama-studio.fixture.ts";
import { showTasks } from "./task-centre.ts";
import "../../../styles/page.css";

afterEach(() => document.body.replaceChildren());

type Attempt = [id: string, shotId: string, status: DramaGenerationAttempt["status"]];

/**
 * Has just the members that these tests need, hence the cast. The attempts name no episode, so
 * they are matched by their shot; every project has the episode id "e1" unless `members` replaces
 * it.
 */
const project = (id: string, attempts: Attempt[], members: Partial<DramaProjectDocument> = {}) =>
  ({
    id,
    title: id,
    episodes: [{ id: "e1", title: "第一集", shotIds: ["s1", "s2", "s3"] }],
    shots: [],
    generationAttempts: attempts.map(([attempt, shotId, status]) => ({ id: attempt, shotId, status })),
    ...members,
  }) as unknown as DramaProjectDocument;

/**
 * All logs have the same time by default, so a test that is about order has to set `updatedAt`.
 */
const log = (id: string, members: Partial<DramaGenerationLogEntry> = {}): DramaGenerationLogEntry => ({
  id,
  type: "video",
  label: id,
  status: "succeeded",
  createdAt: "2026-01-05T09:00:00.000Z",
  updatedAt: "2026-01-05T09:00:00.000Z",
  logAvailable: true,
  ...members,
});

/**
 * `calls` comes last and so replaces the empty list of logs. The projects are put straight into
 * the workspace, without opening the studio first.
 */
function openTasks(projects: DramaProjectDocument[], calls: Partial<DramaHostCalls> = {}) {
  const studio = openTestDramaStudio(projects, {
    listPromptCorvantaDramaGenerationLogs: async () => ({ entries: [] }),
    ...calls,
  });
  Object.assign(studio.workspace, { projects, entryRequired: false });
  showTasks(studio.workspace);
  return studio;
}

/**
 * The text of a row joins title and count without a space, as in "第一集2 / 3".
 */
const rows = () => [...document.querySelectorAll(".drama-task .name")].map((name) => name.textContent);
const history = () => [...document.querySelectorAll(".drama-task-history-item > span")].map((item) => item.textContent);
const logs = () =>
  [...document.querySelectorAll("[data-drama-generation-log] b")].map(({ textContent }) => textContent);

test("an episode counts its shots by their last attempt, and its history keeps its order and stays open", async () => {
  const first: Attempt[] = [
    ["a1", "s1", "succeeded"],
    ["a2", "s2", "failed"],
    ["a3", "s3", "succeeded"],
    ["a4", "s2", "running"],
  ];
  const { host } = openTasks([
    project("idle", []),
    project("done", [["b1", "s1", "succeeded"]]),
    project("雨夜", first),
  ]);
  // "idle" has no attempts and so no row. "雨夜" stands last in the list but comes first, because
  // its attempt a4 is running.
  expect(rows()).toEqual(["雨夜 / 第一集2 / 3 · 生成中", "done / 第一集1 / 1"]);
  // The first four entries belong to "雨夜"; the history of "done" follows them.
  expect(history().slice(0, 4)).toEqual(["01 · 已完成", "02 · 失败", "03 · 已完成", "04 · 生成中"]);
  const details = document.querySelectorAll("details")[1]!;
  await userEvent.click(details.querySelector("summary")!);

  // Now a4 has succeeded and no project is at work, so the rows follow the host's order. Index 1
  // of the old list is "done"; "idle" is dropped.
  host.projects = [project("雨夜", [...first.slice(0, 3), ["a4", "s2", "succeeded"]]), host.projects[1]!];
  host.version++;
  await expect.poll(rows).toEqual(["雨夜 / 第一集3 / 3", "done / 第一集1 / 1"]);
  // This element was taken before the refresh. Were the rows built anew, it would be detached, and
  // the user's open history would close.
  expect([details.isConnected, details.open]).toEqual([true, true]);
});

test("a project whose logs can't be read keeps its old ones, and a filter without logs says so", async () => {
  let isOffline = false;
  openTasks([project("a", []), project("b", [])], {
    listPromptCorvantaDramaGenerationLogs: async ({ projectId }) => {
      if (projectId === "a" && isOffline) throw new Error("offline");
      // The dates make the refresh visible. "old" stays at 5 January, while "new" moves from the
      // 4th to the 6th and so passes it: one project was read again although the other failed.
      const updatedAt = isOffline ? "2026-01-06T09:00:00.000Z" : "2026-01-04T09:00:00.000Z";
      return { entries: [projectId === "a" ? log("old") : log("new", { updatedAt, logAvailable: false })] };
    },
    // A null path makes the opening of a log reject with the sentence that is expected below.
    getPromptCorvantaDramaGenerationLog: async () => ({ path: null }),
  });
  await expect.poll(logs).toEqual(["old", "new"]);
  isOffline = true;
  await expect.poll(logs).toEqual(["new", "old"]);
  await expect.element(page.getByText("部分生成日志暂时无法加载，请稍后刷新。")).toBeVisible();
  await page.getByRole("button", { name: "查看日志" }).click();
  await expect.element(page.getByText("此记录暂无可查看日志。")).toBeVisible();
  // Both logs are of the type "video", so the filter for pictures leaves none.
  await page.getByRole("button", { name: "图片" }).click();
  await expect.element(page.getByText("此分类暂无生成日志")).toBeVisible();
});

test("Escape closes the tasks, and an answer that comes later draws nothing", async () => {
  // Holds back the host's version, so that the first poll is still waiting when the tasks are
  // closed.
  const late = Promise.withResolvers<number>();
  const list = vi.fn();
  const { workspace } = openTasks([], {
    getPromptCorvantaDramaVersion: () => late.promise,
    listPromptCorvantaDramaProjects: list,
  });
  await userEvent.keyboard("{Escape}");
  expect([document.querySelector("[data-drama-task-center]"), workspace.taskDispose]).toEqual([null, undefined]);
  late.resolve(2);
  await late.promise;
  // The version arrived, but the closed task centre must not go on to ask for the projects.
  expect(list).not.toHaveBeenCalled();
});

test("the button of an episode with a pending plan leads to the plan", async () => {
  // The one shot of this episode has succeeded, so without the pending plan its button would lead
  // to the results.
  const episodes = [{ id: "e1", title: "第一集", shotIds: ["s1"], planningProposal: { status: "pending" } }];
  const planned = project("雨夜", [["a1", "s1", "succeeded"]], { episodes: episodes as never });
  const { workspace, screens } = openTasks([planned]);
  const openPlan = vi.fn();
  // The plan is opened through the professional controller, so this screen has to provide one when
  // it is drawn.
  screens.renderProfessional = (opened) => {
    opened.professionalController = { openPlan, dispose() {}, updateProjects() {} } as never;
  };
  await page.getByRole("button", { name: "查看拆场提案" }).click();
  await vi.waitFor(() => expect(openPlan).toHaveBeenCalledOnce());
  expect([workspace.currentProjectId, workspace.episodeId, workspace.professional]).toEqual(["雨夜", "e1", true]);
  expect(document.querySelector("[data-drama-task-center]")).toBeNull();
});
