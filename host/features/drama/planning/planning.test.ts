/*
 * Exercises planning, adoption and the continuity check against a scripted host, and calls the
 * parsers and the local check directly where only their rules matter. Answers come from small
 * builders that give an acceptable plan, which a case then alters to provoke one refusal. Tests
 * read and edit the host's stored project between calls, so the order of request, edit and
 * adoption is what several of them are about. The last test feeds the examples in the prompts to
 * the parsers, which ties the wording to what is accepted.
 */
import { expect, test } from "vitest";
import type { ModelReply } from "../../../../dev/gateway/model-call.ts";
import type {
  DramaCreationMode,
  DramaEpisode,
  DramaProjectDocument,
} from "../../../../shared/drama/project-records.ts";
import type { PromptCorvantaDramaStructure } from "../../../../shared/drama/structure-records.ts";
import { startScriptedHost } from "../../../agent/turn/scripted-host.fixture.ts";
import { parseDramaShotRevision } from "../script/answers.ts";
import { buildDramaShotRevisionPrompt } from "../script/prompts.ts";
import { buildDramaContinuityPrompt } from "./continuity-prompt.ts";
import { localDramaContinuityIssues } from "./local-issues.ts";
import { buildDramaEpisodePlanningPrompt } from "./planning-prompt.ts";
import { readPlanningAnswer } from "./read-answer.ts";
import { parseDramaEpisodePlan } from "./read-plan.ts";
import { parseDramaContinuityReview } from "./read-review.ts";

const brief = "雨夜里，一个女孩在车站捡到一封写给自己的信。";
const episodeId = "episode-1";

/**
 * Several tests rely on a quick project having shots from the start, among them shot-1 and shot-2.
 */
async function start(mode: DramaCreationMode = "quick") {
  const { host, gateway } = await startScriptedHost();
  const { id: projectId } = host.createPromptCorvantaDramaProject({ brief, mode });
  // Looks the project up anew on each call, so that a test sees the state after the latest host
  // method. Edits made through the result change what the host itself works with.
  const live = () => host.promptCorvantaDramaProjects.projects.find(({ id }) => id === projectId)!;
  const inEpisode = { projectId, episodeId };
  // Takes the id of whatever proposal is stored at that moment. It can be called again after
  // adoption, because the applied proposal still stands in the episode.
  const adopt = () => {
    const proposalId = live().episodes[0]!.planningProposal!.id;
    return host.applyPromptCorvantaDramaEpisodePlan({ ...inEpisode, proposalId });
  };
  return { host, gateway, projectId, live, inEpisode, adopt };
}

/** A plan in one scene, as a model may write it. */
function planOf(shots: Record<string, unknown>[], changes: { [member: string]: unknown } = {}) {
  const location = {
    id: "l",
    name: "车站",
    description: "",
    visualAnchors: [],
    referenceAssetIds: [],
    continuityRules: [],
  };
  // The scene lists the given shots in the given order, which meets the rule that scenes cover the
  // episode's shots exactly.
  const shotIds = shots.map(({ id }) => id);
  const scene = { id: "scene-1", episodeId, sceneNumber: 1, title: "站台", locationId: "l", storyBeat: "捡到信" };
  const story = { id: "s", title: "信", logline: "", genre: "", tone: "", episodeCount: 1, currentEpisode: 1 };
  // The changes come last and replace whole members of the structure: scenes set to an empty list
  // leaves a plan with no scene at all.
  const structure = {
    schemaVersion: 1,
    story: { ...story, characterIds: [], locationIds: ["l"], styleIds: [], continuityRules: [] },
    characters: [],
    locations: [location],
    styles: [],
    scenes: [{ ...scene, characterIds: [], shotIds, continuityWarnings: [] }],
    ...changes,
  };
  return { summary: "一场", shots, structure };
}

/**
 * Has just the five members that a model writes. How a shot is generated is filled in by
 * parseDramaEpisodePlan.
 */
const shot = (id: string, changes = {}) => ({
  id,
  prompt: "女孩弯腰捡起信",
  subtitle: "",
  durationMs: 5000,
  assetRevisionIds: [],
  ...changes,
});

const answering = (answer: unknown): ModelReply => ({ text: JSON.stringify(answer) });

test("a story becomes scenes and shots once the plan is adopted, then goes on, and is checked", async () => {
  const { host, live, inEpisode, adopt } = await start("professional");
  // No reply is scripted in this test, so the fixture's own answers are used. The numbers below
  // depend on them.
  await host.planPromptCorvantaDramaEpisode(inEpisode);
  const before = live().shots.map(({ id }) => id);
  // A request leaves the shots as they were; the plan only waits beside them.
  expect(live().episodes[0]).toMatchObject({ shotIds: before, planningProposal: { status: "pending" } });

  const planned = adopt().episodes[0]!;
  // The fixture's plan has three shots of 5 seconds, which makes 15,000.
  expect(planned).toMatchObject({ durationMs: 15_000, planningProposal: { status: "applied" } });
  expect(planned.structure!.scenes[0]!.shotIds).toEqual(planned.shotIds);
  // Adopting the same proposal a second time must not add or reorder shots.
  expect(adopt().episodes[0]!.shotIds).toEqual(planned.shotIds);

  // The blanks around the continuation are trimmed before it is used.
  await host.planPromptCorvantaDramaEpisode({ ...inEpisode, appendBrief: " 第二天，她又收到一封。 " });
  const { shotIds, structure } = adopt().episodes[0]!;
  // The three old shots stay in front and three new ones follow, six in all. The added scene must
  // get the next number and an id of its own.
  expect(shotIds.slice(0, 3)).toEqual(planned.shotIds);
  expect(shotIds).toHaveLength(6);
  expect(structure!.scenes.map(({ sceneNumber }) => sceneNumber)).toEqual([1, 2]);
  expect(new Set(structure!.scenes.map(({ id }) => id)).size).toBe(2);

  await host.checkPromptCorvantaDramaContinuity(inEpisode);
  // An array in toMatchObject has to match in length too, so this also shows that the local check
  // found nothing in the adopted plan.
  expect(live().episodes[0]!.continuityReport!.issues).toMatchObject([{ id: "ai-1", source: "ai" }]);
});

test("words around a plan are no part of it, and null stands for what may be left out", async () => {
  const { host, gateway, live, inEpisode } = await start("professional");
  const plan = planOf([shot("new-1", { subtitle: null })]);
  // The prompt lets a model leave these two out. Null members are dropped before the structure is
  // parsed.
  Object.assign(plan.structure.scenes[0]!, { mood: null, timeOfDay: null });
  gateway.scriptReplies({
    text: `好的，这是拆场方案：\n\`\`\`json\n${JSON.stringify(plan)}\n\`\`\`\n需要调整请告诉我。`,
  });
  await host.planPromptCorvantaDramaEpisode(inEpisode);
  expect(live().episodes[0]!.planningProposal).toMatchObject({ status: "pending", shots: [{ id: "new-1" }] });
});

test("an answer that ends in endless blanks is refused at once", () => {
  // There is no closing brace, so the cut from the first to the last brace is empty and the first
  // error is thrown again. The many line breaks would make a pattern that backtracks over blanks
  // very slow.
  expect(() => readPlanningAnswer(`{${"\n".repeat(200_000)}x`)).toThrow(SyntaxError);
});

test("a plan keeps the videos of shots that stay and asks to look at those that changed", async () => {
  const { host, gateway, live, inEpisode, adopt } = await start();
  // The first two shots get a finished attempt, a take and a clip, as if their videos had been
  // made and delivered.
  const [first, second] = live().shots;
  for (const { id } of [first!, second!]) {
    live().shots.find((known) => known.id === id)!.generationAttemptIds = [`attempt-${id}`];
    live().generationAttempts.push({
      id: `attempt-${id}`,
      shotId: id,
      provider: "velmora",
      status: "succeeded",
      createdAt: "",
      outputUri: `/${id}.mp4`,
      jobId: null,
      errorMessage: null,
      takeId: `take-${id}`,
    });
  }
  live().takes = [first!, second!].map(({ id }) => ({
    id: `take-${id}`,
    shotId: id,
    generationAttemptId: `attempt-${id}`,
    uri: `/${id}.mp4`,
    sha256: "a".repeat(64),
    durationMs: 15_000,
    createdAt: "",
  }));
  // At 30 frames a second, 450 frames are the 15 seconds of a take. The second clip therefore
  // starts at 450 and the timeline ends at 900.
  const clip = (id: string, startFrame: number) => {
    return { shotId: id, takeId: `take-${id}`, startFrame, durationFrames: 450, endFrame: startFrame + 450 };
  };
  Object.assign(live().timeline, { fps: 30, durationFrames: 900, clips: [clip(first!.id, 0), clip(second!.id, 450)] });
  Object.assign(live().delivery, { outputUri: "/final.mp4", status: "delivered" });

  // The first shot comes back with the same text and length and counts as unchanged. The second
  // keeps its id but gets other words and 5 seconds.
  const same = shot(first!.id, { prompt: first!.prompt, subtitle: first!.subtitle, durationMs: 15_000 });
  gateway.scriptReplies(answering(planOf([same, shot(second!.id), shot("new-1")])));
  await host.planPromptCorvantaDramaEpisode(inEpisode);
  // What a page sends back when it saves: the same texts, with the defaults filled in.
  const shots = live().shots.map(({ id, prompt, durationMs, assetRevisionIds }) => {
    return { shotId: id, prompt, durationMs, assetRevisionIds, mode: "H3" as const, channel: "cinematic" };
  });
  // Saving between the request and the adoption must not make the proposal stale when the texts
  // are the same.
  host.savePromptCorvantaDramaProject({ projectId: inEpisode.projectId, shots });

  const adopted = adopt();
  // Only the unchanged shot keeps its place on the timeline. The changed one loses its clip but
  // keeps its attempts, with a reason to look at them again.
  expect(adopted.timeline.clips).toEqual([clip(first!.id, 0)]);
  expect(adopted.shots.find(({ id }) => id === second!.id)).toMatchObject({
    generationAttemptIds: [`attempt-${second!.id}`],
    reviewReason: "拆场提案更新了镜头，请复核旧片段是否仍符合新稿",
  });
  // The delivered film no longer fits the shots, so the delivery starts over as a draft and the
  // history gains an entry.
  expect(adopted.delivery.status).toBe("draft");
  expect(adopted.deliveryHistory).toHaveLength(1);
});

test("a plan for a story that has changed since is refused", async () => {
  const { host, live, inEpisode, adopt } = await start();
  await host.planPromptCorvantaDramaEpisode(inEpisode);
  // The brief is part of the fingerprint, so this edit alone makes the waiting plan stale.
  live().episodes[0]!.brief = "另一个故事。";
  expect(adopt).toThrow("本集草稿或设定已发生变化，请重新生成拆场提案");
  live().episodes[0]!.brief = " ";
  await expect(host.planPromptCorvantaDramaEpisode(inEpisode)).rejects.toThrow("请先写下本集的完整故事或剧本");
  // A blank continuation is an error of its own and isn't taken for a missing one. The brief is
  // still blank here, which shows that the continuation is checked first.
  const blank = host.planPromptCorvantaDramaEpisode({ ...inEpisode, appendBrief: " " });
  await expect(blank).rejects.toThrow("请填写有效的续写剧情");
});

const character = { id: "c", name: "她", appearance: "", wardrobe: "", constraints: [], referenceAssetIds: ["gone"] };

// Messages are compared as substrings. The case with a text for a shot has no structure either,
// yet the shot's error wins, because shots are read before the structure.
test.each<[string, unknown, string]>([
  ["without shots", { summary: "" }, "AI拆场提案缺少镜头"],
  ["with a text for a shot", { shots: ["x"] }, "AI镜头格式无效"],
  ["with a shot of eight seconds", planOf([shot("new", { durationMs: 8000 })]), "planned shot duration"],
  ["with another episode's shot", planOf([shot("elsewhere")]), "AI镜头ID与其他集或历史镜头冲突"],
  ["with an unknown asset", planOf([shot("new", { assetRevisionIds: ["a@1"] })]), "AI镜头引用了不存在的资产"],
  ["for an unknown asset", planOf([shot("new")], { characters: [character] }), "AI场次设定引用了不存在的资产"],
  ["with a scene too few", planOf([shot("new")], { scenes: [] }), "planning structure requires scenes"],
])("a plan %s is refused", async (_, answer, message) => {
  const { live } = await start();
  const project: DramaProjectDocument = structuredClone(live());
  // Adds a shot that the project knows but the episode doesn't list, so that its id counts as
  // taken. The clone keeps this out of the host's project.
  project.shots.push({ ...project.shots[0]!, id: "elsewhere" });
  expect(() => parseDramaEpisodePlan(JSON.stringify(answer), project, episodeId)).toThrow(message);
});

test("scenes that don't fit the episode are found without a model", async () => {
  const { live } = await start();
  const project = structuredClone(live());
  const episode: DramaEpisode = project.episodes[0]!;
  // One listed shot exists and the other doesn't, while the scene below names shot-2, which the
  // project has but this episode no longer lists.
  episode.shotIds = ["shot-1", "gone"];
  project.shots[0]!.durationMs = 8000;
  const { structure } = planOf([shot("shot-2")]);
  // Set without the structure's parser, since the local check has to cope with stored data of a
  // wrong shape, such as a text in place of a list.
  episode.structure = structure as unknown as PromptCorvantaDramaStructure;
  Object.assign(structure.scenes[0]!, { locationId: "nowhere", characterIds: "她" });
  const issues = localDramaContinuityIssues(project, episodeId);
  // Ids count the issues in the order in which they are found, so reordering the checks changes
  // this list.
  expect(issues.map(({ id, message, evidence }) => `${id} ${message} ${evidence}`)).toEqual([
    "local-1 镜头时长不受支持 8000",
    "local-2 本集引用了不存在的镜头 gone",
    "local-3 场次包含缺失或跨集镜头 scene-1: shot-2",
    "local-4 场次引用了不存在的地点 scene-1: nowhere",
    'local-5 场次引用了不存在的角色 scene-1: "她"',
    "local-6 场次镜头顺序或覆盖不完整 场次: shot-2；本集: shot-1, gone",
  ]);
  episode.structure = { scenes: "none" } as never;
  expect(localDramaContinuityIssues(project, episodeId).at(-1)).toMatchObject({ evidence: "缺少场次数组" });
});

// Each case passes the checks that stop the ones before it: 201 issues are one too many, then come
// a foreign shot, a severity that isn't allowed, and missing texts.
test.each([
  [{ issues: Array(201).fill({}) }, "AI连续性检查格式无效"],
  [{ issues: [{ shotIds: ["elsewhere"] }] }, "AI连续性意见必须定位到本集镜头"],
  [{ issues: [{ shotIds: ["shot-1"], category: "axis", severity: "error" }] }, "AI连续性意见只能是待确认的建议"],
  [{ issues: [{ shotIds: ["shot-1"], category: "axis", severity: "warning" }] }, "AI连续性意见缺少问题"],
])("a review %# is refused", async (answer, message) => {
  const { host, gateway, live, inEpisode } = await start();
  gateway.scriptReplies(answering(answer));
  await expect(host.checkPromptCorvantaDramaContinuity(inEpisode)).rejects.toThrow(message);
  // A refused review leaves no report behind.
  expect(live().episodes[0]!.continuityReport).toBeUndefined();
});

test("the examples in the prompts are answers that would be taken", async () => {
  const { live } = await start();
  // Runs from the first brace after a full-width colon to the last brace on the same line.
  const exampleIn = (prompt: string) => /只返回JSON.*?：(\{.*\})/.exec(prompt)![1]!;
  const plan = parseDramaEpisodePlan(exampleIn(buildDramaEpisodePlanningPrompt(live(), episodeId)), live(), episodeId);
  expect(plan.shots).toHaveLength(1);
  // The match can run on into the rule that follows the example, so it is cut where that rule
  // begins.
  const [review] = exampleIn(buildDramaContinuityPrompt(live(), episodeId)).split("。shotIds只能");
  expect(parseDramaContinuityReview(review!, live(), episodeId).issues.at(-1)).toMatchObject({ source: "ai" });
  const revision = exampleIn(buildDramaShotRevisionPrompt(live(), episodeId, "shot-2", ""));
  expect(parseDramaShotRevision(revision, "shot-2").subtitle).not.toBe("");
});
