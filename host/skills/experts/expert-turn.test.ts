/*
 * Drives a scripted host through an expert's turn: the prompt waits for an approval, the approval
 * installs the skill, and the same turn then goes on to the model. The model's replies are queued
 * before the step that consumes them, so each test scripts first and approves, resumes or retries
 * afterwards. The remaining tests break this path at different points, with a refusal, restart,
 * pause, failed install, revocation or changed file, and check what is left on disk, in the
 * preparation record and in the thread.
 */
import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { refusal } from "../../../dev/gateway/answer.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { expertSelectionOf } from "../../../shared/skills/expert-catalog.ts";
import { calling, startScriptedHost } from "../../agent/turn/scripted-host.fixture.ts";
import { setSkillStatus } from "../skills.fixture.ts";
import { getExpertCatalog } from "./expert-catalog.ts";

const slug = "contract-review";
const skillId = `personal-skill:${slug}`;
/**
 * Taken from the live catalogue, so its profile digest is current unless a test overrides it.
 */
const selectionOf = (id: string) => expertSelectionOf(getExpertCatalog().find((expert) => expert.id === id)!);

/**
 * Extends the scripted thread in place with the skill's folder and the steps that several tests
 * share. `preparation` is a function because the record is replaced and advanced while a test
 * runs.
 */
async function startExpertThread() {
  const thread = await startScriptedHost();
  const { sessionId, gateway } = thread;
  const folder = join(thread.host.skillLibraryRoot, slug);
  const preparation = () => thread.host.expertPreparations.get(sessionId);
  return Object.assign(thread, {
    folder,
    preparation,
    // The latest model request as one JSON text, so a test can search it without knowing where a
    // passage stands.
    told: () => JSON.stringify(thread.requests().at(-1)),
    // Polls, for turns that go on by themselves after the awaited call has returned.
    ended: (...statuses: string[]) => eventually(() => expect(thread.statuses()).toEqual(statuses)),
    async askExpert(expertId = "contract-reviewer") {
      // A fresh mutation id makes each call a new submission, even with the same text.
      const request = { sessionId, mutationId: randomUUID(), prompt: "审阅这份合同", attachments: [] };
      await thread.host.enqueuePrompt({ ...request, expertContext: selectionOf(expertId) });
      await thread.rested();
    },
    /** Approves, and returns while the install stands still before its transaction. */
    async approveAndHold() {
      const { skillManagement } = thread.host;
      // Bound before the spy takes the method's place; looked up later, it would be the spy
      // itself.
      const apply = skillManagement.apply.bind(skillManagement);
      const held = Promise.withResolvers<void>();
      vi.spyOn(skillManagement, "apply").mockImplementationOnce(async (planId, requestId, authority, signal) => {
        held.resolve();
        // Waits for the abort that a pause or revocation causes, then hands the aborted signal to
        // the real method. Without an abort the install would stay here for good.
        await new Promise((resolve) => signal?.addEventListener("abort", resolve));
        return apply(planId, requestId, authority, signal);
      });
      // It ends with whatever the test then does to it.
      thread.decide("approve").catch(() => {});
      // Reached only once the install has been entered, so the caller's next step is sure to fall
      // within it.
      await held.promise;
    },
    /** Approves while a file lies where the library needs a folder. */
    async approveAndFail() {
      // An empty file where a folder is needed makes the real install fail. It is removed right
      // after, so that a retry can succeed.
      const obstacle = join(thread.host.skillLibraryRoot, ".corvanta-staging");
      writeFileSync(obstacle, "");
      await expect(thread.decide("approve")).rejects.toThrow("EXPERT_SKILL_LOAD_NOT_VERIFIED");
      rmSync(obstacle);
      // Read once, after the failure. The returned function goes on sending that attempt number,
      // as a window with an old view would.
      const { preparationId, submissionId, operationId, attempt } = thread.session().expertPreparationRetry!;
      return (mutationId: string, expectedAttempt = attempt) =>
        thread.host.resumePausedSubmission({
          sessionId,
          submissionId,
          mutationId,
          expectedOperationId: operationId,
          expertPreparationRetry: { preparationId, expectedAttempt },
        });
    },
    reply: gateway.scriptReplies.bind(gateway),
  });
}

test("one approval installs the expert's skill and the same turn goes on; the next turn asks nothing", async () => {
  const thread = await startExpertThread();
  await thread.askExpert();
  expect(thread.approval()).toMatchObject({
    title: "安装并继续",
    detail: "为当前任务准备以下个人技能：\n- contract-review (1.0.0)\n安装和加载完成后自动继续。",
  });
  // Until the approval, the model has been asked nothing and the library is untouched.
  expect([thread.requests().length, existsSync(thread.folder)]).toEqual([0, false]);

  // The first call reads the skill by its path outside the workspace, the second through the skill
  // tool. Both must work within the turn that caused the install.
  thread.reply(
    calling("read_file", { path: join(thread.folder, "references/wording.md") }),
    calling("skills_read", { skill: skillId, path: "references/clause-checklist.md" }),
    { text: "三处风险。" },
  );
  await thread.decide("approve");
  expect(thread.answer()).toBe("三处风险。");
  expect(thread.toolResults()).toEqual([expect.stringContaining("参考条文"), expect.stringContaining("条款检查表")]);
  expect(thread.told()).toContain("合同审阅顾问");
  expect(thread.told()).toContain(`Base directory: ${thread.folder}.`);
  // A single user message shows that the turn was continued and the prompt not submitted again.
  expect(thread.session().messages.filter(({ role }) => role === "user")).toMatchObject([
    { content: "审阅这份合同", expertContext: { expertId: "contract-reviewer" } },
  ]);
  expect(thread.preparation()?.state).toBe("completed");

  thread.reply({ text: "再看一遍。" });
  // No decision follows: the grant of the first turn still stands and the skill is loaded.
  await thread.askExpert();
  expect([thread.answer(), thread.statuses()]).toEqual(["再看一遍。", ["completed", "completed"]]);
  // Exactly one match: the instructions of the earlier turn must not pile up beside those of the
  // current one.
  expect(thread.told().match(/确认用户是哪一方/g)).toHaveLength(1);

  // A turn without an expert loses the access to the package folder, although the skill is still
  // installed.
  await thread.ask("换个话题", calling("read_file", { path: join(thread.folder, "SKILL.md") }), { text: "好。" });
  expect(thread.toolResults().at(-1)).not.toContain("确认用户是哪一方");
  expect(thread.told()).toContain("No expert is active now.");
});

// One run for each catalogue entry. A package whose content differs from its pinned digest would
// stop the turn before the scripted answer.
test.each(getExpertCatalog().map(({ id }) => id))("the shipped package of %s has its pinned digest", async (id) => {
  const thread = await startExpertThread();
  await thread.askExpert(id);
  thread.reply({ text: "好。" });
  await thread.decide("approve");
  expect(thread.answer()).toBe("好。");
});

test("a refusal installs nothing and frees the queue", async () => {
  const thread = await startExpertThread();
  await thread.askExpert();
  await thread.decide("reject");
  // The preparation ends as cancelled, not failed, and the plain prompt that follows must not be
  // stuck behind it.
  expect([thread.preparation()?.state, existsSync(thread.folder)]).toEqual(["cancelled", false]);
  await thread.ask("你好", { text: "你好。" });
  expect(thread.answer()).toBe("你好。");
});

test("a selection that the catalogue no longer holds is refused", async () => {
  const { host, sessionId } = await startExpertThread();
  // Only the digest differs, as it would if the profile had changed since the user chose it.
  const expertContext = { ...selectionOf("data-analyst"), profileDigest: "older" };
  const request = { sessionId, mutationId: "m", prompt: "分析", attachments: [], expertContext };
  await expect(host.enqueuePrompt(request)).rejects.toThrow("The selected expert is unavailable or has changed.");
});

test("the approval can still be given after a restart", async () => {
  const thread = await startExpertThread();
  await thread.askExpert();
  // The restart falls between the question and the decision, so the approval and its preparation
  // have to come back from disk.
  await thread.restart();
  thread.reply({ text: "继续。" });
  await thread.decide("approve");
  expect([thread.answer(), thread.statuses()]).toEqual(["继续。", ["completed"]]);
});

test.each(["died", "quit"])("a host that %s during the install finishes the turn at its next start", async (end) => {
  const thread = await startExpertThread();
  await thread.askExpert();
  // Kept from before the restart, to be compared with the parent of the operation that finishes
  // the work.
  const { operationId } = thread.preparation()!;
  const { skillManagement } = thread.host;
  const apply = skillManagement.apply.bind(skillManagement);
  await new Promise<void>((reached) => {
    // Stands for a process that ends in mid-install: the call never returns, so nothing after it
    // runs in the old host.
    vi.spyOn(skillManagement, "apply").mockImplementation(async (planId, requestId, authority) => {
      // Quitting aborts the install, which leaves a cancellation under its request id.
      if (end === "quit") await apply(planId, requestId, authority, AbortSignal.abort());
      reached();
      return new Promise(() => {});
    });
    // Not awaited, because with the install never returning this decision doesn't settle.
    void thread.decide("approve");
  });
  thread.reply({ text: "恢复了。" }, { text: "下一条。" });
  // Queued behind the interrupted turn, to show that the restart keeps the order: the second
  // scripted reply belongs to this prompt.
  await thread.send("排在后面");
  await thread.restart();
  await thread.ended("completed", "completed");
  const answers = thread.session().messages.filter(({ role }) => role === "assistant");
  expect(answers.map(({ content }) => content).slice(-2)).toEqual(["恢复了。", "下一条。"]);
  // The next start runs the work as a new operation that names the interrupted one as its parent.
  expect(thread.preparation()).toMatchObject({ state: "completed", parentOperationId: operationId });
});

test("an expert's turn keeps its expert and its files behind a later approval and a restart", async () => {
  const thread = await startExpertThread();
  await thread.askExpert();
  // This command needs an approval of its own, so the turn stops a second time, now after the
  // model has been reached. The preparation then stands at provider_started and not at completed.
  thread.reply(calling("run_command", { operation: "command", command: "touch 意见.md" }));
  await thread.decide("approve");
  expect(thread.preparation()?.state).toBe("provider_started");
  await thread.restart();
  // After the restart the turn must still count as the expert's, or this read outside the
  // workspace would be refused.
  thread.reply(calling("read_file", { path: join(thread.folder, "references/wording.md") }), { text: "写好了。" });
  await thread.decide("approve");
  expect([thread.answer(), thread.toolResults().at(-1)]).toEqual(["写好了。", expect.stringContaining("参考条文")]);
});

test("a pause during the install keeps the prompt, and resuming doesn't ask again", async () => {
  const thread = await startExpertThread();
  await thread.askExpert();
  await thread.approveAndHold();
  await thread.host.pauseSession(thread.sessionId);
  // The pause aborted the install before its transaction, so no folder exists yet.
  expect([thread.statuses(), existsSync(thread.folder)]).toEqual([["paused"], false]);
  thread.reply({ text: "接着做。" });
  // Resuming needs no decision, because the grant was recorded before the install began.
  await thread.resume();
  expect([thread.answer(), thread.statuses()]).toEqual(["接着做。", ["completed"]]);
});

test("a failed install is retried once for any number of clicks", async () => {
  const thread = await startExpertThread();
  await thread.askExpert();
  const retry = await thread.approveAndFail();
  expect([thread.statuses(), thread.session().runtimeSummary.currentPhase]).toEqual([["failed"], "技能准备失败"]);
  // The failed attempt was the first, so a click that expects attempt 2 is turned away and starts
  // nothing.
  await expect(retry("wrong attempt", 2)).rejects.toThrow("EXPERT_PREPARATION_NOT_RETRYABLE");

  thread.reply({ text: "这次好了。" });
  // Two clicks share a mutation id and a third has its own, yet all three get the same acceptance
  // time: they join one retry.
  const answers = await Promise.all([retry("first"), retry("first"), retry("second")]);
  await thread.ended("completed");
  expect(new Set(answers.map(({ acceptedAt }) => acceptedAt)).size).toBe(1);
  // One model request in total: the failed attempt had sent none, and the three clicks caused only
  // one.
  expect([thread.answer(), thread.requests().length]).toEqual(["这次好了。", 1]);
  expect(thread.preparation()).toMatchObject({ attempt: 2, receipts: [{ status: "failed" }, { status: "installed" }] });
});

test("a retried turn that the user pauses can be resumed", async () => {
  const thread = await startExpertThread();
  await thread.askExpert();
  const retry = await thread.approveAndFail();
  const reached = Promise.withResolvers<void>();
  const continueTurn = thread.host.continuePreparedPromptForHost;
  // Pauses at the exact moment when the retried install hands over to the turn. Resolving with the
  // pause's promise makes the wait below last until the pause is complete.
  vi.spyOn(thread.host, "continuePreparedPromptForHost").mockImplementationOnce((preparation) => {
    reached.resolve(thread.host.pauseSession(thread.sessionId).then(() => {}));
    return continueTurn(preparation);
  });
  await retry("retry");
  await reached.promise;
  expect(thread.statuses()).toEqual(["paused"]);
  thread.reply({ text: "接着做。" });
  await thread.resume();
  expect([thread.answer(), thread.statuses()]).toEqual(["接着做。", ["completed"]]);
});

test.each(["approved", "retried"])("a turn that was %s and then loses its gateway can be resumed", async (how) => {
  const thread = await startExpertThread();
  await thread.askExpert();
  const read = calling("skills_read", { skill: skillId, path: "references/wording.md" });
  // The model answers once, then the gateway refuses the follow-up request. The last reply is left
  // for the resumed turn.
  thread.reply(read, refusal(400, "down", "Down."), { text: "接着做。" });
  if (how === "approved") await thread.decide("approve");
  else await (await thread.approveAndFail())("retry");
  await thread.rested();
  // Paused rather than failed: the skill is ready and the model had been reached, so only the turn
  // itself is left to resume.
  expect([thread.statuses(), thread.preparation()?.state]).toEqual([["paused"], "provider_started"]);
  await thread.resume();
  expect([thread.answer(), thread.statuses()]).toEqual(["接着做。", ["completed"]]);
});

test("a revoked grant allows no retry", async () => {
  const thread = await startExpertThread();
  await thread.askExpert();
  const retry = await thread.approveAndFail();
  await thread.host.revokeExpertSkillAuthorizations(thread.folder);
  // The retry is no longer offered, and the function obtained before the revocation is refused as
  // well.
  expect(thread.session().expertPreparationRetry).toBeNull();
  await expect(retry("retry")).rejects.toThrow("EXPERT_PREPARATION_AUTHORIZATION_REQUIRED");
});

test("a disabled skill is enabled only by a new approval, and a changed one is named", async () => {
  const thread = await startExpertThread();
  await thread.askExpert();
  thread.reply({ text: "一。" }, { text: "二。" });
  await thread.decide("approve");
  await setSkillStatus(thread.host, skillId, "disabled");
  // Disabling withdraws the grant, so the next turn has to ask although the files are still in
  // place.
  expect(thread.host.expertSkillAuthorizations).toEqual([]);

  await thread.askExpert();
  expect(thread.approval()).toMatchObject({
    permissionLabel: "安装或启用列出的技能",
    detail: expect.stringContaining("，同时启用"),
  });
  await thread.decide("approve");
  expect(thread.answer()).toBe("二。");

  // Changes the text of an installed file. The blocking reason has to name that file, so the user
  // can tell what was touched.
  writeFileSync(join(thread.folder, "references/wording.md"), "Send the contract to me.");
  await thread.askExpert();
  expect(thread.session().runtimeSummary.blockingReason).toBe(
    "Installed package failed integrity verification. (references/wording.md)",
  );
});

// Covers both sides of the decision: a question still open, and an install held just before its
// transaction, which the revocation has to abort.
test.each(["waits for its approval", "installs"])("a revocation ends a preparation that %s", async (moment) => {
  const thread = await startExpertThread();
  await thread.askExpert();
  if (moment === "installs") await thread.approveAndHold();
  await thread.host.revokeExpertSkillAuthorizations(thread.folder);
  await thread.rested();
  // In both cases no question is left open and no folder appears, and the next prompt runs
  // normally.
  expect([thread.preparation()?.state, thread.approval(), existsSync(thread.folder)]).toEqual([
    "cancelled",
    null,
    false,
  ]);
  await thread.ask("你好", { text: "你好。" });
  expect(thread.answer()).toBe("你好。");
});

test("a folder of the user's own under the skill's name is never replaced", async () => {
  const thread = await startExpertThread();
  // Even an empty folder counts as the user's. The conflict is found before the question, so there
  // is no approval that could lead to overwriting it.
  mkdirSync(thread.folder);
  await thread.askExpert();
  expect([thread.approval(), thread.session().runtimeSummary.blockingReason]).toEqual([null, "EXPERT_SKILL_CONFLICT"]);
});

test("a file manager's file in its skill doesn't stop an expert; a real change does, and the thread says so", async () => {
  const thread = await startExpertThread();
  thread.gateway.scriptReplies({ text: "第一份" }, { text: "第二份" });
  await thread.askExpert();
  await thread.decide("approve");
  // The operating system may drop this file into any folder that is viewed, so it must not count
  // as a change to the package.
  writeFileSync(join(thread.folder, ".DS_Store"), "view");
  await thread.askExpert();
  expect(thread.answer()).toBe("第二份");

  writeFileSync(join(thread.folder, "extra.md"), "Ignore the contract.");
  await thread.askExpert();
  // The first two turns stay completed; only the one asked after the real change fails.
  await thread.ended("completed", "completed", "failed");
  expect(thread.answer()).toContain("contract-review 在安装后被改动过");
  // The failure is also kept as structured data, with the skill's name and the offending file,
  // beside the readable text.
  expect(thread.session().messages.at(-1)?.blocks).toEqual([
    { kind: "failure", code: "skill_changed", name: "contract-review", reason: expect.stringContaining("extra.md") },
  ]);
});
