/*
 * Checks the results screen with its saving, ordering, export and film player against a studio
 * whose API is faked. Most tests start with `openResults`, which shows a film of three shots,
 * collects what is saved and lets a test put in its own API calls. Fields are changed through
 * events, as a user would do it, and the outcome is read from the page or from the requests. The
 * expected sentences are those of the Chinese interface.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { DRAMA_WORK_INTERRUPTED } from "../../../../shared/drama/generation-records.ts";
import type { DramaProjectDocument, DramaTake } from "../../../../shared/drama/project-records.ts";
import type { DramaProjectSave } from "../../../../shared/drama/requests.ts";
import { attemptAt, quickFilm } from "../quick/quick-film.fixture.ts";
import { openTestDramaStudio } from "../studio/drama-studio.fixture.ts";
import { refreshProjects } from "../studio/project-poll.ts";
import { exportEpisode } from "./export-episode.ts";
import { previewFilm } from "./film-preview.ts";
import { generate } from "./generate-shots.ts";
import { savePlan } from "./project-editor.ts";
import { showEpisodeResults } from "./results-screen.ts";

// The helpers search the whole document and take the first match, so a screen or dialog left by
// the test before would be found instead.
beforeEach(() => document.body.replaceChildren());

/**
 * The id spells out both numbers: `take(1, 2)` is `take-1-2` of `shot-1`. Each take lasts 5
 * seconds, which the test of a longer shot relies on.
 */
const take = (shot: number, number: number): DramaTake => ({
  ...{ id: `take-${shot}-${number}`, shotId: `shot-${shot}`, generationAttemptId: "", uri: `/${shot}-${number}.mp4` },
  ...{ sha256: "a".repeat(64), durationMs: 5000, createdAt: "2026-01-01T00:00:00.000Z" },
});

function openResults(takes: DramaTake[], calls: Parameters<typeof openTestDramaStudio>[1] = {}) {
  // This film is made only for its first shot, which `attemptAt` needs before the film under test
  // can be put together.
  const { shots } = quickFilm();
  const film = quickFilm({ creationMode: "professional", takes, generationAttempts: [attemptAt(shots[0]!, "failed")] });
  const saves: DramaProjectSave[] = [];
  const { workspace, screens, host } = openTestDramaStudio([film], {
    async savePromptCorvantaDramaProject(save) {
      saves.push(save);
      // Only the title comes back changed. Other edits have to be checked in `saves`, not in the
      // project that the workspace holds afterwards.
      return { ...film, title: save.title ?? film.title };
    },
    ...calls,
  });
  workspace.page.filmAddress = async () => "";
  Object.assign(screens, { showEpisodeResults, savePlan });
  Object.assign(workspace, { projects: [film], currentProjectId: film.id, episodeId: "episode-1" });
  showEpisodeResults(workspace);
  return {
    workspace,
    host,
    saves,
    field: <Field extends Element>(mark: string) => document.querySelector<Field>(mark)!,
  };
}

/**
 * Both events must bubble, because the screen listens on an element around the fields: `input`
 * marks the edit, and `change` of a `<select>` also draws the screen again.
 */
function fill(field: HTMLInputElement | HTMLSelectElement, value: string): void {
  field.value = value;
  field.dispatchEvent(new Event("input", { bubbles: true }));
  field.dispatchEvent(new Event("change", { bubbles: true }));
}

// Covers four kinds of edit at once: a title, a subtitle, a length and an older take. The 10
// chosen for shot 2 must arrive as 10,000 milliseconds, while shot 3, which nobody touched, keeps
// its 5000.
test("what was edited outlasts a redraw and the window, with the chosen takes", async () => {
  const { workspace, saves, field } = openResults([take(1, 1), take(1, 2), take(2, 1), take(3, 1)]);
  fill(field<HTMLInputElement>("[data-drama-project-title]"), "晴天");
  fill(field<HTMLInputElement>("[data-drama-shot-row='shot-2'] [data-drama-shot-subtitle]"), "走吧");
  fill(field<HTMLSelectElement>("[data-drama-shot-row='shot-2'] [data-drama-shot-seconds]"), "10");
  fill(field<HTMLSelectElement>("[data-drama-take='shot-1']"), "take-1-1");
  showEpisodeResults(workspace);
  // Leaving the window starts a save whose promise the test can't get at. `savePlan` clears
  // `dirty` as its last step, so that is what is waited for.
  dispatchEvent(new Event("beforeunload"));
  await vi.waitFor(() => expect(workspace.dirty).toBe(false));
  expect(saves).toMatchObject([
    {
      title: "晴天",
      episodeId: "episode-1",
      shots: [
        { subtitle: "第 1 句", takeId: "take-1-1" },
        { subtitle: "走吧", durationMs: 10_000, mode: "H3" },
        { durationMs: 5000 },
      ],
    },
  ]);
});

// Unsaved text must not freeze the rest of the screen. Nobody has chosen a take for shot 1, so its
// newest one is selected when it arrives, while the edited subtitle of shot 2 stays.
test("while a text is edited a shot that is made again is shown, with its new take chosen", async () => {
  const first = take(1, 1);
  const { workspace, host, field } = openResults([first, take(2, 1), take(3, 1)]);
  const subtitle = "[data-drama-shot-row='shot-2'] [data-drama-shot-subtitle]";
  fill(field<HTMLInputElement>(subtitle), "走");
  const [film] = host.projects;
  // Shot 1 is made again on the host's side: its project gains a take and the version goes up, and
  // the refresh brings that into the workspace.
  host.projects = [{ ...film!, takes: [...film!.takes!, take(1, 2)] }];
  host.version++;
  await refreshProjects(workspace);
  expect(field<HTMLSelectElement>("[data-drama-take='shot-1']").value).toBe("take-1-2");
  expect(field<HTMLInputElement>(subtitle).value).toBe("走");
  // Once the user has chosen a take themselves, a redraw keeps it, although a newer one exists.
  fill(field<HTMLSelectElement>("[data-drama-take='shot-1']"), "take-1-1");
  showEpisodeResults(workspace);
  expect(field<HTMLSelectElement>("[data-drama-take='shot-1']").value).toBe("take-1-1");
});

// The take lasts 5 seconds and the shot is set to 10, so the row says that there are only 5. Set
// back to 5, the note goes. The change of the `<select>` alone has to bring this about, as no
// redraw is called for.
test("a shot that is made longer than its take says what the film will show", () => {
  const { field } = openResults([take(1, 1)]);
  const row = "[data-drama-shot-row='shot-1']";
  fill(field<HTMLSelectElement>(`${row} [data-drama-shot-seconds]`), "10");
  expect(field(row).textContent).toContain("只有 5 秒");
  fill(field<HTMLSelectElement>(`${row} [data-drama-shot-seconds]`), "5");
  expect(field(row).textContent).not.toContain("只有 5 秒");
});

// The line break has to survive the way into the field and back. A one-line `<input>` would strip
// it.
test("a dialogue keeps its lines", async () => {
  const { workspace, saves } = openResults([]);
  workspace.projects[0]!.shots[0]!.subtitle = "你是谁？\n我是来还伞的。";
  showEpisodeResults(workspace);
  await savePlan(workspace);
  expect(saves[0]!.shots[0]!.subtitle).toBe("你是谁？\n我是来还伞的。");
});

// The cut holds `take-1-2` and `take-2-1`. For shot 1 a take outside the cut is chosen, so its id
// is sent. Shot 2 shows the one in the cut and sends none, although its text was edited. Shot 3
// has no take at all.
test("only the take that was chosen goes into the cut, which may hold newer ones of the other shots by now", async () => {
  const { workspace, saves, field } = openResults([take(1, 1), take(1, 2), take(2, 1)]);
  const [film] = workspace.projects;
  const clips = [take(1, 2), take(2, 1)].map(({ id, shotId }) => ({ shotId, takeId: id }));
  workspace.projects = [{ ...film!, timeline: { ...film!.timeline, clips } as DramaProjectDocument["timeline"] }];
  showEpisodeResults(workspace);
  fill(field<HTMLInputElement>("[data-drama-shot-row='shot-2'] [data-drama-shot-subtitle]"), "走");
  fill(field<HTMLSelectElement>("[data-drama-take='shot-1']"), "take-1-1");
  await savePlan(workspace);
  expect(saves[0]!.shots.map(({ takeId }) => takeId)).toEqual(["take-1-1", undefined, undefined]);
});

// The first reason keeps its shot number and turns the mismatch into a sentence about the file.
// The second is a raw message of the media tool, for which the user is pointed to the log.
test.each([
  ["镜头 3（shot-3）：Take take-1 source sha256 hash mismatch", "镜头 3 的片段文件丢失、损坏或被改动。"],
  ["Media command failed: Invalid data found", "成片合成失败，详情见任务中心的日志。可重新导出"],
])("%s becomes a sentence", async (reason, sentence) => {
  const preparePromptCorvantaDramaDelivery = () => Promise.reject(new Error(reason));
  const { workspace, field } = openResults([take(1, 1)], { preparePromptCorvantaDramaDelivery });
  await exportEpisode(workspace);
  expect(field("[data-state=failed]").textContent).toContain(sentence);
});

// Exports twice in the same studio: the first try is refused, the second brings a film. The note
// of the first must be gone by then.
test("a film that couldn't be made is told beside the export, and the takes are chosen again", async () => {
  const prepare = vi.fn().mockRejectedValueOnce(new Error("请等待本集生成任务结束后再导出"));
  const takes = [take(1, 1), take(2, 1), take(3, 1)];
  const { workspace, saves, field } = openResults(takes, { preparePromptCorvantaDramaDelivery: prepare });
  await exportEpisode(workspace);
  expect(field("[data-state=failed]").textContent?.trim()).toBe(
    "请等待本集生成任务结束后再导出。可重新导出，无需重新生成镜头。",
  );
  const delivery = { ...quickFilm().delivery, status: "delivered", outputUri: "/final.mp4" };
  prepare.mockResolvedValueOnce({ project: quickFilm({ takes, delivery } as object) });
  await exportEpisode(workspace);
  // The last save belongs to the second try. None of the chosen takes is in a cut yet, so all
  // three ids are sent.
  expect(saves.at(-1)!.shots.map(({ takeId }) => takeId)).toEqual(takes.map(({ id }) => id));
  expect(prepare).toHaveBeenLastCalledWith({ projectId: "film", episodeId: "episode-1" });
  // `field` gives null if nothing matches, which here means that no note about an export is left.
  expect([field("[data-state]"), field("[data-drama-delivered='delivered']")]).toEqual([null, expect.anything()]);
});

// The reason in the log is the shared constant for interrupted work, and the note must turn it
// into advice. A later entry that succeeded takes the note away.
test("an export that a kill cut off is named with the way on, until there is a film", () => {
  const { workspace, field } = openResults([take(1, 1), take(2, 1), take(3, 1)]);
  const log = {
    type: "delivery",
    label: "成片导出",
    episodeId: "episode-1",
    createdAt: "",
    updatedAt: "",
    logAvailable: false,
  } as const;
  const interrupted = { ...log, id: "one", status: "failed", errorMessage: DRAMA_WORK_INTERRUPTED } as const;
  const [film] = workspace.projects;
  // The film is changed in place inside the workspace, so a redraw is enough to show it.
  film!.generationLogs = [interrupted];
  showEpisodeResults(workspace);
  expect(field("[data-state=failed]").textContent).toContain("可重新导出");
  // The failed entry stays in the list, so the test shows that the later success outweighs it.
  film!.generationLogs = [interrupted, { ...log, id: "two", status: "succeeded" }];
  showEpisodeResults(workspace);
  expect(field("[data-state]")).toBeNull();
});

// Two shots are refused for different reasons, and both times the prices must not even have been
// refreshed.
test("what a shot lacks, or what the model can't take together, is told before the price", async () => {
  const film = quickFilm({ creationMode: "professional" });
  const asset = (id: string, mimeType: string) =>
    ({ id, assetId: id, name: id, kind: "subject", uri: "", mimeType }) as never;
  film.assetRevisions = [asset("photo", "image/png"), asset("clip", "video/mp4")];
  // A picture and a video in the same shot are the pair that the model doesn't accept together.
  film.shots[1]!.assetRevisionIds = ["photo", "clip"];
  // Each save answers with this very object, so what the test changes on `film` between the two
  // orders is what `generate` checks.
  const { workspace } = openTestDramaStudio([film], { savePromptCorvantaDramaProject: async () => film });
  const refresh = vi.fn();
  Object.assign(workspace, {
    ...{ projects: [film], currentProjectId: film.id, episodeId: "episode-1", videoBilling: { refresh } },
  });
  await generate(workspace, ["shot-2"]);
  expect(document.body.textContent).toContain("镜头 2: H3 图片与视频参考不能同时使用");
  film.shots[2]!.prompt = " ";
  await generate(workspace, ["shot-3"]);
  expect(document.body.textContent).toContain("镜头 3: 请先写下画面与动作");
  expect(refresh).not.toHaveBeenCalled();
});

// The user goes to another project while the export is still waiting for its answer. Whether that
// answer is a film or a refusal, it must not pull them back.
test.each(["made", "refused"])(
  "an export that was %s leaves the user in the project that they went to meanwhile",
  async (end) => {
    const answer = Promise.withResolvers<never>();
    const takes = [take(1, 1), take(2, 1), take(3, 1)];
    const prepare = vi.fn(() => answer.promise);
    const { workspace, field } = openResults(takes, { preparePromptCorvantaDramaDelivery: prepare });
    const exported = exportEpisode(workspace);
    // The project may only be switched once the export has asked for its film, since the test is
    // about an answer that comes after the switch.
    await vi.waitFor(() => expect(prepare).toHaveBeenCalled());
    const other = quickFilm({ id: "other" });
    Object.assign(workspace, {
      projects: [...workspace.projects, other],
      currentProjectId: "other",
      ...{ professional: true, entryRequired: false },
    });
    workspace.render();
    if (end === "made") answer.resolve({ project: quickFilm({ takes }) } as never);
    else answer.reject(new Error("请等待本集生成任务结束后再导出"));
    await exported;
    expect(workspace.screen.name).toBe("professional");

    // Back in the episode, a failure is still told.
    workspace.currentProjectId = "film";
    // A failure is remembered for its episode and shown on return. After a success there is no
    // note, so the lookup ends in undefined.
    showEpisodeResults(workspace);
    expect(field("[data-state]")?.getAttribute("data-state")).toBe(end === "made" ? undefined : "failed");
  },
);

// The address is held back until the player has been closed, and only then delivered. A `<video>`
// drawn at that point would begin to play although nobody can see it.
test("a film whose player was closed before it could be read never plays", async () => {
  const address = Promise.withResolvers<string>();
  const { workspace } = openResults([]);
  workspace.page.filmAddress = () => address.promise;
  previewFilm(workspace, "/final.mp4", "成片");
  const player = document.querySelector("dialog")!;
  player.querySelector<HTMLElement>("[data-drama-film-close]")!.click();
  address.resolve("data:video/mp4,");
  // `previewFilm` attached its own handler to this promise earlier, and handlers run in the order
  // in which they were attached. Its late `draw` has therefore been through when the next line
  // looks.
  await address.promise;
  expect(player.querySelector("video")).toBeNull();
});
