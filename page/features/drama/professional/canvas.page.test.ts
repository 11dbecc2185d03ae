/*
 * Runs the whole canvas in a browser and checks that no typed text is lost or overwritten,
 * whatever the host does meanwhile. Tests open a canvas before a host kept in a map, type or
 * click, hold back the host's answers or feed in older copies of projects, and then compare the
 * draft, the page and the map. Several open a second canvas to play a restart after a crash. The
 * current canvas is shared through one variable, which openCanvas replaces.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import "../../../styles/page.css";
import { createAssetImages } from "../asset-image.ts";
import { openContinuation } from "./continuation.ts";
import { dramaOf, shotOf, storedAs } from "./drama.fixture.ts";
import { InnerCanvas } from "./inner-canvas.ts";
import { withoutEpisodes } from "./merge-host-data.ts";
import { takeProject, takeProjects } from "./newer-projects.ts";
import type { DramaProfessionalOptions } from "./options.ts";
import { withNextEpisode } from "./projects.ts";

type Project = DramaProjectDocument;

let canvas: InnerCanvas;
beforeEach(async () => {
  // What one canvas leaves in the browser would otherwise be restored by the canvas of the next
  // test.
  localStorage.clear();
  // Wide enough for the list of projects.
  await page.viewport(1260, 760);
});
afterEach(() => {
  // Reaches only the canvas opened last. A test that opens two has to dispose of the first itself.
  canvas.dispose();
  document.body.replaceChildren();
});

/** The canvas before a host that keeps projects, and answers only while `isHeld` is false. */
function openCanvas(projects: Project[], changes: Partial<DramaProfessionalOptions> = {}) {
  // While isHeld is true, the map still has the project as it was before the save, as with a slow
  // server.
  const host = { projects: new Map(projects.map((project) => [project.id, project])), isHeld: false };
  const answer = async (project: Project) => {
    await eventually(() => expect(host.isHeld).toBe(false));
    host.projects.set(project.id, storedAs(project));
    // A copy, so that later edits in the canvas cannot change what the host has stored.
    return structuredClone(host.projects.get(project.id)!);
  };
  const onOpenProject = vi.fn();
  canvas = new InnerCanvas({
    container: document.body,
    projects,
    project: projects[0],
    images: createAssetImages(async (path) => path),
    onSave: answer,
    onRefine: answer,
    onCreateProject: (brief) => answer(dramaOf("new", { "episode-1": [] }, { brief })),
    onNewEpisode: (project, title) => answer(withNextEpisode(project, title)),
    // Deletes at once, without waiting for isHeld.
    async onDeleteProject(id) {
      host.projects.delete(id);
    },
    onDeleteEpisode: (project, episodeId) =>
      answer(withoutEpisodes(host.projects.get(project)!, (id) => id === episodeId)),
    onOpenProject,
    ...changes,
  });
  return { host, answer, onOpenProject };
}

function openPrompt(): HTMLTextAreaElement {
  // Selecting the shot puts its prompt on the page, so this must come before the lookup of the
  // field.
  canvas.select("shot-1");
  const field = button("[data-professional-prompt]") as HTMLTextAreaElement;
  field.focus();
  return field;
}

const button = (selector: string) => document.querySelector<HTMLElement>(selector)!;

test("typing goes on undisturbed through slow saves, polls and the end of an AI task", async () => {
  const { host } = openCanvas([
    dramaOf("film", undefined, { shots: [shotOf("shot-1", { prompt: "" }), shotOf("shot-2")] }),
  ]);
  const field = openPrompt();
  // Taken before any typing, so its prompt is still empty. Fed in later, it stands for a poll that
  // left the host before the save.
  const older = structuredClone(host.projects.get("film")!);
  const task = {
    id: "task",
    kind: "script" as const,
    episodeId: "episode-1",
    status: "succeeded" as const,
    createdAt: "2026-01-01T00:00:00.000Z",
    updatedAt: "2026-01-01T00:00:00.000Z",
  };
  host.isHeld = true;
  await userEvent.keyboard("rain ");
  // Not awaited: the host is held, so the next words are typed while this save is under way.
  const saving = canvas.save();
  await userEvent.keyboard("at ");
  takeProjects(canvas, [{ ...older, authoringTasks: [task] }]);
  await userEvent.keyboard("night");
  // This copy lacks the finished task as well, yet the task has to be in the draft at the end.
  takeProject(canvas, structuredClone(older));
  host.isHeld = false;
  await userEvent.keyboard(" falls ");
  await saving;
  takeProjects(canvas, [...host.projects.values()]);
  await userEvent.keyboard("on");
  await canvas.save();
  // The same element must keep the focus. A field that was drawn anew would lose the caret and the
  // keys that follow.
  expect(document.activeElement).toBe(field);
  expect(field.value).toBe("rain at night falls on");
  expect(host.projects.get("film")!.shots[0]!.prompt).toBe("rain at night falls on");
  expect(canvas.draft!.authoringTasks).toEqual([task]);
});

test("edits are saved by themselves, but not before the AI has answered: it would be refused", async () => {
  // Only these two are faked, so that a minute of waiting passes at once while promises and dates
  // stay real.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const film = dramaOf("film");
  const onSave = vi.fn(async (project: Project) => storedAs(project));
  openCanvas([film], { onSave });
  const task = { id: "task", kind: "plan", episodeId: "episode-1", createdAt: "", updatedAt: "" } as const;
  takeProjects(canvas, [{ ...film, authoringTasks: [{ ...task, status: "running" }] }]);
  canvas.draft!.shots[0]!.prompt = "雨夜";
  canvas.changed();
  await vi.advanceTimersByTimeAsync(60_000);
  // A minute is far longer than a save normally waits, so it is the running task that holds this
  // one back.
  expect(onSave).not.toHaveBeenCalled();
  // This copy still has the old prompt. It ends the wait but must not replace the unsaved edit,
  // which is then saved exactly once.
  takeProjects(canvas, [{ ...film, authoringTasks: [{ ...task, status: "succeeded" }] }]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(onSave).toHaveBeenCalledOnce();
  vi.useRealTimers();
});

test("a crash takes neither the edits that wait for the AI nor a story without a project", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const film = dramaOf("film");
  openCanvas([film]);
  // Left undisposed until the end, since a proper closing would save the edits and a crash does
  // not.
  const crashed = canvas;
  const task = { id: "task", kind: "plan", episodeId: "episode-1", createdAt: "", updatedAt: "" } as const;
  takeProjects(canvas, [{ ...film, authoringTasks: [{ ...task, status: "running" }] }]);
  canvas.draft!.shots[0]!.prompt = "雨夜";
  canvas.draft!.shots.push(shotOf("shot-new", { generationAttemptIds: [] }));
  canvas.changed();
  canvas.blankBrief = "另一个故事";
  await vi.advanceTimersByTimeAsync(3000);
  // Meanwhile the host has gained an attempt on shot-1. The restored draft must join it with the
  // prompt that was typed before the crash, and keep the new shot that the host has never seen.
  const attempted = { ...film, shots: [shotOf("shot-1", { generationAttemptIds: ["attempt"] }), shotOf("shot-2")] };
  const { host } = openCanvas([attempted]);
  expect(canvas.draft!.shots).toMatchObject([{ prompt: "雨夜", generationAttemptIds: ["attempt"] }, {}, {}]);
  expect(canvas.blankBrief).toBe("另一个故事");
  await vi.advanceTimersByTimeAsync(3000);
  // The next step waits for the host in real time.
  vi.useRealTimers();
  await eventually(() => expect(host.projects.get("film")!.shots[0]!.prompt).toBe("雨夜"));
  crashed.dispose();
});

test("a story without a project is the same one after the window was closed, not a second project as well", () => {
  // Never settles. The count of calls below shows that closing the window keeps the story without
  // asking for a project.
  const onCreateProject = vi.fn(() => new Promise<Project>(() => {}));
  openCanvas([], { onCreateProject });
  const closed = canvas;
  canvas.blankBrief = "另一个故事";
  dispatchEvent(new Event("beforeunload"));
  openCanvas([]);
  expect([canvas.blankBrief, onCreateProject.mock.calls.length]).toEqual(["另一个故事", 0]);
  closed.dispose();
});

test("a crash in the middle of a long sentence costs half a second of it", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  openCanvas([dramaOf("film")]);
  const crashed = canvas;
  // Twenty changes, 250 ms apart, make five seconds without a pause. A copy that waited for a
  // longer pause would never be written. The last text is number 19, so finding 17 or later means
  // that at most two steps, or half a second, are lost.
  for (let typed = 0; typed < 20; typed += 1) {
    canvas.draft!.shots[0]!.prompt = `雨夜 ${typed}`;
    canvas.changed();
    await vi.advanceTimersByTimeAsync(250);
  }
  openCanvas([dramaOf("film")]);
  expect(canvas.draft!.shots[0]!.prompt).toMatch(/雨夜 1[789]/);
  crashed.dispose();
  vi.useRealTimers();
});

test("what was typed during a slow save still reaches the host when the canvas is closed", async () => {
  const { host } = openCanvas([dramaOf("film")]);
  openPrompt();
  await userEvent.keyboard("!");
  host.isHeld = true;
  // This save begins with the exclamation mark only. The question mark is typed while it waits, so
  // it needs another save, which closing the canvas has to bring about.
  void canvas.save();
  await userEvent.keyboard("?");
  canvas.dispose();
  host.isHeld = false;
  await eventually(() => expect(host.projects.get("film")!.shots[0]!.prompt).toBe("shot-1 的画面!?"));
});

test("another's change replaces the draft only while nothing is unsaved", () => {
  const film = dramaOf("film");
  openCanvas([film]);
  const changed = { ...film, shots: [shotOf("shot-1", { prompt: "别处改过" }), shotOf("shot-2")] };
  canvas.draft!.shots[0]!.prompt = "这里改过";
  canvas.changed();
  takeProject(canvas, changed);
  expect(canvas.draft!.shots[0]!.prompt).toBe("这里改过");
  // Opening the project again drops the local edit, so nothing is unsaved and the same change from
  // outside is now taken.
  canvas.current.open(film);
  takeProject(canvas, changed);
  expect(canvas.draft!.shots[0]!.prompt).toBe("别处改过");
});

test("a script typed before there is a project moves into its first episode, with what is typed while the AI plans", async () => {
  // answerTo gets its value on the next line, which works because the callback runs only after
  // openCanvas has returned.
  const onPlan = vi.fn((project: Project) => answerTo(project));
  const { host, onOpenProject, answer: answerTo } = openCanvas([], { onPlan });
  canvas.rooms.authoring.showScript();
  const field = button("[data-professional-script-editor]") as HTMLTextAreaElement;
  await userEvent.keyboard("A story");
  host.isHeld = true;
  await userEvent.click(button("[data-professional-plan]"));
  // Another operation that needs a project makes no second one.
  const creation = canvas.createProject();
  // The click on the plan button took the focus away from the script.
  field.focus();
  await userEvent.keyboard(" of rain");
  host.isHeld = false;
  await creation;
  await userEvent.keyboard(" and light");
  await eventually(() => expect(canvas.rooms.authoring.runningTasks()).toBe(0));
  await canvas.save();
  expect(document.activeElement).toBe(field);
  expect(field.value).toBe("A story of rain and light");
  // The project keeps the text as it was when its creation began, while the episode has all that
  // was typed since.
  expect([...host.projects.values()]).toMatchObject([{ brief: "A story", episodes: [{ brief: field.value }] }]);
  expect(onPlan).toHaveBeenCalledOnce();
  expect(onOpenProject).toHaveBeenCalledExactlyOnceWith("new", "episode-1");
});

test("a story that is begun beside other projects is kept when the user goes back to one of them", async () => {
  const { host, onOpenProject } = openCanvas([dramaOf("film")]);
  await userEvent.click(button("[data-professional-new-project]"));
  await eventually(() => expect(button("[data-professional-script-editor]")).toBe(document.activeElement));
  // An empty id tells the host that no project is open. The story becomes the project "new" later,
  // when the user has left it.
  expect(onOpenProject).toHaveBeenLastCalledWith("", undefined);
  await userEvent.keyboard("Another story");
  await userEvent.click(button("[data-professional-project=film]"));
  await eventually(() => expect(onOpenProject).toHaveBeenLastCalledWith("film", "episode-1"));
  await userEvent.click(button("[data-professional-project=new]"));
  await eventually(() => expect(canvas.episode()?.brief).toBe("Another story"));
  expect(host.projects.get("new")!.episodes[0]!.brief).toBe("Another story");
});

test("a new episode is numbered, opens, and keeps what was typed just before", async () => {
  const { host } = openCanvas([dramaOf("film", { a: ["shot-1"], b: ["shot-2"], c: [] })]);
  openPrompt();
  await userEvent.keyboard("!");
  await userEvent.click(button("[data-professional-new-episode]"));
  // There are three episodes already, so the new one is the fourth. The prompt was never saved by
  // hand, yet it must be stored too.
  await eventually(() => expect(canvas.episode()?.title).toBe("第 4 集"));
  expect(host.projects.get("film")).toMatchObject({
    shots: [{ prompt: "shot-1 的画面!" }, {}],
    episodes: [{}, {}, {}, { title: "第 4 集", brief: "" }],
  });
});

test("a deleted project or episode does not come back with a late answer", async () => {
  const { host, onOpenProject } = openCanvas([dramaOf("film", { a: ["shot-1"], b: ["shot-2"] }), dramaOf("other")]);
  // Copies from before the deletions, fed in after each one as answers that come too late.
  const late = structuredClone([...host.projects.values()]);
  const listed = () => [...document.querySelectorAll("[data-professional-project], [data-professional-episode]")];
  // Projects have no episode id and are listed as "project", so the list shows their order
  // together with the episodes between them.
  const names = () => listed().map((entry) => (entry as HTMLElement).dataset.professionalEpisode ?? "project");

  const confirm = async (selector: string) => {
    await userEvent.click(button(selector));
    await userEvent.click(button("dialog .button.danger"));
    await eventually(() => expect(document.querySelector("dialog")).toBeNull());
  };
  await confirm("[data-professional-delete-episode]");
  takeProjects(canvas, late);
  // Episode a is gone, and b still stands under its project, before the other one. The shot of a
  // has left the draft with it.
  expect(names()).toEqual(["project", "b", "project"]);
  expect(canvas.draft!.shots).toMatchObject([{ id: "shot-2" }]);
  expect(onOpenProject).toHaveBeenLastCalledWith("film", "b");

  await confirm("[data-professional-delete-project]");
  takeProjects(canvas, late);
  expect(onOpenProject).toHaveBeenLastCalledWith("other", "episode-1");
  await confirm("[data-professional-delete-project]");
  takeProjects(canvas, late);
  expect(names()).toEqual([]);
  expect(onOpenProject).toHaveBeenLastCalledWith("", undefined);
});

test("a deletion names the work that it stops, and the clips that are paid for, of this episode only", async () => {
  const attempt = (id: string, changes: object) => ({
    id,
    shotId: "shot-9",
    provider: "velmora",
    status: "running" as const,
    createdAt: "",
    outputUri: null,
    jobId: null,
    errorMessage: null,
    takeId: null,
    ...changes,
  });
  const task = { kind: "plan", status: "running", createdAt: "", updatedAt: "" } as const;
  // Of the attempts, 1 belongs to episode a by its own episodeId and 2 through shot-1. Attempt 3
  // belongs to b through shot-2, and 4 has already failed. With task 5, episode a has three pieces
  // of work going on, which the dialog divides into two that stop and one clip that will be found
  // in the history.
  const generationAttempts = [
    attempt("1", { episodeId: "a" }),
    attempt("2", { shotId: "shot-1", status: "queued" }),
    attempt("3", { shotId: "shot-2" }),
    attempt("4", { episodeId: "a", status: "failed" }),
  ];
  const authoringTasks = [
    { ...task, id: "5", episodeId: "a" },
    { ...task, id: "6", episodeId: "b" },
  ];
  openCanvas([dramaOf("film", { a: ["shot-1"], b: ["shot-2"] }, { generationAttempts, authoringTasks })]);
  await userEvent.click(button("[data-professional-delete-episode]"));
  expect(button("dialog").textContent).toContain("2 个任务将停止");
  expect(button("dialog").textContent).toContain("1 个，完成后见“视频创作”的历史记录");
  await userEvent.keyboard("{Escape}");
});

test("names are saved once both are given", async () => {
  const { host } = openCanvas([dramaOf("film")]);
  await userEvent.click(button("[aria-label=修改名称]"));
  // One key empties the name, which needs its whole text to be selected when the form opens.
  await userEvent.keyboard("{Backspace}");
  await userEvent.click(button("[data-professional-rename-save]"));
  await eventually(() =>
    expect(button("[data-professional-rename-error]").textContent).toContain("请填写项目和剧集名称。"),
  );
  // A refused form leaves the draft as it was. The spaces around the next name are cut off before
  // it is saved.
  expect(canvas.draft!.title).toBe("短剧 film");
  await userEvent.type(button("[data-professional-project-name]"), " Night ");
  await userEvent.click(button("[data-professional-rename-save]"));
  await eventually(() => expect(host.projects.get("film")!.title).toBe("Night"));
});

test("the next episode of a finished film asks for a name", async () => {
  openCanvas([dramaOf("film")]);
  openContinuation(canvas, "next");
  const field = button("[data-professional-next-title]") as HTMLInputElement;
  expect(field.value).toBe("第 2 集");
  await userEvent.keyboard("{Backspace}");
  await userEvent.click(button("[data-professional-next-confirm]"));
  // An empty name is refused by giving the focus back to the field, so the next keys land there
  // without a click.
  await eventually(() => expect(document.activeElement).toBe(field));
  await userEvent.keyboard("Dawn");
  await userEvent.click(button("[data-professional-next-confirm]"));
  await eventually(() => expect(canvas.episode()?.title).toBe("Dawn"));
  // The form closes once the episode has been made.
  expect(canvas.inspector).toBeUndefined();
});
