/*
 * Plays whole turns against a scripted model service and checks what the tool loop makes of them:
 * answers, tool results, approvals, pauses and failures. A test starts its own host, and the
 * replies passed to ask are served in order, one for each request the loop is expected to make. An
 * approval or a pause ends ask early, and decide or resume then carries the same turn on. The
 * checks read the thread as the user sees it and the requests as the model got them; the statuses
 * hold one entry for each prompt of the thread.
 */
import { expect, test, vi } from "vitest";
import { refusal } from "../../../dev/gateway/answer.ts";
import type { ModelReply } from "../../../dev/gateway/model-call.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { createMessage } from "../../core/records/session-message.ts";
import { changeSession } from "../../sessions/state/live-session.ts";
import { calling, callingUnoffered, onePixel, startScriptedHost } from "../turn/scripted-host.fixture.ts";

const read = (path: string) => calling("read_file", { path });
const wires = ["chat", "responses", "messages"] as const;

test.each(wires)("streams an answer into a settled thread on the %s wire", async (wire) => {
  const thread = await startScriptedHost({ wire });
  await thread.ask("Say hello", { text: ["Hello, ", "世界。"] });

  // Events without a text delta, or with an empty one, add nothing to the list.
  const streamed = thread.events.flatMap(({ assistantDelta }) => assistantDelta?.textDelta || []);
  // The reply is scripted in two pieces. They arrive as two deltas on chat and responses, but as
  // one on messages.
  expect(streamed).toEqual(wire === "messages" ? ["Hello, 世界。"] : ["Hello, ", "世界。"]);
  const { messages, runtimeSummary, taskTimeline, title } = thread.session();
  expect(messages.slice(-2)).toMatchObject([
    { role: "user", content: "Say hello" },
    { role: "assistant", content: "Hello, 世界。" },
  ]);
  // The segment of the timeline has to point at the message that was stored in the end, or the two
  // could not be matched up.
  expect(taskTimeline?.filter(({ kind }) => kind === "assistant_segment")).toMatchObject([
    { status: "completed", messageId: messages.at(-1)?.id },
  ]);
  expect([title, runtimeSummary.state, ...thread.statuses()]).toEqual(["Say hello", "completed", "completed"]);
});

test.each(wires)("reads, searches, looks and fetches over several rounds on the %s wire", async (wire) => {
  const thread = await startScriptedHost({ wire, files: { "src/a.ts": "const needle = 1;\n", "dot.png": onePixel } });
  // The gateway serves the page itself, so the fetch needs no outside network.
  const url = `${thread.gateway.origin}/page`;
  thread.gateway.scriptAnswers("/page", {
    status: 200,
    headers: { "content-type": "text/plain" },
    body: "A page on kites.",
  });
  // Five calls in four rounds: two searches together, with some text beside them, then a read, a
  // picture and a fetch. The fifth reply has no calls and ends the turn.
  await thread.ask(
    `What do you make of this project, given ${url}?`,
    {
      text: "Looking.",
      toolCalls: [
        { name: "glob_search", input: { pattern: "**/*.ts" } },
        { name: "grep_search", input: { pattern: "needle" } },
      ],
    },
    read("src/a.ts"),
    calling("view_image", { path: "dot.png" }),
    calling("fetch_url", { url }),
    { text: "One constant." },
  );

  // Results are expected in the order of the calls, across the rounds.
  expect(thread.toolResults()).toEqual(
    ["a.ts", "needle", "const needle = 1;", "Image loaded", "kites"].map((text) => expect.stringContaining(text)),
  );
  const { turns } = thread.requests().at(-1)!;
  // Both lists are taken from the last request, which carries the whole history. They are equal
  // when every call has exactly one result and the results follow the order of the calls.
  expect(turns.flatMap((turn) => (turn.kind === "result" ? turn.callId : []))).toEqual(
    turns.flatMap((turn) => (turn.kind === "call" ? turn.id : [])),
  );
  expect([thread.answer(), ...thread.statuses()]).toEqual([expect.stringContaining("One constant."), "completed"]);
  // A settled turn leaves no step running, and no checkpoint from which it could be taken up
  // again.
  expect(thread.session().taskTimeline?.filter(({ status }) => status === "streaming")).toEqual([]);
  expect(thread.host.toolLoopCheckpoints.size).toBe(0);
});

// A row holds a faulty reply and the words its error must contain. The turn goes on after each of
// them, so these faults belong to the model to correct and don't end the turn.
test.each<[string, ModelReply, RegExp]>([
  ["bad arguments", calling("read_file", { path: 7 }), /rejected/],
  ["bad arguments of a write", calling("write_file", { content: "x" }), /rejected/],
  ["a path that no file can have", read("a\0b"), /Unsafe file path/],
  ["an unknown tool", callingUnoffered("teleport", {}), /Unknown tool: teleport/],
  ["a missing file", read("nowhere.txt"), /file_not_found/],
  [
    "an edit that matches nothing",
    calling("edit_file", { path: "a.txt", old_string: "?", new_string: "!" }),
    /edit_file failed/,
  ],
  [
    "two calls with one id",
    { toolCalls: ["a.txt", "b.txt"].map((path) => ({ id: "same", name: "read_file", input: { path } })) },
    /duplicate tool call id 'same'/,
  ],
])("sends %s back to the model as an error", async (_, reply, told) => {
  const thread = await startScriptedHost({ files: { "a.txt": "a" } });
  await thread.ask("Go on with a.txt as you see fit", reply, { text: "I see." });
  // Exactly one result is expected, also in the last row, where two calls share an id in one
  // reply.
  expect(thread.toolResults()).toEqual([expect.stringMatching(told)]);
  expect([thread.answer(), ...thread.statuses()]).toEqual(["I see.", "completed"]);
});

test("the step of the rounds says when a failed edit goes back to the model", async () => {
  const thread = await startScriptedHost({ files: { "a.txt": "a" } });
  // The file holds just "a", so there is no "?" to replace and the edit fails without an approval.
  const edit = calling("edit_file", { path: "a.txt", old_string: "?", new_string: "!" });
  await thread.ask("Think hard", edit, { text: "I see." });
  expect(thread.events.map(({ step }) => step?.detail)).toContain(
    "已进行 1 轮信息工具取证，正在返回 edit_file 失败反馈并继续模型回合。",
  );
});

test.each(["chat", "responses"] as const)(
  "a call that the %s wire streams without its name is known by its arguments, and still asks",
  async (wire) => {
    const thread = await startScriptedHost({ wire });
    // The call has an empty name. A path together with content is enough to take it for a write,
    // and it has to stop at the approval like one that came with its name.
    await thread.ask("Make something", callingUnoffered("", { path: "a.txt", content: "alpha" }), { text: "Made." });
    // The text to approve ends in a newline that the call's own content didn't have.
    expect(thread.approval()).toMatchObject({ title: "Write file", editableText: "alpha\n" });
    await thread.decide("approve");
    expect(thread.toolResults()).toEqual([expect.stringContaining("a.txt")]);
    expect([thread.answer(), ...thread.statuses()]).toEqual(["Made.", "completed"]);
  },
);

test("a server that uses one call id in every reply gets each result back", async () => {
  const thread = await startScriptedHost({ files: { "a.txt": "alpha", "b.txt": "beta" } });
  // Here the shared id comes in two separate replies, which is allowed, unlike two calls with one
  // id in the same reply. Results kept under the bare id would let "beta" replace "alpha".
  const reads = ["a.txt", "b.txt"].map((path) => ({
    toolCalls: [{ id: "call_0", name: "read_file", input: { path } }],
  }));
  await thread.ask("Think hard", ...reads, { text: "Done." });
  expect(thread.toolResults()).toEqual([expect.stringContaining("alpha"), expect.stringContaining("beta")]);
});

test("a loop without progress is told to answer, and ends even if the model won't", async () => {
  const thread = await startScriptedHost({ files: { "a.txt": "a" } });
  // The same read five times brings nothing new, so the request after the fifth ends with the
  // order to answer. That order isn't counted among the tool results, which stay at five.
  await thread.ask("Think hard", ...Array(5).fill(read("a.txt")), { text: "It says a." });
  expect(thread.requests().at(-1)?.turns.at(-1)).toMatchObject({
    text: expect.stringContaining("Do NOT call fetch_url"),
  });
  expect(thread.toolResults()).toHaveLength(5);
  expect(thread.answer()).toContain("It says a.");

  // The sixth read ignores the order to answer, and the loop ends there. The reads themselves
  // succeeded, so the failure is no_progress and not calls_failed, and the answer is just the
  // sentence about files.
  await thread.ask("Think harder", ...Array(6).fill(read("a.txt")));
  expect(thread.answer()).toBe("到目前为止没有改动文件。");
  expect(thread.session().messages.at(-1)?.blocks?.at(-1)).toMatchObject({ code: "no_progress" });
  expect(thread.statuses()).toEqual(["completed", "failed"]);
});

// A row holds the replies up to the one that isn't accepted, and words of the request that
// follows. A reply of one space counts as empty.
test.each<[string, ModelReply[], string]>([
  ["is empty after tools", [read("a.txt"), { text: " " }], "Do NOT call any more tools"],
  ["only announces work", [{ text: "我来看一下。" }], "only announced work"],
])("asks once more when the reply %s", async (_, replies, nudge) => {
  const thread = await startScriptedHost({ files: { "a.txt": "a" } });
  await thread.ask("Think hard", ...replies, { text: "Done." });
  // The nudge has to be the very last thing the model reads before it replies again.
  expect(thread.requests().at(-1)?.turns.at(-1)).toMatchObject({ text: expect.stringContaining(nudge) });
  expect(thread.answer()).toContain("Done.");
});

test("a refusal of the model service is told in the user's language", async () => {
  const thread = await startScriptedHost();
  // Without this the host speaks Chinese, as the other tests show. It is set before the prompt,
  // because the words are chosen while the turn runs.
  thread.host.preferences = { ...thread.host.preferences, language: "en-US" };
  await thread.ask("Think hard", refusal(400, "bad", "Image input is not supported."));
  expect(thread.answer()).toMatch(/^This model takes no images/);
});

test("a call that is refused again after its correction fails the turn, with nothing staged", async () => {
  const thread = await startScriptedHost();
  // The path is missing, so the arguments are refused before there is anything to approve.
  const bad = calling("write_file", { content: "x" });
  // The first refusal goes back to the model for correction; the same mistake again ends the turn.
  await thread.ask("Make something", bad, bad);
  expect(thread.answer()).toMatch(
    /^Provider tool call rejected after correction\.\n.+\nNo local action was staged\.$/s,
  );
  expect([thread.approval(), ...thread.statuses()]).toEqual([null, "failed"]);
});

test("a first request that would be refused again fails the turn with the provider's own words", async () => {
  const thread = await startScriptedHost();
  // A 400 would be the answer to the same request again, so the turn fails. The 401 and 404 of the
  // next test pause it instead.
  await thread.ask("Hello", refusal(400, "bad", "Image input is not supported."));
  expect(thread.session().runtimeSummary).toMatchObject({
    state: "failed",
    blockingReason: expect.stringContaining("Image input is not supported."),
  });
  // Compared as a whole: one block, whose reason begins with the status and ends with the
  // provider's sentence untranslated.
  expect(thread.session().messages.at(-1)?.blocks).toEqual([
    { kind: "failure", code: "no_images", reason: expect.stringMatching(/^400 .*Image input is not supported\.$/) },
  ]);
  expect(thread.statuses()).toEqual(["failed"]);
});

test.each([
  [401, "key_refused"],
  [404, "refused"],
])("a prompt whose first request gets a %i waits to be asked again", async (status, code) => {
  const thread = await startScriptedHost();
  await thread.ask("Hello", refusal(status, "bad", "Not now."));
  expect(thread.statuses()).toEqual(["paused"]);
  expect(thread.session().messages.at(-1)?.blocks).toMatchObject([{ kind: "failure", code }]);

  // The reply has to be scripted before resume, which sends the request.
  thread.gateway.scriptReplies({ text: "Hi." });
  await thread.resume();
  expect([thread.answer(), ...thread.statuses()]).toEqual(["Hi.", "completed"]);
  // The resumed turn must use the prompt that is already in the thread. Adding it again would show
  // the model "Hello" twice.
  const sent = thread
    .requests()
    .at(-1)!
    .turns.filter((turn) => turn.kind === "message" && turn.text.includes("Hello"));
  expect(sent).toHaveLength(1);
});

test("a turn that ends with an error of the host says so in the thread", async () => {
  const thread = await startScriptedHost();
  vi.spyOn(thread.host, "completePromptForSession").mockRejectedValueOnce(new Error("Out of order"));
  await thread.ask("Hello");
  // The user gets a general sentence, while the error's own message is kept in the reason of the
  // failure.
  expect([thread.answer(), ...thread.statuses()]).toEqual(["任务意外中断了，请重试。", "failed"]);
  expect(thread.session().messages.at(-1)?.blocks).toMatchObject([{ code: "unexpected", reason: "Out of order" }]);
});

test("what others add to the thread while the turn runs stays", async () => {
  const thread = await startScriptedHost();
  // Not awaited yet: the delay holds the reply back, so that the thread can be changed in the
  // middle of the turn.
  const asked = thread.ask("Hello", { text: "Hi.", delayMs: 100 });
  // Waiting for the request makes sure that the turn is under way before the note is added.
  await eventually(() => expect(thread.requests()).toHaveLength(1));
  const note = createMessage("system", "Verification agent", "The build passes.");
  changeSession(thread.host, thread.sessionId, ({ messages }) => ({ messages: [...messages, note] }));
  await asked;
  // The note keeps its place between prompt and answer. Settling the turn from a copy of the
  // messages taken at its start would drop it.
  expect(
    thread
      .session()
      .messages.slice(-3)
      .map(({ content }) => content),
  ).toEqual(["Hello", "The build passes.", "Hi."]);
});

test("a later round stores no more than an early one", async () => {
  // Six files of 20,000 characters each, "word " being five characters repeated 4,000 times.
  const files = Object.fromEntries(Array.from({ length: 6 }, (_, index) => [`${index}.txt`, "word ".repeat(4_000)]));
  const thread = await startScriptedHost({ files });
  const stored = vi.spyOn(thread.host, "persistToolLoopCheckpoint");
  // One file is read in each round. The map also passes an index, which read ignores.
  await thread.ask("Think hard", ...Object.keys(files).map(read), { text: "Words." });
  const sizes = stored.mock.calls.map(([checkpoint]) => JSON.stringify(checkpoint).length);
  // The second checkpoint is the measure, and the last may be at most a fifth longer. Keeping the
  // full text of every file would exceed that by far.
  expect(sizes.at(-1)).toBeLessThan(sizes[1]! * 1.2);
});
