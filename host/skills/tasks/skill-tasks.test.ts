/*
 * Follows skills from the user's prompt to the stored result, with a scripted model in place of a
 * real one. Most cases start a host, script the model's replies, send a prompt, and then compare
 * three views: the requests that the model got, the statuses of the session's tasks and the
 * receipts in the workspace memory. The last test needs no model, since activating a skill runs
 * outside a turn.
 */
import { randomUUID } from "node:crypto";
import { expect, test } from "vitest";
import { buildExpandedSkillPrompt } from "../../../shared/skills/skill-prompt.ts";
import { calling, startScriptedHost } from "../../agent/turn/scripted-host.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";
import { findSkill } from "../registry/skill-entries.ts";
import { SYSTEM_SKILLS } from "../registry/system-skills.ts";
import { setSkillStatus, skillText } from "../skills.fixture.ts";

type Thread = Awaited<ReturnType<typeof startScriptedHost>>;
/**
 * A session without any invocations gives an empty list, so a test can tell "no task" from "a task
 * in some state".
 */
const taskStatuses = (thread: Thread) => thread.session().skillInvocations?.map(({ status }) => status) ?? [];
const receipts = ({ host }: Thread) => host.workspaceMemory.list().filter(({ kind }) => kind === "skill");

test.each([
  ["approve", "succeeded", /^Skill succeeded with 1 artifact\.$/],
  ["reject", "cancelled", /^Skill cancelled with 0 artifacts\.$/],
] as const)("a task waits for its approval, and %s settles it with one receipt", async (decision, status, summary) => {
  const thread = await startScriptedHost();
  // Writing the file needs the user's consent, so the turn halts at the call: the task stays
  // running and has no receipt yet.
  await thread.ask("/task-planner 搬家", calling("write_file", { path: "task-plan.md", content: "# 搬家\n" }), {
    text: "好。",
  });
  expect([taskStatuses(thread), receipts(thread)]).toEqual([["running"], []]);
  await thread.decide(decision);
  // The checks below run after a restart, so they see what was stored and not merely what the
  // first host held in memory.
  await thread.restart();
  expect(taskStatuses(thread)).toEqual([status]);
  expect(receipts(thread)).toMatchObject([{ status, summary: expect.stringMatching(summary) }]);
  // One event is from the start of the task and one from its settlement. The receipt is logged
  // under "receipt.upsert", which this prefix leaves out.
  expect(thread.host.getSessionEventLog(thread.sessionId).readTypes("skill.")).toHaveLength(2);
});

test("the model hears of the workspace's skills, but not of disabled or explicit-only ones", async () => {
  const thread = await startScriptedHost({ files: { ".corvanta/skills/report/SKILL.md": skillText() } });
  await setSkillStatus(thread.host, "task-planner", "disabled");
  await thread.ask("/task-planner 搬家", calling("skills_read", { skill: "task-planner" }), { text: "好。" });
  const told = JSON.stringify(thread.requests()[0]);
  expect(told).toContain("- workspace-skill:report (report): Use when a report is due.");
  // The dash before the id and the space after it fit a row of the catalogue only, so the
  // "/task-planner" in the user's own prompt doesn't trip this check.
  expect(told).not.toMatch(/- (?:task-planner|clip-corvanta) /);
  expect(thread.toolResults()).toEqual([expect.stringContaining("task-planner is not an enabled skill.")]);
  // The slash command named a disabled skill, so the turn ran as a plain prompt and began no task.
  expect(taskStatuses(thread)).toEqual([]);
});

// These two ask the user before any model is called.
const projectGenerators = ["game-live-demo", "website-cloner"];

// The page puts the whole document into the prompt, where the host's own rules could take its words for the user's.
test.each(SYSTEM_SKILLS.filter(({ id }) => !projectGenerators.includes(id)))(
  "a prompt with $id reaches the model, with the document once and every tool",
  async (skill) => {
    const thread = await startScriptedHost();
    // Without image generation its prompt would end before the model is asked.
    Object.assign(thread.host, { stageImageGenApprovalFromCompletion: async () => null });
    thread.gateway.scriptReplies({ text: "请先告诉我主题。" });
    await thread.host.enqueuePrompt({
      sessionId: thread.sessionId,
      mutationId: randomUUID(),
      prompt: buildExpandedSkillPrompt(skill, skill.id, "开始吧"),
      displayPrompt: `/${skill.id} 开始吧`,
      skillId: skill.id,
      attachments: [],
    });
    await thread.rested();
    expect(thread.requests()).toHaveLength(1);
    const told = JSON.stringify(thread.requests()[0]);
    // Splitting at a text that occurs once gives two parts. The backslash is doubled because the
    // request was turned into JSON, where a line break is written as a backslash and an n.
    expect(told.split(`name: ${skill.id}\\ndescription`)).toHaveLength(2);
    expect(told).not.toContain("Network is disabled");
    // A deck waits for the review of its outline, and a request for a picture fails without one.
    const status = { "ppt-corvanta": "running", imagegen: "failed" }[skill.id] ?? "succeeded";
    expect(taskStatuses(thread)).toEqual([status]);
  },
);

test("activating the recovery toolkit opens a thread and queues the repair loop", async () => {
  const host = createTestHost();
  const { session } = await host.runSkillExecution({ skillId: "recovery-toolkit" });
  expect(session.messages.at(-1)).toMatchObject({ role: "system", title: "Skill: Recovery toolkit" });
  expect(host.automationQueue.filter(({ title }) => title.startsWith("Repair step"))).toHaveLength(3);
  // A second host on the same folder reads the count from storage, which shows that the activation
  // was saved.
  expect(findSkill(createTestHost(host.storageRoot).skillRegistry, "recovery-toolkit")?.usageCount).toBe(1);
  // Plain objects inherit a member called "constructor", so a careless table lookup would find a
  // function here instead of falling back to the default texts.
  const unknown = await host.runSkillExecution({ skillId: "constructor" });
  expect(unknown.session.messages.at(-1)?.title).toBe("Skill: Runtime planner");
});
