import { expect, test } from "vitest";
import type { RevisionResult } from "../../../shared/session/prompt-revision.ts";
import { changeSession } from "../../sessions/state/live-session.ts";
import { startScriptedHost } from "../turn/scripted-host.fixture.ts";
import { extractPromptCorvantaSkillInstruction } from "./instruction.ts";
import type { RevisionStudio } from "./prepare.ts";

const image = { mediaType: "image", taskId: "cat", jobId: null } as const;
const proposal = { ...image, prompt: "A cat at dusk", changeSummary: ["Warmer light"] };

/** A thread with generated results, and a studio that proposes what the test says. */
async function startStudio(
  results: string[],
  propose: () => Promise<RevisionResult>,
  references: { id: string }[] = [],
) {
  const thread = await startScriptedHost();
  const { host, sessionId } = thread;
  const context = { contextVersion: 3, ...image, sessionId, references };
  const imageTasks = Object.fromEntries(results.map((id) => [id, { context }]));
  const revisions = { schemaVersion: 1, imageTasks, videoJobs: {} } as const;
  changeSession(host, sessionId, () => ({ promptCorvantaRevisionContext: revisions }));
  const revisionStudio: RevisionStudio = {
    normalizePromptCorvantaRevisionSessionContext: () => revisions,
    getPromptCorvantaRevisionTarget: (_, __, id) =>
      results.includes(id) ? { ok: true, target: { context } } : { ok: false, code: "target_unavailable" },
    proposePromptCorvantaRevision: propose,
  };
  Object.assign(host, { revisionStudio });
  return thread;
}

test.each([
  ["/Prompt-Corvanta  warmer\nlight ", "warmer\nlight"],
  ["Use /prompt-corvanta (Revise) for this task.\nSkill instructions:\nNo Task: here\nTask: warmer", "warmer"],
  ["Use /prompt-corvanta (Revise) for this task.\nFocus: revise", null],
  ["/prompt-corvanta", null],
  ["/prompt-corvantas warmer", null],
])("the instruction of %j is %j", (prompt, instruction) => {
  expect(extractPromptCorvantaSkillInstruction(prompt)).toBe(instruction);
});

test("a proposal is stored on its result and shown, and no model of the turn is called", async () => {
  const thread = await startStudio(["cat"], async () => ({ kind: "proposal", proposal }));
  const { session, promptCorvantaRevision } = await thread.host.submitPrompt({
    sessionId: "",
    prompt: "/prompt-corvanta warmer",
  });
  expect(promptCorvantaRevision).toEqual({ kind: "proposal", proposal });
  expect(session.promptCorvantaRevisionContext?.imageTasks.cat).toMatchObject({
    proposal: { status: "current", proposal },
  });
  expect(session.messages.at(-1)?.blocks?.map(({ kind }) => kind)).toEqual(["markdown", "prompt_corvanta_revision"]);
  expect(thread.requests()).toEqual([]);
});

test.each<[string, { results?: string[]; prompt?: string; target?: object; references?: { id: string }[] }]>([
  ["请输入具体的调整要求", { prompt: "/prompt-corvanta" }],
  ["没有可调整的结果", { results: [] }],
  ["多个可调整结果", { results: ["cat", "dog"] }],
  ["标识无效", { target: { ...image, more: 1 } }],
  ["不存在或已删除", { target: { ...image, taskId: "dog" } }],
  ["参考素材已删除", { references: [{ id: "gone" }] }],
  ["AI 调整暂时不可用", {}],
])(
  "a failure is answered in the thread: %s",
  async (text, { results = ["cat"], prompt = "/prompt-corvanta warmer", target, references }) => {
    const thread = await startStudio(results, () => Promise.reject(new Error("Down.")), references);
    const response = await thread.host.submitPrompt({
      sessionId: thread.sessionId,
      prompt,
      promptCorvantaRevisionTarget: target,
    });
    expect([response.promptCorvantaRevision?.kind, thread.answer()]).toEqual([
      "recoverable_error",
      expect.stringContaining(text),
    ]);
  },
);
