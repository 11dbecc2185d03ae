/*
 * Feeds a host scripted model replies that end early and checks what the user, the model and the
 * session are left with. The cases cover text and calls cut at the output limit, invalid
 * arguments, streams that close unfinished, a paused turn and cut summaries. Replies are used in
 * the order given, so each list must match the requests the host will make.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { ModelReply } from "../../../dev/gateway/model-call.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { calling, startScriptedHost } from "../turn/scripted-host.fixture.ts";

const wires = ["chat", "responses", "messages"] as const;
const cutWrite: ModelReply = { ...calling("write_file", { path: "a.txt", content: "alpha" }), atLimit: true };
/**
 * Single quotes and an unquoted key aren't JSON, so the call counts as invalid_json and isn't run
 * with the empty input.
 */
const brokenRead: ModelReply = { toolCalls: [{ name: "read_file", input: {}, rawArguments: "{path: 'a.txt'}" }] };

test.each(wires)("user and model are told when the limit ends an answer on the %s wire", async (wire) => {
  const thread = await startScriptedHost({ wire });
  await thread.ask("Tell a story", { text: "Once upon a", atLimit: true });
  expect([thread.answer(), ...thread.statuses()]).toEqual(["Once upon a", "failed"]);
  expect(thread.session().messages.at(-1)?.blocks?.at(-1)).toEqual({ kind: "failure", code: "output_limit" });

  await thread.ask("continue", { text: "time." });
  // The notice that settleCutAnswer appended must stand between the cut answer and the new prompt,
  // or the model wouldn't know where to go on.
  expect(thread.requests().at(-1)?.turns.slice(-3)).toMatchObject([
    { role: "assistant", text: "Once upon a" },
    { text: expect.stringContaining("cut off by the output limit") },
    { text: "continue" },
  ]);
});

test.each(wires)("a model that spends the limit on thinking is not called silent on the %s wire", async (wire) => {
  const thread = await startScriptedHost({ wire });
  await thread.ask("Think", { reasoning: "Hm", atLimit: true });
  expect([thread.answer(), ...thread.statuses()]).toEqual([expect.stringContaining("输出上限"), "failed"]);
});

test.each(wires)("a write that the limit cuts on the %s wire is not run, and gets one more try", async (wire) => {
  const thread = await startScriptedHost({ wire });
  await thread.ask("Make something long", cutWrite, cutWrite);
  // Both writes are cut, but only the first gets a result and another request. At the second,
  // unreadableCalls finds a cut call in lastExecutedToolCalls and settles the turn as
  // calls_too_long.
  expect(thread.toolResults()).toEqual([expect.stringContaining("reached the output limit")]);
  expect([thread.answer(), ...thread.statuses()]).toEqual([expect.stringContaining("输出上限"), "failed"]);
  expect([thread.approval(), existsSync(join(thread.workspace, "a.txt"))]).toEqual([null, false]);
});

test.each(["chat", "responses"] as const)(
  "invalid arguments on the %s wire are called invalid, but not for ever",
  async (wire) => {
    const thread = await startScriptedHost({ wire, files: { "a.txt": "alpha" } });
    await thread.ask("Look around", brokenRead, calling("read_file", { path: "a.txt" }), { text: "I see." });
    expect(thread.toolResults()).toEqual([
      expect.stringContaining("not a valid JSON object"),
      expect.stringContaining("alpha"),
    ]);

    // Unreadable rounds never count as progress: the first three raise the counter to 3, which
    // spends the budget, and the fourth reply ends the turn as calls_unreadable. Above, the valid
    // read after one broken call set the counter back to 0.
    await thread.ask("Look again", brokenRead, brokenRead, brokenRead, brokenRead);
    expect([thread.answer(), ...thread.statuses()]).toEqual([expect.stringContaining("JSON"), "completed", "failed"]);
  },
);

test.each<["chat" | "responses", ModelReply]>([
  ["chat", { text: "Once upon a" }],
  ["responses", { text: "Once upon a" }],
  ["responses", calling("read_file", { path: "a.txt" })],
])("a %s stream that closes without its finish after %j pauses the turn", async (wire, reply) => {
  const thread = await startScriptedHost({ wire });
  await thread.ask("Tell a story", { ...reply, unfinished: true }, { text: "a time." });
  expect(thread.statuses()).toEqual(["paused"]);
  await thread.resume();
  // The resumed reply repeats the last word, and the joined answer must hold that "a" once. A cut
  // call left no text, so there the second reply stands alone.
  expect([thread.answer(), ...thread.statuses()]).toEqual([reply.text ? "Once upon a time." : "a time.", "completed"]);
});

test("that a turn was stopped is known behind the next prompt and a restart", async () => {
  const thread = await startScriptedHost();
  // This promise never settles, so the turn is still waiting for its reply when the session is
  // paused.
  thread.gateway.scriptReplies({ text: "Once upon a time", heldUntil: new Promise(() => {}) });
  await thread.send("Tell a story");
  await eventually(() => expect(thread.requests()).toHaveLength(1));
  await thread.host.pauseSession(thread.sessionId);
  await thread.ask("Say hello instead", { text: "Hello." });
  await thread.restart();
  const { messages, turnEnds } = thread.session();
  const told = messages.map(({ id, content }) => [content, turnEnds[id]]);
  expect(told.slice(-3)).toEqual([
    ["Tell a story", "stopped"],
    ["Say hello instead", "completed"],
    ["Hello.", undefined],
  ]);
});

// The long text has 17 × 400 = 6,800 characters and is worth keeping; after the short one, the old
// answer must still be in the context.
test.each([
  ["a few words leave the history as it is", "The user", "failed", "Forty-two."],
  ["a long one is kept, and called cut", "The user counts. ".repeat(400), "completed", "This summary was cut off"],
])("of summaries that the limit cuts, %s", async (_, text, state, kept) => {
  const thread = await startScriptedHost();
  const { host, sessionId } = thread;
  await thread.ask("Count", { text: "Forty-two." });
  thread.gateway.scriptReplies({ text, atLimit: true });
  await host.compactContext({ sessionId, mutationId: "compact", reason: "manual" });
  await eventually(() => {
    expect(host.getBootstrapData(sessionId).compaction?.state).toBe(state);
    expect(JSON.stringify(host.contextManager.items(sessionId))).toContain(kept);
  });
});
