/*
 * Steers running turns at different moments: in mid-answer, during a tool, before a silent model
 * and while an approval waits. Each test scripts the gateway's replies in the order of the
 * requests, starts a turn, waits until it has reached the wanted state, and only then steers.
 * After the thread has come to rest, it compares the requests sent, the answer and the status of
 * each submission. A reply delayed by 60 seconds stands for a request that has to be interrupted,
 * since the test does not wait it out.
 */
import { expect, test, vi } from "vitest";
import { refusal } from "../../../dev/gateway/answer.ts";
import type { StandInGateway } from "../../../dev/gateway/stand-in-gateway.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import type { PromptRequest } from "../../sessions/admission/prompts/enqueue-prompt.ts";
import { calling, startScriptedHost } from "../turn/scripted-host.fixture.ts";

type Thread = Awaited<ReturnType<typeof startScriptedHost>>;

/**
 * Steering takes two steps: the prompt is queued as a submission, then that submission is steered.
 * The prompt text doubles as the mutation id, so prompts within one test should differ. The
 * returned target lets a test edit, cancel or unsteer the same submission later.
 */
async function steer(thread: Thread, prompt: string, more: Partial<PromptRequest> = {}) {
  const { host, sessionId } = thread;
  const { submission } = await host.enqueuePrompt({ sessionId, mutationId: prompt, prompt, attachments: [], ...more });
  const target = { sessionId, submissionId: submission!.submissionId };
  return { target, queue: host.steerQueuedSubmission({ ...target, mutationId: `steer:${prompt}` }) };
}

/**
 * Reads the last request only, and leaves out tool results, which are turns of another kind. It
 * throws if nothing has been requested yet.
 */
const userTexts = (thread: Thread) =>
  thread
    .requests()
    .at(-1)!
    .turns.flatMap((turn) => (turn.kind === "message" && turn.role === "user" ? turn.text : []));

/** Holds the turn in its first tool until the returned function is called. */
async function holdInTool(thread: Thread, ...replies: Parameters<StandInGateway["scriptReplies"]>) {
  const { promise, resolve } = Promise.withResolvers<void>();
  // Just the first call is held; later ones reach the real method again.
  const tool = vi.spyOn(thread.host, "executeProviderInfoToolCall").mockImplementationOnce(async ({ id }) => {
    await promise;
    return { tool_use_id: id, content: "alpha" };
  });
  // The tool call comes ahead of the caller's replies, so the first of those answers the request
  // that follows the tool.
  thread.gateway.scriptReplies(calling("glob_search", { pattern: "*" }), ...replies);
  await thread.send("Tell a story");
  // Without this wait the steering could arrive before the tool runs, and interrupt the model's
  // request instead.
  await eventually(() => expect(tool).toHaveBeenCalled());
  return resolve;
}

// The third protocol is not streamed: its request is interrupted while the model is silent, as further down.
test.each(["chat", "responses"] as const)(
  "steering in mid-answer restarts it with the new input (%s)",
  async (wire) => {
    const thread = await startScriptedHost({ wire });
    thread.gateway.scriptReplies({ text: Array(2_000).fill("Once "), pauseMs: 30 }, { text: "A short one." });
    await thread.send("Tell a story");
    // The first delta proves that the answer has begun, so the steering meets a stream and not a
    // silent model.
    await eventually(() => expect(thread.events.some(({ assistantDelta }) => assistantDelta)).toBe(true));

    const notes = {
      id: "notes",
      kind: "file",
      name: "notes.md",
      path: "/notes.md",
      size: 1,
      mimeType: null,
      source: "picker",
    } as const;
    await steer(thread, "Keep it short", { attachments: [notes] });
    await thread.rested();
    expect(userTexts(thread).at(-1)).toContain("Keep it short\nAttached file: notes.md @ /notes.md");
    // Two requests are the interrupted one and its repetition. Both submissions complete in that
    // one turn, as the steering gets no turn of its own.
    expect([thread.answer(), thread.requests().length, ...thread.statuses()]).toEqual([
      "A short one.",
      2,
      "completed",
      "completed",
    ]);
    // The aborted attempt must not leave a timeline entry that looks as if it were still arriving.
    expect(thread.session().taskTimeline?.filter(({ status }) => status === "streaming")).toEqual([]);
  },
);

test("steering during a tool joins the next request as last edited, unless it was cancelled", async () => {
  const thread = await startScriptedHost();
  const release = await holdInTool(thread, { text: "Done." });
  const edited = await steer(thread, "About cats");
  const cancelled = await steer(thread, "In French");
  // Both changes are made while the tool is held, thus before the next request is put together
  // with the steering as it then stands.
  thread.host.editQueuedSubmission({ ...edited.target, mutationId: "edit", prompt: "About dogs", attachments: [] });
  thread.host.cancelQueuedSubmission({ ...cancelled.target, mutationId: "cancel" });
  release();
  await thread.rested();
  expect(thread.requests().at(-1)?.turns.slice(-3)).toMatchObject([
    { text: "alpha" },
    { role: "assistant" },
    { text: "About dogs" },
  ]);
  expect(thread.statuses()).toEqual(["completed", "completed", "cancelled"]);
});

test("steering behind a file that was read stays the user's own words", async () => {
  const thread = await startScriptedHost({ files: { "a.txt": "alpha" } });
  thread.gateway.scriptReplies(
    calling("read_file", { path: "a.txt" }),
    { text: "Never", delayMs: 60_000 },
    { text: "Dogs." },
  );
  await thread.send("Tell a story");
  await eventually(() => expect(thread.requests()).toHaveLength(2));
  await steer(thread, "About dogs");
  await thread.rested();
  // An exact match: nothing from the file or the host may be joined to the user's text.
  expect(userTexts(thread).at(-1)).toBe("About dogs");
});

// The rows differ in what becomes of the submission. An edited one stays in this turn, a cancelled
// one is dropped, and an unsteered one returns to the queue and completes as the next turn.
test.each([
  { change: "editQueuedSubmission", told: ["Tell a story", "About dogs"], statuses: ["completed", "completed"] },
  { change: "cancelQueuedSubmission", told: ["Tell a story"], statuses: ["completed", "cancelled"] },
  { change: "unsteerQueuedSubmission", told: ["Tell a story"], statuses: ["completed", "completed"] },
] as const)("$change while the model answers the steering starts that answer again", async (row) => {
  const thread = await startScriptedHost();
  const never = { text: "Never", delayMs: 60_000 };
  // The steering interrupts the first silent reply and the change interrupts the second, so
  // "Done." answers the third request. "Next." is needed only by the unsteered row.
  thread.gateway.scriptReplies(never, never, { text: "Done." }, { text: "Next." });
  await thread.send("Tell a story");
  await eventually(() => expect(thread.requests()).toHaveLength(1));
  const { target } = await steer(thread, "About cats");
  await eventually(() => expect(thread.requests()).toHaveLength(2));
  thread.host[row.change]({ ...target, mutationId: "change", prompt: "About dogs", attachments: [] });
  await thread.rested();
  // Index 2 is the request made after the change. The last one would be wrong for the unsteered
  // row, whose follow-up turn makes a fourth.
  const told = thread.requests()[2]!.turns.flatMap((turn) => (turn.kind === "message" ? turn.text : []));
  expect(told.slice(-row.told.length)).toEqual(row.told);
  expect(told).not.toContain("About cats");
  expect(thread.statuses()).toEqual(row.statuses);
});

test("steering interrupts a request whose answer is not streamed", async () => {
  const thread = await startScriptedHost({ wire: "messages" });
  thread.gateway.scriptReplies({ text: "Never", delayMs: 60_000 }, { text: "Dogs." });
  await thread.send("Tell a story");
  // No delta arrives on this protocol, so the test waits for the request itself.
  await eventually(() => expect(thread.requests()).toHaveLength(1));
  await steer(thread, "About dogs");
  await thread.rested();
  expect([userTexts(thread).at(-1), thread.answer()]).toEqual([expect.stringContaining("About dogs"), "Dogs."]);
  expect(thread.statuses()).toEqual(["completed", "completed"]);
});

test("steering that no healthy reply has seen runs as a turn of its own", async () => {
  const thread = await startScriptedHost();
  const refused = refusal(400, "bad", "Image input is not supported.");
  // The refusal meets the request that already carries the steering. It is no model reply, so
  // completeSteered returns before it consumes the steering, which stays queued and gets "Dogs."
  // in the next turn.
  thread.gateway.scriptReplies({ text: "Never", delayMs: 60_000 }, refused, { text: "Dogs." });
  await thread.send("Tell a story");
  await eventually(() => expect(thread.requests()).toHaveLength(1));
  await steer(thread, "About dogs");
  await thread.rested();
  expect([thread.answer(), ...thread.statuses()]).toEqual(["Dogs.", "failed", "completed"]);
});

test("steering while a card waits goes along with its answer, also after a restart", async () => {
  const thread = await startScriptedHost();
  thread.gateway.scriptReplies(calling("write_file", { path: "a.txt", content: "Hello" }), { text: "Bonjour." });
  await thread.send("Write a greeting");
  await thread.rested();
  await steer(thread, "In French");
  // The restart must find the steering in the stored state, so the save has to finish first.
  await thread.host.saved();
  await thread.restart();
  await thread.decide("approve");
  expect(userTexts(thread).join("\n")).toContain("In French");
  // The second request is the one after the approval. A third would mean that the steering had run
  // as a separate turn.
  expect([thread.answer(), thread.requests().length]).toEqual(["Bonjour.", 2]);
});

test("a prompt with a skill stays a follow-up, with a notice", async () => {
  const thread = await startScriptedHost();
  const release = await holdInTool(thread, { text: "Done." }, { text: "Dogs." });
  const { queue } = await steer(thread, "About dogs", { skillId: "stories" });
  // Item 0 is the turn held in its tool; item 1 is the prompt with the skill, still queued
  // although steering was asked for.
  expect([queue.notice, queue.items[1]?.status]).toEqual([expect.stringContaining("separate follow-up"), "queued"]);
  release();
  await thread.rested();
  // One request leads to the tool, one follows its result, and one belongs to the follow-up turn.
  expect(thread.requests()).toHaveLength(3);
});
