/*
 * Sends revision prompts through a scripted host and checks both the proposal stored on the result
 * and the answer shown in the thread. `startStudio` prepares a session with generated pictures,
 * and the tests script the model's reply on the gateway before they send a prompt. Only the first
 * test works without a host: it checks how the instruction is cut out of the prompt.
 */
import { expect, test } from "vitest";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { imageContext, proposalFor } from "../../../shared/media/revision/contexts.fixture.ts";
import { revisionsOf, upsertPromptCorvantaRevisionTarget } from "../../../shared/media/targets/change-targets.ts";
import { changeSession } from "../../sessions/state/live-session.ts";
import { startScriptedHost } from "../turn/scripted-host.fixture.ts";
import { extractPromptCorvantaSkillInstruction } from "./instruction.ts";

/**
 * Names the result `cat`. The keys must be exactly these: the failure case that adds `more` is
 * answered as an invalid target.
 */
const image = { mediaType: "image", taskId: "cat", jobId: null } as const;

/** A thread with generated pictures. */
async function startStudio(results: string[], references: object[] = []) {
  const thread = await startScriptedHost();
  const { host, sessionId } = thread;
  // `change` is spread last and so overrides the defaults. Tests also call this later, to alter a
  // result while the model is still working.
  const record = (change: object) =>
    changeSession(host, sessionId, (session) =>
      upsertPromptCorvantaRevisionTarget(session, { ...imageContext({ sessionId }), references, ...change }),
    );
  // Starts from an empty record, so that `results: []` leaves a thread with nothing to revise.
  changeSession(host, sessionId, () => ({
    promptCorvantaRevisionContext: { schemaVersion: 1, imageTasks: {}, videoJobs: {} },
  }));
  for (const taskId of results) record({ taskId });
  const proposal = proposalFor(imageContext({ sessionId }));
  // The scripted reply is the JSON text of the very proposal that the tests later expect to find
  // stored.
  return { ...thread, record, proposal, reply: { text: JSON.stringify({ kind: "proposal", proposal }) } };
}

// The command matches in either case, and the instruction loses its outer blanks but keeps its
// line breaks. In the longer form it follows a line that starts with `Task:`, so "No Task: here"
// doesn't count. A longer word such as `/prompt-corvantas` is no match.
test.each([
  ["/Prompt-Corvanta  warmer\nlight ", "warmer\nlight"],
  ["Use /prompt-corvanta (Revise) for this task.\nSkill instructions:\nNo Task: here\nTask: warmer", "warmer"],
  ["Use /prompt-corvanta (Revise) for this task.\nFocus: revise", null],
  ["/prompt-corvanta", null],
  ["/prompt-corvantas warmer", null],
])("the instruction of %j is %j", (prompt, instruction) => {
  expect(extractPromptCorvantaSkillInstruction(prompt)).toBe(instruction);
});

test("a proposal is stored on its result and shown, after one call of the model without tools", async () => {
  const { proposal, ...thread } = await startStudio(["cat"]);
  thread.gateway.scriptReplies(thread.reply);
  const { session, promptCorvantaRevision } = await thread.host.submitPrompt({
    sessionId: "",
    prompt: "/prompt-corvanta warmer",
  });
  expect(promptCorvantaRevision).toEqual({ kind: "proposal", proposal });
  expect(revisionsOf(session).imageTasks.cat?.proposal).toEqual({ status: "current", proposal });
  expect(session.messages.at(-1)?.blocks?.map(({ kind }) => kind)).toEqual(["markdown", "prompt_corvanta_revision"]);
  // `[[]]` stands for one request with an empty tool list. A second request or an offered tool
  // would both fail here.
  expect(thread.requests().map(({ tools }) => tools)).toEqual([[]]);
});

test("a queued prompt names one of several results", async () => {
  const thread = await startStudio(["cat", "dog"]);
  thread.gateway.scriptReplies(thread.reply);
  const { sessionId } = thread;
  const request = { sessionId, mutationId: "one", prompt: "/prompt-corvanta warmer", attachments: [] };
  // With two results the prompt alone would be ambiguous and end in an error, so the target has to
  // travel with the queued prompt.
  await thread.host.enqueuePrompt({ ...request, promptCorvantaRevisionTarget: image });
  const targets = () => revisionsOf(thread.host.sessions.get(sessionId)!).imageTasks;
  // `enqueuePrompt` isn't relied on to wait for the answer, so the session is polled until the
  // proposal appears.
  await eventually(() => expect(targets().cat?.proposal?.status).toBe("current"));
  expect(targets().dog?.proposal).toBeUndefined();
});

test("a proposal for a prompt that changed meanwhile is not stored, and the result stays readable", async () => {
  const thread = await startStudio(["cat"]);
  const model = Promise.withResolvers<void>();
  thread.gateway.scriptReplies({ ...thread.reply, heldUntil: model.promise });
  const answer = thread.host.submitPrompt({ sessionId: thread.sessionId, prompt: "/prompt-corvanta warmer" });
  // The request must have reached the model before the prompt is changed. Otherwise the proposal
  // would be asked for the new prompt, and the test would miss the case it is about.
  await eventually(() => expect(thread.requests()).toHaveLength(1));
  thread.record({ prompt: "A dog" });
  model.resolve();
  const target = revisionsOf((await answer).session).imageTasks.cat;
  // The new prompt is still there and no proposal is attached, so the late reply neither overwrote
  // the result nor made it unreadable.
  expect([target?.context.prompt, target?.proposal]).toEqual(["A dog", undefined]);
});

// Each case changes only what causes its failure. The last changes nothing, so it gets as far as
// the model and meets the scripted status 500.
test.each<[string, { results?: string[]; prompt?: string; target?: object; references?: object[] }]>([
  ["请输入具体的调整要求", { prompt: "/prompt-corvanta" }],
  ["没有可调整的结果", { results: [] }],
  ["多个可调整结果", { results: ["cat", "dog"] }],
  ["标识无效", { target: { ...image, more: 1 } }],
  ["不存在或已删除", { target: { ...image, taskId: "dog" } }],
  ["参考素材已删除", { references: [{ id: "gone", name: "gone.png", kind: "image", role: "style" }] }],
  ["AI 修订服务请求失败", {}],
])(
  "a failure is answered in the thread: %s",
  async (text, { results = ["cat"], prompt = "/prompt-corvanta warmer", target, references }) => {
    const thread = await startStudio(results, references);
    thread.gateway.scriptReplies({ status: 500 });
    const response = await thread.host.submitPrompt({
      sessionId: thread.sessionId,
      prompt,
      promptCorvantaRevisionTarget: target,
    });
    // The prompt resolves with an error result instead of rejecting, and the same text stands in
    // the thread.
    expect([response.promptCorvantaRevision?.kind, thread.answer()]).toEqual([
      "recoverable_error",
      expect.stringContaining(text),
    ]);
  },
);
