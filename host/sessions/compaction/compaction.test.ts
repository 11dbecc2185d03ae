/*
 * Drives a scripted host against a scripted gateway and checks how a thread's context is
 * compacted: on request, at a threshold, inside a turn, after a refusal and before a model switch.
 * Turns and summaries draw their replies from the same gateway script, so the order in which a
 * test lists replies is the order in which it expects requests. Most tests then wait for the
 * inference scheduler to go idle and read the outcome from the bootstrap data, the pushed events
 * or the last request. Several restart the host to see what was stored.
 */
import { randomUUID } from "node:crypto";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { refusal } from "../../../dev/gateway/answer.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import {
  calling,
  modelOnWire,
  type ScriptedHostOptions,
  startScriptedHost,
} from "../../agent/turn/scripted-host.fixture.ts";

vi.setConfig({ testTimeout: 60_000 });

/**
 * Takes four characters for one token, as the length checks below do: `long("Answer", 52_000)` is
 * 208,000 characters after the name. The run has no spaces, so "wordword" in a request gives away
 * an old answer, while prompts and files that repeat "word " don't match it.
 */
const long = (name: string, tokens: number) => ({ text: [`${name} ${"word".repeat(tokens)}`] });
const summary = { text: "We talked about apples." };

async function startThread(options?: ScriptedHostOptions) {
  const thread = await startScriptedHost(options);
  const { sessionId } = thread;
  // Draws a new mutationId on each call, so two plain `compact()` calls are two separate requests.
  // To repeat one request, a test keeps the object and passes it in again.
  const request = () => ({ sessionId, mutationId: randomUUID(), reason: "manual" as const });
  const compaction = () => thread.host.getBootstrapData(sessionId).compaction;
  return Object.assign(thread, {
    compaction,
    compact: (compactRequest = request()) => thread.host.compactContext(compactRequest),
    retry: () => thread.host.retryContextCompaction(request()),
    request,
    budget: () => thread.host.getSessionContextBudget({ id: sessionId }),
    // Holds only the latest request, which may be one for a summary. JSON escapes the line breaks,
    // so `.*` in the patterns below can reach from one turn to the next.
    told: () => JSON.stringify(thread.requests().at(-1)?.turns),
    // A request for a summary is told from a turn's request by its empty tool list.
    summaries: () => thread.requests().filter(({ tools }) => tools.length === 0).length,
    // Sets what the host believes about the window. `gateway.limitWindow` is the other side: it
    // makes the server refuse, and the host isn't told beforehand.
    limitWindow: (contextWindow: number, model = modelOnWire.chat) =>
      thread.host.updateDesktopPreferences({ modelContextLimits: { [model]: { contextWindow } } }),
    // Waits before it looks, because `compact` and `retry` return while the job is still under
    // way. Queued prompts that the compaction releases are finished by then too.
    async ended(state: "completed" | "failed") {
      await thread.host.inferenceScheduler.waitForIdle();
      expect(compaction()?.state).toBe(state);
    },
  });
}

test.each(["chat", "responses", "messages"] as const)(
  "on the %s wire, a compaction lowers the budget and the next prompt goes on from its summary",
  async (wire) => {
    const thread = await startThread({ wire });
    await thread.limitWindow(60_000, modelOnWire[wire]);
    await thread.ask("Apples?", long("Answer", 52_000));
    // The answer's 52,000 tokens in a window of 60,000 are enough to pass the threshold.
    expect(thread.budget().shouldCompact).toBe(true);

    thread.gateway.scriptReplies(summary);
    const request = thread.request();
    const acceptance = thread.compact(request);
    expect(acceptance).toMatchObject({ status: "running", reason: null, execution: { state: "compacting" } });
    // This call has a mutationId of its own and arrives while the first is running, so it is
    // turned away and pointed to the running operation.
    expect(thread.compact()).toMatchObject({
      reason: "session_busy",
      execution: { operationId: acceptance.execution.operationId },
    });
    await thread.ended("completed");
    // The same request object again: it reports the finished compaction and starts no other, which
    // the single summary counted at the end confirms.
    expect(thread.compact(request).execution).toMatchObject({ state: "completed", contextSurfaceRevision: 1 });
    expect(thread.events.flatMap(({ compaction }) => compaction?.state ?? [])).toEqual([
      "requested",
      "summarizing",
      "completed",
    ]);
    expect(thread.budget()).toMatchObject({ status: "healthy", shouldCompact: false });
    expect(thread.session().lifecycleState).toBe("completed");
    expect(thread.retry()).toMatchObject({ status: "rejected", reason: "compaction_failed" });

    await thread.restart();
    await thread.ask("Pears?", { text: "Yes." });
    // The old prompt stays in its own words, the summary stands for the answer, and the
    // environment context is given again after it, ahead of the new prompt.
    expect(thread.told()).toMatch(/Apples\?.*We talked about apples.*environment_context.*Pears\?/);
    expect(thread.told()).not.toContain("wordword");
    expect(thread.summaries()).toBe(1);
  },
);

test("a long thread under a small window compacts by itself and goes on", async () => {
  const thread = await startThread();
  await thread.limitWindow(12_000);
  // Summaries bypass the gateway here, so each scripted reply goes to the turn it was written for,
  // whenever a compaction happens to run.
  thread.host.options.contextCompactionSummarizer = async () => ({ ...summary, source: "test", itemCount: 0 });
  // The prompts alone are more than the window holds.
  for (let turn = 1; turn <= 40; turn += 1) {
    // A prompt of 300 times "word " is 1,500 characters, about 375 tokens. Forty of them make
    // 15,000, over the window of 12,000, so keeping every prompt in full would not be enough.
    await thread.ask(`Question ${turn} ${"word ".repeat(300)}`, long(`Answer ${turn}`, 200));
    // A compaction may start once the turn is over. Waiting for it keeps the next prompt from
    // meeting it halfway.
    await thread.host.inferenceScheduler.waitForIdle();
  }
  expect(thread.answer()).toContain("Answer 40");
  // One compaction brings the revision to 1, as the first test shows, so a value above 2 means
  // that already compacted histories were compacted again.
  expect(thread.compaction()?.currentSurfaceRevision).toBeGreaterThan(2);
  expect(thread.told().length / 4).toBeLessThan(12_000);
});

test("the request for a summary leaves room for it in a small window", async () => {
  const thread = await startThread();
  for (const name of ["One", "Two", "Three", "Four", "Five"]) await thread.ask(`${name}?`, long(name, 3500));
  // Comes after the answers, so that their 17,500 tokens pile up under the larger window and the
  // compaction asked for below is the one that has to deal with them.
  await thread.limitWindow(20_000);
  thread.gateway.scriptReplies(summary);
  thread.compact();
  await thread.ended("completed");
  expect(thread.told()).toContain("Five?");
  // The last request is the one for the summary. Its own size plus 4,000 tokens for the reply has
  // to stay below the 20,000 of the window.
  expect(thread.told().length / 4 + 4000).toBeLessThan(20_000);
});

test("a turn whose tool results fill the window compacts before its next request", async () => {
  const thread = await startThread({ files: { "a.txt": "word ".repeat(4000) } });
  await thread.limitWindow(60_000);
  // 47,000 tokens stay under the threshold. The file adds 20,000 characters, about 5,000 tokens,
  // and the sum of 52,000 is the size that called for compaction in the first test.
  await thread.ask("Apples?", long("Answer", 47_000));
  // The replies go out in the order of the requests: the tool call, then the summary made before
  // the tool result is sent on, then the answer.
  await thread.ask("What does a.txt say?", calling("read_file", { path: "a.txt" }), summary, { text: "Words." });
  expect([thread.answer(), thread.statuses(), thread.summaries()]).toEqual(["Words.", ["completed", "completed"], 1]);
  // Inside a turn the summary comes after the prompt being worked on, so the model still sees the
  // task and then what was done for it.
  expect(thread.told()).toMatch(/environment_context.*What does a.txt say.*We talked about apples/);
});

/**
 * Each file is about 25,000 characters or 6,250 tokens, so all sixteen come to some 100,000, far
 * more than the 40,000 of the window, though each fits alone.
 */
const documents = Object.fromEntries(
  Array.from({ length: 16 }, (_, index) => [`${index}.txt`, `Fact ${index}. ${"word ".repeat(5000)}`]),
);
const readAll = { toolCalls: Object.keys(documents).map((path) => ({ name: "read_file", input: { path } })) };

// The paste is 300,000 characters, about 75,000 tokens, in a single prompt. The other case reaches
// its size through sixteen tool results in one round. The last column lists what has to turn up in
// some request for a summary.
test.each([
  ["a paste that is longer than the window", `Keep the tone. ${"word ".repeat(60_000)}The end.`, [], ["The end."]],
  [
    "a round that overshoots the window",
    "Keep the tone.",
    [readAll],
    Object.keys(documents).map((_, n) => `Fact ${n}.`),
  ],
])("%s is summed up in parts, each of which knows the request", async (_, prompt, replies, facts) => {
  const thread = await startThread({ files: documents });
  await thread.limitWindow(40_000);
  // The gateway refuses what is longer, and its own partner answers.
  thread.gateway.limitWindow(40_000);
  await thread.ask(prompt, ...replies);
  expect([thread.compaction()?.state, thread.statuses()]).toEqual(["completed", ["completed"]]);
  const summaries = thread.requests().flatMap(({ tools, turns }) => (tools.length === 0 ? JSON.stringify(turns) : []));
  // More than one request shows that the history was split. The upper bound of six keeps the parts
  // from becoming needlessly small.
  expect(summaries.length).toBeGreaterThan(1);
  expect(summaries.length).toBeLessThan(7);
  // Both filters collect the offenders, so a failure prints the summary without the request or the
  // facts that were lost. The full stop in "Fact 1." keeps it from matching "Fact 10.".
  expect(summaries.filter((summary) => !summary.includes("Keep the tone."))).toEqual([]);
  expect(facts.filter((fact) => !summaries.some((summary) => summary.includes(fact)))).toEqual([]);

  const { host, sessionId } = thread;
  const history = host.contextManager.items(sessionId);
  // Recording the same prompt for the same turn once more must leave the compacted history as it
  // is, without a second copy.
  host.recordHostPrompt(sessionId, history[0]?.turnId, prompt);
  expect(host.contextManager.items(sessionId)).toEqual(history);
});

test("a hiccup of the server while a task under way is summed up doesn't stop the task", async () => {
  const thread = await startThread({ files: documents });
  await thread.limitWindow(40_000);
  thread.gateway.limitWindow(40_000);
  // After the tool round the next request is one for a summary, so the 500 strikes there and not
  // in the turn's own request.
  await thread.ask("Keep the tone.", readAll, refusal(500, "internal", "Internal error"));
  expect([thread.compaction()?.state, thread.statuses()]).toEqual(["completed", ["completed"]]);
});

test.each(["chat", "responses", "messages"] as const)(
  "on the %s wire, a thread goes on when the model takes far less than announced",
  async (wire) => {
    const thread = await startThread({ wire });
    for (const name of ["One", "Two", "Three", "Four"]) await thread.ask(`${name}?`, long(name, 15_000));
    // Only the gateway changes. The host learns of the 16,000 from the refusal of the next prompt,
    // whose history holds about 60,000 tokens.
    thread.gateway.limitWindow(16_000);
    await thread.ask("Five?");
    expect([thread.compaction()?.state, thread.statuses().at(-1)]).toEqual(["completed", "completed"]);
    expect(thread.told()).toContain("Five?");
    const refused = thread.requests().length;
    await thread.ask("Six?");
    // Exactly one request: the limit is remembered, so the next prompt neither runs into another
    // refusal nor needs another summary.
    expect(thread.requests().length - refused).toBe(1);
  },
);

test("a model with too little context says how much is needed, and answers as soon as it is loaded with more", async () => {
  const thread = await startThread();
  const failure = () =>
    thread
      .session()
      .messages.at(-1)
      ?.blocks?.find(({ kind }) => kind === "failure");
  // The gateway counts fewer tokens than a tokenizer.
  thread.gateway.limitWindow(2000);
  // The second prompt shows that the outcome repeats. The request is too large even without a
  // history, so no summary is tried and the turn pauses with the size that is needed.
  for (const prompt of ["Hello", "Are you there?"]) {
    await thread.ask(prompt);
    expect(failure()).toMatchObject({ code: "little_context", name: "11,000" });
    expect([thread.statuses().at(-1), thread.summaries()]).toEqual(["paused", 0]);
  }
  thread.gateway.limitWindow(32_768);
  await thread.resume();
  await thread.ask("Apples?", { text: "Yes." });
  // The first prompt ends as failed because the second took its place; the second was the paused
  // one that the resume completed.
  expect([thread.answer(), thread.statuses()]).toEqual(["Yes.", ["failed", "completed", "completed"]]);
  // The limit learned from the refusals is dropped once the model has taken more.
  expect(thread.host.provenContextWindows.size).toBe(0);
});

test("a resume keeps in mind that the model was loaded with more than its server had listed", async () => {
  const thread = await startThread();
  const { accountModelCatalog: catalog } = thread.host;
  // Lists 4,096 tokens for each model, less than the history holds after the first answer of
  // 5,000. That the gateway takes it anyway is what the resume has to remember.
  const entries = catalog!.entries.map((entry) => ({ ...entry, contextWindow: 4096 }));
  thread.host.accountModelCatalog = { ...catalog!, entries };
  await thread.ask("Apples?", long("Answer", 5000));
  // The first reply is held by a promise that doesn't settle, so the request stays open until the
  // pause ends it. The resumed turn then gets the second.
  thread.gateway.scriptReplies({ text: "Never said.", heldUntil: new Promise(() => {}) }, { text: "Yes." });
  await thread.send("Pears?");
  await eventually(() => expect(thread.requests()).toHaveLength(2));
  await thread.host.pauseSession(thread.sessionId);
  await thread.resume();
  expect([thread.summaries(), thread.statuses()]).toEqual([0, ["completed", "completed"]]);
});

test("a refusal that names no limit counts once, and a short request isn't compacted for it", async () => {
  const thread = await startThread();
  // The message gives no number, so there is no limit to remember. The host has only the size of
  // the refused request to judge by.
  const tooLarge = refusal(413, "request_too_large", "Request Entity Too Large");
  await thread.ask("Apples?", tooLarge);
  expect([thread.summaries(), thread.compaction()]).toEqual([0, null]);
  await thread.ask("Pears?", long("Answer", 30_000));
  await thread.ask("Plums?", tooLarge);
  expect([thread.compaction()?.state, thread.statuses().at(-1)]).toEqual(["completed", "completed"]);
  expect(thread.host.provenContextWindows.size).toBe(0);
});

test("a turn takes over a compaction that waits for it; when that gains nothing, a retry and a resume go on", async () => {
  const thread = await startThread({ files: { "a.txt": "Short." } });
  // The delay keeps the turn busy long enough for the compaction to be asked for and queued. The
  // summary of 2,000 tokens is longer than the whole short thread, so it can't make the request
  // smaller.
  thread.gateway.scriptReplies({ ...calling("read_file", { path: "a.txt" }), delayMs: 200 }, long("Summary", 2000));
  const { submissionId } = await thread.send("What does a.txt say?");
  await eventually(() => expect(thread.requests()).toHaveLength(1));
  expect(thread.compact()).toMatchObject({ status: "queued", reason: "compaction_waiting" });
  await thread.ended("failed");
  expect(thread.compaction()?.error).toContain("still exceeds the safe context budget");
  expect([thread.statuses(), thread.budget().status]).toEqual([["paused"], "paused"]);

  // The same long summary is accepted this time, since the retry runs on its own and not as a step
  // of the turn. The second reply is for the resumed turn.
  thread.gateway.scriptReplies(long("Summary", 2000), { text: "It is short." });
  thread.retry();
  await thread.ended("completed");
  const { sessionId, host } = thread;
  // The resume has to name the operation that the inbox holds for the submission now, so it is
  // read after the retry.
  const expectedOperationId = host.getSessionInbox(sessionId).get(submissionId)?.operationId ?? "";
  await host.resumePausedSubmission({ sessionId, submissionId, mutationId: "resume", expectedOperationId });
  await thread.rested();
  expect([thread.answer(), thread.statuses()]).toEqual(["It is short.", ["completed"]]);
});

test.each([
  ["between turns", 0],
  ["inside a turn", 47_000],
])("a summary %s that the user stops is no failure, and the thread goes on", async (_, tokens) => {
  const thread = await startThread({ files: { "a.txt": "word ".repeat(4000) } });
  await thread.limitWindow(60_000);
  // With 0 the answer has 500 tokens and the test asks for the compaction itself. With 47,000 the
  // tool result brings it on, as in the test with a.txt above.
  await thread.ask("Apples?", long("Answer", tokens || 500));
  const held = { ...summary, heldUntil: new Promise(() => {}) };
  thread.gateway.scriptReplies(...(tokens ? [calling("read_file", { path: "a.txt" })] : []), held);
  if (tokens) await thread.send("What does a.txt say?");
  else thread.compact();
  await eventually(() => expect(thread.summaries()).toBe(1));
  await thread.host.pauseSession(thread.sessionId);
  // Only a turn has something to resume.
  expect(thread.host.userPausedSessions.size).toBe(tokens ? 1 : 0);
  expect([thread.compaction()?.queuePaused, thread.budget().status]).toEqual([
    false,
    expect.not.stringMatching("paused"),
  ]);
  expect(JSON.stringify(thread.events)).not.toContain("Context compaction failed");

  // The stopped summary left the history as large as it was, so a resumed turn needs a new one
  // before its answer. Between turns, nothing asks for a compaction again.
  thread.gateway.scriptReplies(...(tokens ? [summary] : []), { text: "Words." });
  if (tokens) await thread.resume();
  else await thread.ask("Pears?");
  expect([thread.answer(), thread.statuses()]).toEqual(["Words.", ["completed", "completed"]]);
});

test("killed in mid-summary, the thread holds its queue and offers a retry that works", async () => {
  const thread = await startThread();
  await thread.ask("Apples?", long("Answer", 500));
  // The delay outlasts the steps up to the restart, so the host goes down with the summary still
  // open.
  thread.gateway.scriptReplies({ ...summary, delayMs: 60_000 });
  thread.compact();
  await eventually(() => expect(thread.summaries()).toBe(1));
  await thread.send("Pears?");
  // Without this the restart might find a state from before the compaction or the queued prompt.
  await thread.host.saved();
  await thread.restart();
  expect(thread.compaction()).toMatchObject({ state: "failed", error: expect.stringContaining("interrupted") });
  expect(thread.statuses()).toEqual(["completed", "queued"]);
  thread.gateway.scriptReplies(summary, { text: "Yes." });
  expect(thread.retry().queue.notice).toBe("正在重试压缩上下文");
  // Going idle includes the queued prompt, so the answer can be checked right after this.
  await thread.ended("completed");
  expect(thread.answer()).toBe("Yes.");
  expect(thread.told()).toContain(summary.text);
});

test("a new prompt doesn't wait for a compaction that failed, also after a restart", async () => {
  const thread = await startThread();
  await thread.ask("Apples?", long("Answer", 500));
  thread.gateway.scriptReplies(refusal(400, "bad_request", "No."));
  thread.compact();
  await thread.ended("failed");
  await thread.ask("Pears?", { text: "Yes." });
  expect(thread.answer()).toBe("Yes.");
  // Looks at the last thing the page was told about the compaction: a page still showing a held
  // queue would contradict the answer just given.
  expect(thread.events.findLast((event) => event.compaction)?.compaction?.queuePaused).toBe(false);
  await thread.host.saved();
  await thread.restart();
  expect([thread.compaction()?.queuePaused, thread.host.compactionPausedSessions.size]).toEqual([false, 0]);
});

test("a disk that fills up in mid-summary is told to the page, and a retry works once there is room", async () => {
  const thread = await startThread();
  await thread.ask("Apples?", long("Answer", 500));
  // The half second leaves time to put the spies in place while the summary is open, so the log
  // fails only from then on.
  thread.gateway.scriptReplies({ ...summary, delayMs: 500 });
  thread.compact();
  await eventually(() => expect(thread.summaries()).toBe(1));
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  // Restores the console even when an expectation below fails.
  onTestFinished(() => warn.mockRestore());
  const log = thread.host.getSessionEventLog(thread.sessionId);
  const append = vi.spyOn(log, "appendBatch").mockImplementation(() => expect.fail("ENOSPC"));
  await thread.ended("failed");
  // The event reaches the page although it couldn't be written to the log.
  expect(thread.events.findLast((event) => event.compaction)?.compaction?.state).toBe("failed");

  append.mockRestore();
  thread.gateway.scriptReplies(summary);
  thread.retry();
  await thread.ended("completed");
});

test("what is recorded during the summary follows it, and a history that can't be replaced stays failed", async () => {
  const thread = await startThread();
  const { host, sessionId } = thread;
  await thread.ask("Apples?", long("Answer", 500));
  host.options.contextCompactionSummarizer = async () => {
    // Adds to the history while the summary is being made, after the items to be summed up were
    // handed over.
    host.recordSteeringInput(sessionId, null, randomUUID(), "Meanwhile");
    return { ...summary, source: "test", itemCount: 0 };
  };
  thread.compact();
  await thread.ended("completed");
  const history = host.contextManager.items(sessionId);
  expect(history).toMatchObject([{ kind: "user_input" }, { kind: "compaction_summary" }, { kind: "steering" }]);

  // Lets the summary succeed and fails only the step that puts it in place. The revision therefore
  // stays at the 1 of the first compaction, also after the restart.
  vi.spyOn(host.contextManager, "replace").mockImplementation(() => {
    throw new Error("disk full");
  });
  thread.compact();
  await thread.ended("failed");
  await host.saved();
  await thread.restart();
  expect(thread.compaction()).toMatchObject({ state: "failed", error: "disk full", currentSurfaceRevision: 1 });
});

test("a thread in which nothing was said is compacted without a model", async () => {
  const thread = await startThread();
  thread.compact();
  await thread.ended("completed");
  expect(thread.summaries()).toBe(0);
});

test("a compaction that an approval holds gives its slot back, also after a restart, and runs once that is decided", async () => {
  const thread = await startThread();
  await thread.ask("Clean up", calling("run_command", { operation: "command", command: "rm -rf build" }));
  thread.compact();
  await thread.host.saved();
  await thread.restart();
  // Idle is reached with the compaction still "requested", so while it waits for the approval it
  // doesn't occupy the scheduler.
  await thread.host.inferenceScheduler.waitForIdle();
  expect([thread.compaction()?.state, thread.summaries()]).toEqual(["requested", 0]);

  thread.gateway.scriptReplies(summary);
  await thread.decide("reject");
  await thread.ended("completed");
});

describe("changing the model", () => {
  const preference = { modelId: modelOnWire.messages, reasoningEffort: null };

  async function startLongThread() {
    const thread = await startThread();
    await thread.ask("Apples?", long("Answer", 19_000));
    // Limits only the model to be changed to. The current one keeps its larger window, so nothing
    // is compacted until the change is asked for.
    await thread.limitWindow(20_000, preference.modelId);
    const change = (to = preference) =>
      thread.host.setSessionModelPreference({ sessionId: thread.sessionId, preference: to });
    return Object.assign(thread, { change, model: () => thread.session().modelPreference?.modelId });
  }

  test("compacts first when the history doesn't fit, and keeps the old model when that fails", async () => {
    const thread = await startLongThread();
    thread.gateway.scriptReplies(refusal(400, "bad_request", "No."));
    await expect(thread.change()).rejects.toThrow("Model migration compaction failed: ");
    expect(thread.model()).toBe(modelOnWire.chat);

    thread.gateway.scriptReplies(summary);
    await thread.change();
    await thread.ask("Pears?", { text: "Yes." });
    expect(thread.requests().at(-1)?.model).toBe(preference.modelId);
    // Revision 1 also shows that the failed attempt before it left no trace in the surface.
    expect(thread.host.contextSurfaces.get(thread.sessionId)).toMatchObject({
      modelId: preference.modelId,
      revision: 1,
    });
  });

  test("happens once at a time, and ends with its thread", async () => {
    const thread = await startLongThread();
    thread.gateway.scriptReplies({ ...summary, delayMs: 2000 });
    const first = thread.change();
    await eventually(() => expect(thread.summaries()).toBe(1));
    await expect(thread.change()).rejects.toThrow("Model migration is already in progress.");
    // Nothing is awaited between this and the next line, so the rejection of `first` finds its
    // handler.
    thread.host.deleteSession({ sessionId: thread.sessionId });
    await expect(first).rejects.toThrow(/^Waiting for job compaction-.* was cancelled$/);
    await thread.host.inferenceScheduler.waitForIdle();
    // A deleted thread must not be left behind with a compaction state once its cancelled job has
    // ended.
    expect(thread.host.compactionStates.size).toBe(0);
  });

  // The effort has to suit the model: one of them demands a value, another accepts null, as in
  // `preference`, but not "high".
  test.each([
    ["unknown", null, "model is not available"],
    [modelOnWire.responses, null, "effort is required"],
    [modelOnWire.messages, "high", "effort is not available"],
  ])("to %s with effort %s is refused", async (modelId, reasoningEffort, message) => {
    const { host, sessionId } = await startThread();
    const change = host.setSessionModelPreference({ sessionId, preference: { modelId, reasoningEffort } });
    await expect(change).rejects.toThrow(message);
  });

  test("of new threads leaves the others on the model that they had", async () => {
    const { host, sessionId, session } = await startThread();
    const before = host.accountDefaultModelPreference;
    // Without a preference of its own, the thread follows the default. Changing that default has
    // to write the former one into the thread, or the thread would switch models along with it.
    host.sessions.set(sessionId, { ...session(), modelPreference: undefined });
    await host.setDefaultModelPreference({ preference });
    expect([session().modelPreference, host.accountDefaultModelPreference]).toEqual([before, preference]);
  });
});
