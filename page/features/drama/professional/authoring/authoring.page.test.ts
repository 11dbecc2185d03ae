/*
 * Tests the AI's part of the professional canvas in a browser: revising a shot, planning scenes,
 * checking continuity and trying again after a failure. A test that needs an answer clicks until
 * the request has gone out, then settles it by hand, so it can type or select something in
 * between. The answer is written into the host's project first, and a copy of that project goes
 * back to the canvas. The tests then look at the page's text, the draft and what the handlers were
 * given, polling wherever the canvas gets there asynchronously.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import "../../../../styles/page.css";
import type { DramaAuthoringProposal, DramaAuthoringTask } from "../../../../../shared/drama/authoring-records.ts";
import { authoringSource } from "../../../../../shared/drama/authoring-source.ts";
import type { DramaProjectDocument } from "../../../../../shared/drama/project-records.ts";
import { attemptAt } from "../../quick/quick-film.fixture.ts";
import { openTestCanvas, type TestCanvas } from "../canvas.fixture.ts";
import { dramaOf } from "../drama.fixture.ts";
import type { DramaProfessionalOptions } from "../options.ts";

type Project = DramaProjectDocument;

/**
 * Set by openWithAi and read by its handlers, the tests and the cleanup. A test that opens a
 * second canvas has to dispose of the first itself, because only the last one is kept here.
 */
let open: TestCanvas;
beforeEach(() => {
  localStorage.clear();
  // Has to follow the clear, which would remove it again.
  localStorage.setItem("corvanta.prompt-corvanta.drama.tutorial.v1.professional.seen", "1");
});
afterEach(() => {
  // The canvas is disposed of while its elements are still in the page; only then is the page
  // emptied.
  open.canvas.dispose();
  document.body.replaceChildren();
});

/**
 * The exclamation mark only quiets the type checker. A missing element still comes back as null,
 * which the polls for a button that appears or goes away depend on.
 */
const find = (selector: string) => document.querySelector<HTMLElement>(selector)!;
/**
 * Gives undefined for a missing element instead of throwing, so it can be polled before the
 * element exists.
 */
const textOf = (selector: string) => find(selector)?.textContent?.trim();
/** The first task, without its buttons. */
const taskShown = () => textOf(".drama-pro-ai-task > span:not(:empty)");

/** The AI answers when the test says so, and the host stores what it wrote, as the real one does. */
function openWithAi(project: Project, options: Partial<DramaProfessionalOptions> = {}) {
  // Gets one entry for each request, in order, so a test settles the first with asked[0] and a
  // retry with asked[1]. Its length also shows that nothing was asked, or nothing twice.
  const asked: { kind: string; answer(write: (project: Project) => void): void; fail(message: string): void }[] = [];
  const ask = (kind: DramaAuthoringTask["kind"], episodeId: string, targetId?: string) =>
    new Promise<Project>((resolve, reject) => {
      // Read when the request is made, not when the handler is defined, since the canvas is only
      // opened further down.
      const { host } = open;
      const now = new Date().toISOString();
      // Without a target the key is left out altogether, rather than present with the value
      // undefined.
      const target = targetId === undefined ? {} : { targetId };
      const task: DramaAuthoringTask = {
        ...{ id: `task-${asked.length}`, kind, episodeId, status: "running", createdAt: now, updatedAt: now },
        ...target,
      };
      // The list is replaced by a new one, but the task in it is the same object that answer and
      // fail change later.
      host.project.authoringTasks = [...(host.project.authoringTasks ?? []), task];
      asked.push({
        kind,
        answer(write) {
          // The order matters: the test's result and the task's success must both be in the host's
          // project before it is copied. The copy keeps the canvas from sharing objects with the
          // host.
          write(host.project);
          task.status = "succeeded";
          resolve(structuredClone(host.project));
        },
        fail(message) {
          // The task stores the bare message, while the rejection carries it inside the wrapping
          // text of a remote call. So the test of a failed plan can tell that the user sees the
          // reason without the wrapping.
          Object.assign(task, { status: "failed", errorMessage: message });
          reject(new Error(`Error invoking remote method 'drama:${kind}': Error: ${message}`));
        },
      });
    });
  // The options come last, so a test can put its own handler in place of one of these. Requests to
  // that handler then don't show up in the returned list.
  open = openTestCanvas(project, {
    onPlan: (_, episodeId) => ask("plan", episodeId),
    onRefine: (_, episodeId) => ask("script", episodeId),
    onCheckContinuity: (_, episodeId) => ask("continuity", episodeId),
    onReviseShot: (_, episodeId, shotId) => ask("shot", episodeId, shotId),
    ...options,
  });
  return asked;
}

const revisionOf = (project: Project, shotId: string, prompt: string): DramaAuthoringProposal => {
  const target = { episodeId: "episode-1", shotId };
  const shots = [{ shotId, prompt }];
  // Taken from the project as it is at this moment. The proposal therefore fits the shot until
  // something that counts towards the fingerprint changes.
  const sourceFingerprint = authoringSource(project, target);
  return { id: "revision", kind: "shot", ...target, createdAt: "", status: "pending", sourceFingerprint, shots };
};

test("a revision can be edited and used, but not once the shot has changed, until the change is undone", async () => {
  let used: unknown;
  const asked = openWithAi(dramaOf("film"), {
    async onResolveAuthoringProposal(project, _id, _action, shots) {
      used = shots;
      // Returning the project without proposals is what makes the button disappear at the end of
      // the test.
      return { ...project, authoringProposals: [] };
    },
  });
  await userEvent.click(find("[data-order-shot=shot-1]"));
  await userEvent.click(find("[data-professional-revise-shot]"));
  await expect.poll(() => asked).toHaveLength(1);
  // Asking twice asks once.
  await userEvent.click(find("[data-professional-revise-shot]"), { force: true });
  asked[0]!.answer((project) => {
    // Written at answer time from the host's project, so the fingerprint matches what was asked
    // about and the button starts out enabled.
    project.authoringProposals = [revisionOf(project, "shot-1", "更慢的推近")];
  });
  const use = () => find("[data-professional-authoring-apply]") as HTMLButtonElement;
  await expect.poll(use).toBeTruthy();
  expect([asked.length, use().disabled, taskShown()]).toEqual([1, false, "镜头 01 修订已完成"]);

  await userEvent.click(find("[data-professional-prompt]"));
  await userEvent.keyboard("!");
  expect([use().disabled, textOf("[data-professional-candidate-status]")]).toEqual([
    true,
    "本集要求已修改，请重新生成候选。",
  ]);
  // Deleting the character restores the exact earlier text, so the proposal fits again. This shows
  // that the content is compared, not whether an edit ever took place.
  await userEvent.keyboard("{Backspace}");
  expect(use().disabled).toBe(false);
  // The wish typed for the revision counts as well: changing it blocks the button just as changing
  // the prompt does.
  await userEvent.click(find("[data-professional-revision-instruction]"));
  await userEvent.keyboard("x");
  expect(use().disabled).toBe(true);
  await userEvent.keyboard("{Backspace}");

  await userEvent.click(find("[data-professional-candidate-prompt]"));
  await userEvent.keyboard("。");
  // Editing the candidate must leave the draft's prompt alone until the proposal is used.
  expect(open.canvas.draft!.shots[0]!.prompt).toBe("shot-1 的画面");
  await userEvent.click(use());
  // The handler gets the text as edited, with the added full stop, not the one the AI proposed.
  await expect.poll(() => used).toEqual([{ shotId: "shot-1", prompt: "更慢的推近。" }]);
  await expect.poll(use).toBeNull();
});

test("the wish for a revision and the edited texts are still there in another canvas", async () => {
  const film = dramaOf("film");
  film.authoringProposals = [revisionOf(film, "shot-1", "更慢的推近")];
  // Each round opens a canvas on the same film and types one character into both fields. The
  // candidate goes from 更慢的推近 to 更慢的推近。 and then 更慢的推近。！, which only works if the first round's
  // text outlives its canvas.
  for (const typed of ["。", "！"]) {
    openWithAi(film);
    await userEvent.click(find("[data-order-shot=shot-1]"));
    await userEvent.type(find("[data-professional-candidate-prompt]"), typed);
    await userEvent.type(find("[data-professional-revision-instruction]"), typed);
    // Only the first canvas is closed here; the cleanup after the test closes the second.
    if (typed === "。") open.canvas.dispose();
  }
  expect((find("[data-professional-candidate-prompt]") as HTMLTextAreaElement).value).toBe("更慢的推近。！");
  expect((find("[data-professional-revision-instruction]") as HTMLInputElement).value).toBe("。！");
});

test("a plan says that the script was changed while the AI made it", async () => {
  const asked = openWithAi(dramaOf("film", { "episode-1": [] }, { brief: "守灯人等一封信" }));
  await userEvent.click(find("[data-professional-open-script]"));
  await userEvent.click(find("[data-professional-plan]"));
  // Typing may only start once the request is out. Otherwise the new words could belong to the
  // script that the plan is made from.
  await expect.poll(() => asked).toHaveLength(1);
  await userEvent.type(find("[data-professional-script-editor]"), "，信没有来");
  asked[0]!.answer((project) => {
    const plan = { id: "plan", episodeId: "episode-1", createdAt: "", sourceFingerprint: "", summary: "一场" };
    project.episodes[0]!.planningProposal = {
      ...{ ...plan, shots: [], status: "pending" },
      structure: { scenes: [] } as never,
    };
  });
  await expect.poll(taskShown).toBe("智能拆场已完成，当前草稿已保留");
  // The plan is opened explicitly, and its preview must advise planning again because the script
  // has moved on.
  open.canvas.rooms.authoring.showPlan();
  expect(textOf("[data-professional-plan-preview]")).toContain("请重新拆场");
});

test("what is typed while the AI works stays, and the answer doesn't take the field away", async () => {
  const asked = openWithAi(dramaOf("film"));
  open.canvas.rooms.authoring.showRefinement();
  await userEvent.click(find("[data-professional-refine-start]"));
  await expect.poll(() => asked).toHaveLength(1);
  // Another shot is chosen while the request is running, so the answer arrives when the user is
  // busy elsewhere.
  await userEvent.click(find("[data-order-shot=shot-2]"));
  const field = find("[data-professional-prompt]") as HTMLTextAreaElement;
  await userEvent.click(field);
  await userEvent.keyboard("，雨停了");
  // The answer changes no text, but the canvas still receives a new copy of the project, and that
  // must not rebuild the field.
  asked[0]!.answer(() => {});
  await expect.poll(taskShown).toBe("分镜整理已完成，当前草稿已保留");
  // There is no click before this key: it reaches the field only if the focus survived the answer.
  // The next check asks for the very same element, not just an equal one.
  await userEvent.keyboard("。");
  expect(document.activeElement).toBe(field);
  expect([field.value, open.canvas.draft!.shots[1]!.prompt]).toEqual(Array(2).fill("shot-2 的画面，雨停了。"));
});

test("a plan needs a script; one that failed says why and can be tried again", async () => {
  const onStatus = vi.fn();
  const asked = openWithAi(dramaOf("film", { "episode-1": [] }), { onStatus });
  await userEvent.click(find("[data-professional-open-script]"));
  await userEvent.click(find("[data-professional-plan]"));
  // With an empty script the click ends in a message, and no request goes out.
  expect(onStatus).toHaveBeenLastCalledWith("先写下本集剧本。");
  expect(asked).toEqual([]);
  await userEvent.click(find("[data-professional-script-editor]"));
  await userEvent.keyboard("守灯人等一封信");
  await userEvent.click(find("[data-professional-plan]"));
  await expect.poll(() => asked).toHaveLength(1);
  // The host already has the typed script although the plan is unanswered, so the draft was saved
  // on the way to the request.
  expect(open.host.project.episodes[0]!.brief).toBe("守灯人等一封信");
  asked[0]!.fail("AI返回内容不完整，请重试。当前剧本已保留。");
  await expect.poll(taskShown).toContain("智能拆场失败 · AI返回内容不完整，请重试。当前剧本已保留。");

  await userEvent.click(find("[data-professional-ai-retry]"));
  await expect.poll(() => asked).toHaveLength(2);
  expect(taskShown()).toContain("智能拆场中");
  // The retry is a second request with an entry of its own; the first has already been rejected.
  asked[1]!.answer((project) => {
    const structure = { scenes: [{ sceneNumber: 1, title: "灯塔", storyBeat: "清晨", shotIds: [] }] } as never;
    const plan = { id: "plan", episodeId: "episode-1", createdAt: "", sourceFingerprint: "", summary: "一场" };
    project.episodes[0]!.planningProposal = { ...plan, shots: [], structure, status: "pending" };
  });
  // The scene has no shots, hence the count of 0 in its heading.
  await expect.poll(() => textOf("[data-professional-plan-preview] summary")).toBe("1. 灯塔 · 0 镜");
});

test("a check is current until the next edit, and its advice becomes what the shot's revision should change", async () => {
  const asked = openWithAi(dramaOf("film"));
  // Not awaited, because the answer is only given further down.
  void open.canvas.rooms.authoring.reviewEpisode("continuity");
  await expect.poll(() => asked).toHaveLength(1);
  const issue = { id: "issue", message: "天气不一致", evidence: "第二镜没有雨", suggestion: "让雨继续下" };
  asked[0]!.answer((project) => {
    project.episodes[0]!.continuityReport = {
      ...{ id: "report", episodeId: "episode-1", createdAt: "", sourceFingerprint: "", scope: "script-only" },
      issues: [{ ...issue, shotIds: ["shot-2", "gone"], category: "action", severity: "warning", source: "ai" }],
    };
  });
  await expect.poll(() => textOf("[data-continuity-freshness]")).toBe("本次剧本检查");
  await userEvent.click(find("[data-continuity-locate]"));
  expect((find("[data-professional-revision-instruction]") as HTMLInputElement).value).toBe("让雨继续下");
  await userEvent.click(find("[data-professional-subtitle]"));
  await userEvent.keyboard("雨");
  // After saving there are no unsaved changes left, so the report can only be called outdated
  // because the draft's version has moved past the one it was made for.
  await open.canvas.save();
  open.canvas.rooms.authoring.showContinuity();
  expect(textOf("[data-continuity-freshness]")).toBe("剧本已变化，请重新检查");
});

test("what the host finds by itself is told without ids, and the report opens again without another check", async () => {
  const scene = { id: "scene-1", episodeId: "episode-1", sceneNumber: 1, title: "雨夜", shotIds: ["shot-2"] };
  const asked = openWithAi(dramaOf("film"));
  const found = { category: "structure", severity: "error", source: "local", shotIds: ["shot-1", "shot-2"] } as const;
  // Puts a scene and a report with two local issues straight into the open episode, redraws, and
  // returns the headings that are shown. Only the scene's shots differ between calls.
  const shownFor = (shotIds: string[]) => {
    Object.assign(open.canvas.episode()!, {
      structure: { scenes: [{ ...scene, shotIds }] },
      continuityReport: {
        ...{ id: "report", episodeId: "episode-1", createdAt: "", sourceFingerprint: "", scope: "script-only" },
        issues: [
          {
            ...found,
            id: "local-1",
            message: "场次包含缺失或跨集镜头",
            evidence: "scene-1: ",
            suggestion: "让每个场次",
          },
          { ...found, id: "local-2", message: "场次镜头顺序或覆盖不完整", evidence: "shot-1", suggestion: "每个镜头" },
        ],
      },
    });
    open.canvas.update();
    return [...document.querySelectorAll("[data-continuity-issue] h4")].map((one) => one.textContent);
  };
  shownFor([]);
  // Opens the report that is already there. The last line of the test proves that this asked for
  // nothing.
  await userEvent.click(find("[data-professional-continuity]"));
  expect(textOf("[data-professional-continuity-report]")).toContain("暂未发现需要修改的项目。");
  // Two findings with different messages become one heading, and the ids in their evidence must
  // not reach the page.
  expect(shownFor(["shot-2"])).toEqual(["场次与现在的镜头不一致"]);
  expect(textOf("[data-professional-continuity-report]")).not.toMatch(/shot-|scene-/);
  expect(asked).toEqual([]);
});

test("a continuation that failed is asked for again as one, and a plan says which finished shots it drops", async () => {
  const project = dramaOf("film");
  project.generationAttempts = [attemptAt(project.shots[0]!, "succeeded")];
  // Fails on each call, so both the first request and the retry can be compared. It replaces the
  // usual handler, which is why the list of requests isn't used here.
  const onPlan = vi.fn().mockRejectedValue(new Error("AI返回内容不完整"));
  openWithAi(project, { onPlan });
  await open.canvas.rooms.authoring.reviewEpisode("plan", "她推开门");
  await userEvent.click(find("[data-professional-ai-retry]"));
  // The third argument holds the continuation. It has to be the same in both calls, or the retry
  // would ask for a plan of the whole script instead.
  await expect.poll(() => onPlan.mock.calls.map((call) => call[2])).toEqual(Array(2).fill({ appendBrief: "她推开门" }));

  const structure = { scenes: [] } as never;
  const plan = { id: "plan", episodeId: "episode-1", createdAt: "", sourceFingerprint: "", summary: "", structure };
  // The plan keeps only the second shot. The first has a finished clip and is missing from the
  // plan, which makes the one shot in the warning.
  open.canvas.episode()!.planningProposal = { ...plan, shots: [project.shots[1]!], status: "pending" };
  open.canvas.rooms.authoring.showPlan();
  expect(textOf("[data-professional-plan-preview]")).toContain("本集已生成的 1 个镜头会移出本集");
});
