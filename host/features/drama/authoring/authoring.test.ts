/*
 * Runs drama authoring from request to stored project against a host whose model replies the tests
 * script. Requests go through the host's public methods; the effects are then read from the stored
 * project, the task's log and the requests that reached the gateway. The cases cover joined calls,
 * proposals, texts that change during a call, bad answers and the end of the host. The stored
 * project is looked up anew for each check, since a save may put another object in its place.
 */
import { existsSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { refusal } from "../../../../dev/gateway/answer.ts";
import type { ModelReply } from "../../../../dev/gateway/model-call.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { startScriptedHost } from "../../../agent/turn/scripted-host.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { dramaLogPath } from "../logs/log-files.ts";

/**
 * Besides feeding the prompts, this text serves as a marker: one test finds it in the written
 * shots, another makes sure that a word of it stays out of the log.
 */
const brief = "雨夜里，一个女孩在车站捡到一封写给自己的信。";

/** A signed-in host with a quick project; `reads` is what the log of a task says. */
async function start() {
  const { host, gateway } = await startScriptedHost();
  const { id: projectId } = host.createPromptCorvantaDramaProject({ brief, durationMs: 5000 });
  const live = () => host.promptCorvantaDramaProjects.projects.find(({ id }) => id === projectId)!;
  // The log holds one JSON object per line. Without the trim, a closing line break would leave an
  // empty last piece, on which JSON.parse throws.
  const logOf = (taskId: string) =>
    readFileSync(dramaLogPath(host, "authoring", taskId), "utf8")
      .trim()
      .split("\n")
      .map((line) => JSON.parse(line));
  return { host, gateway, projectId, live, logOf };
}

/**
 * A string goes out as it is, so a test can send prose or fenced JSON; other values are
 * serialized. The delivery adds conditions such as a length limit or a promise that holds the
 * reply back.
 */
const answering = (answer: unknown, delivery: Partial<ModelReply> = {}): ModelReply => ({
  text: typeof answer === "string" ? answer : JSON.stringify(answer),
  ...delivery,
});

/**
 * The blanks around each prompt are there to be trimmed: " 新画面0 " has to arrive in the shot as
 * "新画面0".
 */
const scriptFor = ({ shots }: DramaProjectDocument) => ({
  shots: shots.map(({ id }, index) => ({ shotId: id, prompt: ` 新画面${index} `, subtitle: "" })),
});

test("a script is written into the shots and leaves their lengths; two clicks make one call", async () => {
  const { host, gateway, projectId, live, logOf } = await start();
  // The JSON sits in a Markdown fence, which the parser has to see through.
  gateway.scriptReplies(answering(`\`\`\`json\n${JSON.stringify(scriptFor(live()))}\n\`\`\``));
  // One request leaves the episode out and the other names it. Both resolve to the project's
  // single episode and so to the same task key, which lets the second join the first.
  const both = await Promise.all([
    host.refinePromptCorvantaDramaScript({ projectId }),
    host.refinePromptCorvantaDramaScript({ projectId, episodeId: "episode-1" }),
  ]);
  expect(both[0]).toBe(both[1]);
  expect(gateway.modelRequests).toHaveLength(1);
  expect(live().shots).toMatchObject([
    { prompt: "新画面0", durationMs: 5000 },
    { prompt: "新画面1" },
    { prompt: "新画面2" },
  ]);
  expect(live().authoringTasks).toMatchObject([{ kind: "script", status: "succeeded" }]);
  const log = logOf(live().authoringTasks![0]!.id);
  // The first and last events come from the task runner, "request_started" from the prompt call,
  // and those between from the stream observer. The text event appears once, however many pieces
  // arrive.
  expect(log.map(({ kind }) => kind)).toEqual([
    "start",
    "request_started",
    "headers",
    "first_chunk",
    "text_progress_started",
    "response_complete",
    "success",
  ]);
  // The log may hold sizes and times, but neither the answer's words nor the brief's.
  expect(JSON.stringify(log)).not.toMatch(/新画面|车站/);
});

test("the practice partner writes shots, a revision and production notes", async () => {
  const { host, projectId, live } = await start();
  // No reply is scripted in this test, so the gateway answers by its own means, and the brief can
  // turn up in a shot only if the prompt carried it.
  await host.refinePromptCorvantaDramaScript({ projectId });
  expect(live().shots[2]!.prompt).toContain("雨夜里，一个女孩在车站捡到一封写给自己的信");
  await host.revisePromptCorvantaDramaShot({ projectId, shotId: "shot-2", instruction: "改成白天" });
  expect(live().shots[1]!.prompt).toContain("改成白天");
  // The audio note is saved first to show that writing the lighting section keeps the other
  // sections.
  host.savePromptCorvantaDramaSettlement({ projectId, notes: { audio: "雨声" } });
  await host.expandPromptCorvantaDramaSettlement({ projectId, section: "lighting" });
  expect(live().episodes[0]!.settlement!.notes).toEqual({ audio: "雨声", lighting: expect.stringContaining("冷色") });
});

test("an episode without shots gets three, and another episode keeps its own", async () => {
  const { host, projectId, live } = await start();
  // Saving a list of episodes keeps only the shots named along with it, so the existing three are
  // passed again in the form of updates.
  const shots = live().shots.map(({ id, prompt }) => {
    return { shotId: id, prompt, durationMs: 5000, mode: "H3" as const, assetRevisionIds: [] };
  });
  // The episode has no shots, so its own brief is what gets it past the check for a story.
  const second = { id: "episode-2", title: "第二集", durationMs: 0, shotIds: [], brief: "第二天。" };
  host.savePromptCorvantaDramaProject({ projectId, shots, episodes: [...live().episodes, second] });
  const inSecond = { projectId, episodeId: "episode-2" };
  // With two episodes there is no single one to fall back on, so a request without an id is
  // refused.
  await expect(host.refinePromptCorvantaDramaScript({ projectId })).rejects.toThrow("请选择要整理的本集");
  await expect(host.refinePromptCorvantaDramaScript({ ...inSecond, preview: true })).rejects.toThrow("请先使用AI拆场");
  await host.refinePromptCorvantaDramaScript(inSecond);
  // Three new shots of 15,000 ms give 45,000 ms. The episode was saved with a length of 0, so the
  // sum comes from the save.
  expect(live().episodes).toMatchObject([{ shotIds: ["shot-1", "shot-2", "shot-3"] }, { durationMs: 45_000 }]);
  expect(live().shots).toHaveLength(6);
});

test("a proposal waits for the user, who may edit it; a newer one replaces it, and an old one is refused", async () => {
  const { host, gateway, projectId, live } = await start();
  const preview = { projectId, preview: true };
  // One reply for each preview. The calls are awaited in turn, because two at once would share a
  // key and make a single proposal.
  gateway.scriptReplies(answering(scriptFor(live())), answering(scriptFor(live())));
  await host.refinePromptCorvantaDramaScript(preview);
  await host.refinePromptCorvantaDramaScript(preview);
  const [first, second] = live().authoringProposals!;
  expect([first!.status, second!.status]).toEqual(["discarded", "pending"]);
  // Two previews have run and the shot still has the text it was created with.
  expect(live().shots[0]!.prompt).toContain("Opening beat");

  const decide = (proposalId: string, changes = {}) =>
    host.resolvePromptCorvantaDramaAuthoringProposal({ projectId, proposalId, action: "apply", ...changes });
  expect(() => decide(first!.id)).toThrow("创作提案已取消");
  // Two texts for three shots fail on the count. The reversed list below has the right count but
  // fails at the first position, where shot-3 stands in for shot-1. Both are refused before
  // anything is written, so the proposal stays pending for the later steps.
  expect(() => decide(second!.id, { shots: second!.shots.slice(1) })).toThrow("候选镜头不完整");
  expect(() => decide(second!.id, { shots: second!.shots.toReversed() })).toThrow("候选镜头内容或范围无效");
  // A finished delivery no longer matches once a shot's text changes, so accepting the proposal
  // has to set it back to "draft".
  Object.assign(live().delivery, { outputUri: "/final.mp4", status: "delivered" });
  // The edited texts carry no subtitle, and the shot must not gain one from the proposal's
  // original texts.
  const edited = second!.shots.map(({ shotId }) => ({ shotId, prompt: " 我改过的画面 " }));
  decide(second!.id, { shots: edited });
  expect(live()).toMatchObject({ shots: [{ prompt: "我改过的画面" }, {}, {}], delivery: { status: "draft" } });
  expect(live().shots[0]).not.toHaveProperty("subtitle");
  // A proposal that was applied stays so: the later discard returns the project without changing
  // it.
  expect(decide(second!.id, { action: "discard" }).authoringProposals![1]!.status).toBe("applied");

  // A blank instruction is allowed. It is trimmed to an empty string and kept as such in the
  // proposal.
  await host.revisePromptCorvantaDramaShot({ ...preview, shotId: "shot-1", instruction: " " });
  const revision = live().authoringProposals!.at(-1)!;
  expect(revision).toMatchObject({ kind: "shot", instruction: "", shots: [{ shotId: "shot-1" }] });
  // Editing the shot changes the fingerprint that the revision was made from, so it can no longer
  // be applied.
  live().shots[0]!.prompt = "又改了";
  expect(() => decide(revision.id)).toThrow("提案已过期");
});

test("an answer for texts that have changed meanwhile is dropped, before it is even read", async () => {
  const { host, gateway, projectId, live } = await start();
  let release = () => {};
  // The executor runs at once, so `release` is the real resolver before anyone calls it.
  const heldUntil = new Promise<void>((resolve) => {
    release = resolve;
  });
  // This text would fail to parse with a message of its own. Getting the message about changed
  // shots instead proves that the comparison comes first.
  gateway.scriptReplies(answering("no JSON", { heldUntil }));
  const refining = host.refinePromptCorvantaDramaScript({ projectId });
  // The request took its fingerprint before it returned its promise, so this edit falls after it
  // and before the reply.
  live().brief = "另一个故事。";
  release();
  await expect(refining).rejects.toThrow("分镜已发生变化，请重新请求AI精修");
  expect(live().authoringTasks).toMatchObject([{ status: "failed", errorMessage: "分镜已发生变化，请重新请求AI精修" }]);
});

// Each row gives a name, a reply and a part of the expected message. The cut answer and the one
// with too few shots have the same body; their different messages show that an early end is
// noticed before the shots are counted.
test.each<[string, Parameters<Awaited<ReturnType<typeof start>>["gateway"]["scriptReplies"]>[0], string]>([
  ["prose", answering("好的，这是分镜："), "AI返回内容不完整，请重试。当前剧本已保留。"],
  ["a cut answer", answering({ shots: [] }, { atLimit: true }), "AI返回内容不完整，请重试。当前剧本已保留。"],
  ["too few shots", answering({ shots: [] }), "AI返回的分镜数量不符，请重试或手动编辑"],
  ["other shots", answering({ shots: [{}, {}, {}] }), "AI返回的分镜内容不完整，请重试"],
  ["a blank answer", answering("  "), "AI编剧"],
  ["a failing service", refusal(503, "busy", "Busy."), "AI编剧服务请求失败（HTTP 503），请稍后重试。当前剧本已保留。"],
])("%s leaves the script as it was", async (_, reply, message) => {
  const { host, gateway, projectId, live } = await start();
  // Kept as a string, because a later change to the same shot objects would also show in a kept
  // reference.
  const before = JSON.stringify(live().shots);
  gateway.scriptReplies(reply);
  await expect(host.refinePromptCorvantaDramaScript({ projectId })).rejects.toThrow(message);
  expect(JSON.stringify(live().shots)).toBe(before);
  expect(live().authoringTasks![0]).toMatchObject({ status: "failed", errorMessage: expect.stringContaining(message) });
});

test("an update waits for the writing, and the end of the host ends it, which the next start marks", async () => {
  const { host, gateway, projectId, live } = await start();
  const longWork = () => host.getDesktopUpdateInstallActivity().unsafeBackgroundTasks;
  expect(longWork()).toEqual([]);
  // The promise never settles, so only the end of the host can finish this call.
  gateway.scriptReplies(answering("", { heldUntil: new Promise(() => {}) }));
  const refining = host.refinePromptCorvantaDramaScript({ projectId });
  // The request leaves some turns later, after the runner's pause and a dynamic import. Waiting
  // for it makes sure that the host ends during the call, not before.
  await expect.poll(() => gateway.modelRequests.length).toBe(1);
  expect(longWork()).toEqual(["短剧正在制作"]);
  host.dispose();
  await expect(refining).rejects.toThrow("AI创作已中断，请重试。");
  // An interrupted task is left as "running" on purpose; marking it is the work of the next start.
  expect(live().authoringTasks).toMatchObject([{ status: "running" }]);
  // A request after the end is refused before a task is recorded for it.
  await expect(host.refinePromptCorvantaDramaScript({ projectId })).rejects.toThrow("AI创作已中断，请重试。");
});

test("without a model the user is sent to the settings", async () => {
  // This host comes without the scripted gateway, so the call ends as a missing or incomplete
  // provider and not as a failed request.
  const host = createTestHost();
  const { id: projectId } = host.createPromptCorvantaDramaProject({ brief });
  await expect(host.refinePromptCorvantaDramaScript({ projectId })).rejects.toThrow("AI编剧暂不可用");
  const [task] = host.promptCorvantaDramaProjects.projects[0]!.authoringTasks!;
  // The task and its log exist even though no model could be asked, since both are opened before
  // the call.
  expect(existsSync(dramaLogPath(host, "authoring", task!.id))).toBe(true);
});
