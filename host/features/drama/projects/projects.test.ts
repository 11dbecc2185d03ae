/*
 * Runs the drama project operations on test hosts, from the first sentence to the restart. Helpers
 * turn a project into a complete save request, and another writes finished attempts and takes
 * straight into the stored document, so that no video has to be generated. A restart is played by
 * a second host on the same folder. Saving replaces the stored document, so tests that build on an
 * earlier save go on with the document it returned.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { DramaGenerationAttempt, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { DramaProjectSave, DramaShotUpdate } from "../../../../shared/drama/requests.ts";
import { titleFromBrief } from "../../../../shared/drama/title-from-brief.ts";
import { onePixel } from "../../../agent/turn/scripted-host.fixture.ts";
import { createTestFolder, folderWith } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { answerDramaRequests } from "../requests.ts";

const brief = "雨夜里，一个女孩在车站捡到一封写给自己的信。信上说明天会停电。";

/**
 * Sends back what the project already holds in prompt, duration and assets, so a test has to
 * override just the field it is about. Leaving a shot out isn't neutral: an episode that lists it
 * is then refused.
 */
const updateOf = (project: DramaProjectDocument): DramaShotUpdate[] =>
  project.shots.map(({ id, prompt, durationMs, assetRevisionIds }) => ({
    shotId: id,
    prompt,
    durationMs,
    mode: "H3",
    channel: "cinematic",
    assetRevisionIds,
  }));

/**
 * The changes are spread last, so a test that passes its own shots replaces the whole list and not
 * single entries.
 */
const saveOf = (project: DramaProjectDocument, changes: Partial<DramaProjectSave> = {}): DramaProjectSave => ({
  projectId: project.id,
  shots: updateOf(project),
  ...changes,
});

/** Each shot with one finished video, and all of them in a film. */
function filmed(project: DramaProjectDocument): void {
  // Works on the object that creating returned, which is the stored one, so the next save finds
  // these attempts and takes.
  project.generationAttempts = project.shots.map(({ id }): DramaGenerationAttempt => {
    // Attempt and take have to name each other: for shot-1 the attempt attempt-shot-1 names
    // take-shot-1, the take names attempt-shot-1, and both carry /shot-1.mp4.
    const done = { status: "succeeded", outputUri: `/${id}.mp4`, takeId: `take-${id}` } as const;
    const now = project.delivery.id;
    return {
      id: `attempt-${id}`,
      shotId: id,
      provider: "velmora",
      createdAt: now,
      jobId: null,
      errorMessage: null,
      ...done,
    };
  });
  project.takes = project.shots.map(({ id, durationMs }) => ({
    id: `take-${id}`,
    shotId: id,
    generationAttemptId: `attempt-${id}`,
    uri: `/${id}.mp4`,
    sha256: "a".repeat(64),
    durationMs,
    createdAt: "",
  }));
  // Gives the project a finished film, so that later changes have a delivery to keep or to set
  // back.
  Object.assign(project.delivery, { status: "delivered", outputUri: "/final.mp4" });
}

// Chinese titles end at the first full stop and hold 18 characters: the first sentence has 20 and
// is cut with an ellipsis, the second has exactly 18 and gets none. English titles here have at
// most five words, and none ends in a word such as "for" or "their". A brief that starts with the
// Chinese stop gives an empty title, while bare dots give the fallback.
test.each([
  ["雨夜里一个女孩在车站捡到一封写给自己的信。完", "雨夜里一个女孩在车站捡到一封写给自己…"],
  ["一二三四五六七八九十一二三四五六七八。九", "一二三四五六七八九十一二三四五六七八"],
  ["。没有开头", ""],
  ["a letter arrives 42 years too late...", "A Letter Arrives 42 Years"],
  ["a girl waits for a letter that never comes", "A Girl Waits"],
  ["two brothers fight over their father's restaurant", "Two Brothers Fight"],
  ["...", "Short Drama"],
])("the title of %j is %j", (text, title) => {
  expect(titleFromBrief(text)).toBe(title);
});

test("a sentence becomes three shots with a story, and all of it is there after a restart", async () => {
  const folder = createTestFolder();
  const host = createTestHost(folder);
  // The duration applies to each shot, hence the 15,000 ms expected below for three shots.
  const { id } = host.createPromptCorvantaDramaProject({ brief, durationMs: 5000, ratio: "16:9" });
  // The second host reads the folder, so the first one must have finished writing before it is
  // made.
  await host.saved();

  const { projects } = createTestHost(folder).listPromptCorvantaDramaProjects();
  // Compares the whole document with the one in the first host's memory, so a field lost on the
  // way to the disk or back would show.
  expect(projects).toEqual([host.promptCorvantaDramaProjects.projects[0]]);
  expect(projects[0]).toMatchObject({ id, ratio: "16:9", timeline: { durationMs: 15_000 } });
  expect(projects[0]!.shots.map((shot) => shot.prompt)).toEqual([
    `Opening beat: ${brief}`,
    `Turning point: ${brief}`,
    `Resolution: ${brief}`,
  ]);
  // The brief is handed over as the logline and so becomes the story beat of the single default
  // scene, which starts without shots.
  expect(projects[0]!.structure!.scenes[0]).toMatchObject({ storyBeat: brief, shotIds: [] });
});

// Each case builds its bad save from the freshly created project, because it needs real shots and
// episodes to spoil. The last entry is the part of the message that must appear, which shows that
// the save failed for the intended reason.
test.each<[string, (project: DramaProjectDocument) => Partial<DramaProjectSave>, string]>([
  [
    "an unknown shot",
    ({ shots }) => ({ shots: [{ ...updateOf({ shots } as never)[0]!, shotId: "gone" }] }),
    "gone not found",
  ],
  [
    "a shot twice",
    (project) => ({ shots: [...updateOf(project), updateOf(project)[0]!] }),
    "Duplicate drama shot shot-1",
  ],
  [
    "an episode with a shot that isn't sent",
    ({ episodes }) => ({ shots: [], episodes }),
    "missing editable shot shot-1",
  ],
  [
    "an asset that the project lacks",
    (project) => ({ shots: updateOf(project).map((shot) => ({ ...shot, assetRevisionIds: ["a@1"] })) }),
    "Unknown drama asset revision a@1",
  ],
  ["an empty choice of takes", () => ({ selectedTakeIds: [] }), "每个镜头需要选择一个版本"],
  ["a ratio that no model makes", () => ({ ratio: "4:3" as never }), "短剧画面比例不受支持"],
  [
    "an episode without a proper id",
    (project) => ({ episodes: [{ ...project.episodes[0]!, id: "no id" }] }),
    "episode.id is not a valid identifier",
  ],
])("a save with %s is refused and changes nothing", (_, changes, message) => {
  const host = createTestHost();
  const project = host.createPromptCorvantaDramaProject({ brief });
  // Taken as text from the whole project state, so a change to the templates or stale shots would
  // be noticed as well as one to the project.
  const before = JSON.stringify(host.promptCorvantaDramaProjects);
  expect(() => host.savePromptCorvantaDramaProject(saveOf(project, changes(project)))).toThrow(message);
  expect(JSON.stringify(host.promptCorvantaDramaProjects)).toBe(before);
});

test("a removed shot comes back with the take that was chosen for it", () => {
  const host = createTestHost();
  const created = host.createPromptCorvantaDramaProject({ brief });
  filmed(created);
  const { episodes, takes } = created;
  const selectedTakeIds = takes!.map(({ id }) => id);
  const cut = host.savePromptCorvantaDramaProject(saveOf(created, { selectedTakeIds }));
  const [removed, ...others] = episodes[0]!.shotIds;
  // The episode is always taken from `cut`, with nothing but its list of shots exchanged.
  const withShots = (shotIds: string[]) => ({ episodes: [{ ...cut.episodes[0]!, shotIds }] });
  const without = host.savePromptCorvantaDramaProject(saveOf(cut, withShots(others)));
  // The save still sends all three shots, but the episode lists two, and the clips follow the
  // episode.
  expect(without.timeline.clips).toHaveLength(2);
  const [first, ...rest] = updateOf(cut);
  // Only the returning shot names its take. The other two send none and are expected to keep the
  // ones they had. The updates come from `cut`, which still has the removed shot.
  const shots = [{ ...first!, takeId: `take-${removed}` }, ...rest];
  const back = host.savePromptCorvantaDramaProject(saveOf(without, { ...withShots([removed!, ...others]), shots }));
  // Compares the order too: the returned clip has to stand first again, not at the end.
  expect(back.timeline.clips!.map(({ takeId }) => takeId)).toEqual(selectedTakeIds);
});

test("another take of a shot is chosen while the next shot has none yet", () => {
  const host = createTestHost();
  const created = host.createPromptCorvantaDramaProject({ brief });
  filmed(created);
  const [first, , third] = created.takes!;
  // Leaves out the take of the second shot and gives the first shot another one, a copy under the
  // id "again".
  created.takes = [first!, { ...first!, id: "again", generationAttemptId: "again" }, third!];
  // The additional take names an attempt of its own, so that attempt must exist and point back to
  // it.
  created.generationAttempts.push({ ...created.generationAttempts[0]!, id: "again", takeId: "again" });
  // Takes are given by the position of the shot. Positions left out become undefined, which means
  // that this save makes no choice for the shot.
  const takesWith = (...takeIds: (string | undefined)[]) => {
    const shots = updateOf(created).map((shot, index) => ({ ...shot, takeId: takeIds[index] }));
    const { timeline } = host.savePromptCorvantaDramaProject(saveOf(created, { shots }));
    return timeline.clips!.map(({ takeId }) => takeId);
  };
  expect(takesWith("again", undefined, third!.id)).toEqual(["again", third!.id]);
  // Nothing is sent for the third shot, yet its clip stays: an earlier choice holds until another
  // one replaces it.
  expect(takesWith(first!.id)).toEqual([first!.id, third!.id]);
  // This take exists but belongs to the third shot, and here it is offered for the first.
  expect(() => takesWith(third!.id)).toThrow("所选片段不存在");
});

test("a film stays current until what it was made from changes, and stays reachable afterwards", () => {
  const host = createTestHost();
  const created = host.createPromptCorvantaDramaProject({ brief });
  filmed(created);
  const selectedTakeIds = created.takes!.map(({ id }) => id);
  const cut = host.savePromptCorvantaDramaProject(saveOf(created, { selectedTakeIds }));
  // Three shots of 15 seconds make 45 seconds, and at 30 frames a second that is 1350 frames.
  expect(cut.timeline).toMatchObject({ fps: 30, durationFrames: 1350, clips: [{ takeId: "take-shot-1" }, {}, {}] });

  // `cut` is the stored object, so this plays the moment after the film was made from exactly this
  // cut.
  cut.delivery.status = "delivered";
  const canvas = { positions: { "shot-1": { x: 5, y: 5 } }, viewport: { x: 0, y: 0, zoom: 1 } };
  // Positions on the canvas don't show in the film, so moving a shot must not make it outdated.
  const moved = host.savePromptCorvantaDramaProject(saveOf(cut, { episodes: [{ ...cut.episodes[0]!, canvas }] }));
  expect(moved.delivery.status).toBe("delivered");
  const shots = updateOf(moved).map((shot) => ({ ...shot, prompt: "Another picture" }));
  const changed = host.savePromptCorvantaDramaProject(saveOf(moved, { shots }));
  // A changed prompt sets the status back, but the address of the finished film stays, and the
  // delivered state moves into the history under its episode.
  expect(changed.delivery).toMatchObject({ status: "draft", outputUri: "/final.mp4" });
  expect(changed.deliveryHistory).toMatchObject([{ episodeId: "episode-1", delivery: { status: "delivered" } }]);
});

test("an old draft of an episode can't undo what the host has written into it since", () => {
  const host = createTestHost();
  const project = host.createPromptCorvantaDramaProject({ brief, mode: "professional" });
  // The copy is made before the settlement is written, so it stands for an editor that still holds
  // the earlier episode.
  const draft = structuredClone(project.episodes);
  const { id: projectId } = project;
  host.savePromptCorvantaDramaSettlement({ projectId, episodeId: "episode-1", notes: { lighting: " 冷色 " } });
  const saved = host.savePromptCorvantaDramaProject(
    saveOf(project, { episodes: [{ ...draft[0]!, brief: "新的故事" }] }),
  );
  // The brief comes from the draft and the settlement from the host, though the draft has none.
  // The notes have also lost the spaces around them.
  expect(saved.episodes[0]).toMatchObject({ brief: "新的故事", settlement: { notes: { lighting: "冷色" } } });
});

test("a second episode comes with its shots, and goes with all that was made of them", () => {
  const host = createTestHost();
  const project = host.createPromptCorvantaDramaProject({ brief });
  filmed(project);
  // The duration of 0 is deliberately not the real one: the total of 55,000 below comes from the
  // shots, 45,000 of the first episode and 10,000 of the new one.
  const second = { id: "episode-2", title: "第二集", durationMs: 0, shotIds: ["shot-new"] };
  const shots = [...updateOf(project), { ...updateOf(project)[0]!, shotId: "shot-new", durationMs: 10_000 }];
  const both = host.savePromptCorvantaDramaProject(saveOf(project, { shots, episodes: [...project.episodes, second] }));
  expect(both.timeline).toMatchObject({ episodeIds: ["episode-1", "episode-2"], durationMs: 55_000 });

  const first = { projectId: project.id, episodeId: "episode-1" };
  // Refused for the missing confirmation. The episode must still be there, since the next call
  // deletes it.
  expect(() => host.deletePromptCorvantaDramaEpisode({ ...first, confirmed: false })).toThrow("explicit confirmation");
  const left = host.deletePromptCorvantaDramaEpisode({ ...first, confirmed: true });
  // The attempts and takes were made for the first episode's shots, so both lists end up empty
  // while the new shot stays.
  expect(left).toMatchObject({
    generationAttempts: [],
    takes: [],
    shots: [{ id: "shot-new" }],
    delivery: { status: "draft" },
  });
  // The last episode may go as well. The project remains, with an empty timeline.
  const none = host.deletePromptCorvantaDramaEpisode({ ...first, episodeId: "episode-2", confirmed: true });
  expect(none).toMatchObject({ episodes: [], timeline: { episodeIds: [], durationMs: 0 } });
});

test("a full disk leaves no second drama or asset beside the one that the next try makes", async () => {
  const host = createTestHost();
  const answers: Partial<CorvantaApi> = {};
  // Stands in for the bridge: the handlers are collected in `answers` and called directly, so the
  // requests run with their own waiting for the save.
  answerDramaRequests({ answer: (_, handlers) => void Object.assign(answers, handlers), expectAnswered() {} }, host);
  const picture = join(folderWith({ "a.png": onePixel }), "a.png");
  const asset = { assetId: "a", kind: "scene", name: "A", uri: picture, mimeType: "image/png" } as const;
  // Made while saving still works, so that the failed request for the same asset below has
  // something it could double or wrongly remove.
  const known = await answers.createPromptCorvantaDramaAsset!(asset);
  const { saved } = host;
  // Replaces the wait for the disk on this host alone, so that both requests fail after they have
  // already changed the state in memory.
  Object.assign(host, { saved: () => Promise.reject(new Error("full")) });
  await expect(answers.createPromptCorvantaDramaProject!({ brief: "一封信。" })).rejects.toThrow("full");
  await expect(answers.createPromptCorvantaDramaAsset!(asset)).rejects.toThrow("full");
  // Puts the original function back before the state is examined.
  Object.assign(host, { saved });
  expect(host.promptCorvantaDramaProjects.projects).toEqual([]);
  // The failed request named an asset that was already there, so taking it back must leave the
  // earlier entry alone.
  expect(host.promptCorvantaAssets).toEqual([known]);
});

test("a template gives a new project without what was paid for the old one", () => {
  const host = createTestHost();
  const project = host.createPromptCorvantaDramaProject({ brief });
  filmed(project);
  const batchId = "prompt-corvanta-12345678";
  const velmoraImageTask = { batchId, logicalTaskId: `${batchId}-01`, ownerId: `velmora:${"0".repeat(64)}` };
  const node = {
    id: "n",
    title: "主体",
    kind: "image",
    role: "subject",
    prompt: "x",
    x: 0,
    y: 0,
    model: "H3",
  } as const;
  const references = { referenceAssetRevisionIds: [], referenceNodeIds: [] };
  // A failed run with its job and image task. These are the fields that the copy has to lose.
  const run = { status: "failed", jobId: "canvas-1", velmoraImageTask } as const;
  project.canvas = { schemaVersion: 1, nodes: [{ ...node, ...references, ...run }], viewport: { x: 0, y: 0, zoom: 1 } };

  const { template } = host.savePromptCorvantaDramaSettlement({
    projectId: project.id,
    notes: {},
    templateName: " 信 ",
  });
  // Title and brief come from the new sentence, the rest from the template. The final stop is not
  // part of the title.
  const copy = host.createPromptCorvantaDramaProject({ brief: "另一个故事。", templateId: template!.id });
  expect(copy.id).not.toBe(project.id);
  expect(copy).toMatchObject({ title: "另一个故事", generationAttempts: [], takes: [], delivery: { outputUri: null } });
  // The node keeps its content and place but none of its run. It has no image among the project's
  // assets, so it becomes a draft and not a success.
  expect(copy.canvas!.nodes).toEqual([{ ...node, ...references, status: "draft" }]);
  // The story inside the structure has an id and a title of its own, which would otherwise still
  // be those of the old project.
  expect(copy.structure!.story).toMatchObject({ id: copy.id, title: "另一个故事" });
});

test("work that the last run left unfinished is marked at the start", async () => {
  const folder = createTestFolder();
  const host = createTestHost(folder);
  const project = host.createPromptCorvantaDramaProject({ brief });
  const times = { createdAt: "", updatedAt: "" };
  // Written straight into the stored object before the save is awaited, so the file holds a task
  // that is still running, as after a sudden end.
  project.authoringTasks = [{ id: "authoring-1", kind: "script", episodeId: "episode-1", status: "running", ...times }];
  await host.saved();
  const restarted = createTestHost(folder).listPromptCorvantaDramaProjects().projects[0]!;
  // The second host finds the task without anyone working on it and marks it as failed, so that it
  // doesn't look busy for good.
  expect(restarted.authoringTasks).toMatchObject([{ status: "failed", errorMessage: "AI创作已中断，请重试。" }]);
  expect(readFileSync(host.storageFile, "utf8")).toContain(project.id);
});
