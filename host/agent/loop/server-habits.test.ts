// Whole turns with servers that behave as many do. The thread has to come through each, and to go on after it.
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { ServerHabitName } from "../../../dev/gateway/wires/server-habits.ts";
import { calling, callingUnoffered, onePixel, startScriptedHost } from "../turn/scripted-host.fixture.ts";

const allWires = ["chat", "responses", "messages"] as const;
const chatOnly = ["chat"] as const;

/**
 * Pairs a habit with the wires it is tried on. The wire type comes from allWires, so a misspelt
 * wire fails to compile.
 */
const habits: [ServerHabitName, readonly (typeof allWires)[number][]][] = [
  ["callsInTags", allWires],
  ["callsInParameters", allWires],
  ["callsInBrackets", allWires],
  ["callsInTokens", allWires],
  ["callsInCode", allWires],
  ["callsInAnnouncedCode", allWires],
  ["thinkingInTags", allWires],
  ["thinkingWithoutOpening", allWires],
  ["otherForm", allWires],
  ["noImages", allWires],
  ["oneCallAtATime", allWires],
  ["shortAnswers", ["messages"]],
  ["failsOnce", allWires],
  ["busyOnce", allWires],
  ["failsInStreamOnce", allWires],
  ["breaksOffThinkingOnce", chatOnly],
  ["callsOnOneIndex", chatOnly],
  ["argumentsTwice", chatOnly],
];

/**
 * One case for each pair of habit and wire: fourteen habits on three wires, one on messages and
 * three on chat make 46 tests. The const assertion keeps a pair a tuple, so the test gets its two
 * arguments with their own types.
 */
const cases = habits.flatMap(([habit, wires]) => wires.map((wire) => [habit, wire] as const));

test.each(cases)("a thread outlives a server with %s on the %s wire", async (habit, wire) => {
  const thread = await startScriptedHost({ wire, files: { "a.txt": "alpha", "b.txt": "beta", "a.png": onePixel } });
  // The habit is set before the first prompt, so the calls, the picture and the answers of both
  // turns all go through it.
  thread.gateway.imitate(habit);
  // Three replies make up this turn: two reads at once, a picture, then the answer. The reasoning
  // is the same odd word throughout, which the last check of the test looks for in the thread.
  await thread.ask(
    "Go on as you see fit",
    {
      reasoning: "Hm",
      toolCalls: ["a.txt", "b.txt"].map((path) => ({ name: "read_file", input: { path } })),
    },
    { reasoning: "Hm", ...calling("view_image", { path: "a.png" }) },
    { reasoning: "Hm", text: "Both are short." },
  );
  await thread.ask("And now?", { reasoning: "Hm", text: "I am done." });
  expect([thread.answer(), ...thread.statuses()]).toEqual(["I am done.", "completed", "completed"]);
  // The whole list is compared, so a call that is lost, or run twice after a repeated request,
  // fails here as well as a wrong order. Of the picture's result only its being a string is
  // checked.
  expect(thread.toolResults()).toEqual([
    expect.stringContaining("alpha"),
    expect.stringContaining("beta"),
    expect.any(String),
  ]);
  const { messages, taskTimeline } = thread.session();
  // Messages and timeline are joined, since reasoning or call markup that leaks into either one
  // would be seen by the user.
  const shown = [...messages.map(({ content }) => content), ...taskTimeline!.map(({ text }) => text)].join("\n");
  expect(shown).toContain("Both are short.");
  // The word of the reasoning has to stand alone to match; the other patterns are pieces of calls
  // written out as text.
  expect(shown).not.toMatch(/\bHm\b|tool_call|function=|"name"/);
});

test.each(allWires)(
  "on the %s wire, a model that takes no images answers without, and the user is told",
  async (wire) => {
    const thread = await startScriptedHost({ wire, files: { "a.png": onePixel } });
    thread.gateway.imitate("noImages");
    await thread.ask("What is on a.png?", calling("view_image", { path: "a.png" }), { text: "I can't see it." });
    const notice = expect.objectContaining({ kind: "callout", detail: expect.stringContaining("不支持图片") });
    expect(thread.session().messages.at(-1)?.blocks).toContainEqual(notice);
    // This turn looks at no picture, so the notice has to be absent from its message. A message
    // without blocks counts as an empty list.
    await thread.ask("Never mind", { text: "Fine." });
    expect(thread.session().messages.at(-1)?.blocks ?? []).not.toContainEqual(notice);
    // The refusal is remembered: each of the three replies took one request, and one was refused.
    expect([thread.requests().length, ...thread.statuses()]).toEqual([4, "completed", "completed"]);
  },
);

test.each(allWires)("on the %s wire, a model that takes no tools can still be talked with", async (wire) => {
  const thread = await startScriptedHost({ wire, files: { "a.txt": "alpha", "a.png": onePixel } });
  const look = ["a.txt", "a.png"].map((path) => ({ name: "read_file", input: { path } }));
  // The tools work in this turn, so the history already holds calls and results when the server
  // begins to refuse tools.
  await thread.ask("Look around", { toolCalls: look }, { text: "It says alpha." });
  // From here on a prompt costs two requests, one refused for its tools and one without them. With
  // the two of the first prompt that makes 2 + 2 + 2 = 6, the count at the end.
  thread.gateway.imitate("noTools");
  const notice = expect.objectContaining({ kind: "callout", title: "这个模型只能对话" });
  await thread.ask("What did it say?", { text: "I will tell you: alpha." });
  expect(thread.session().messages.at(-1)?.blocks).toContainEqual(notice);
  // The earlier result still has to reach a model without tools, so it is looked for as plain text
  // in the last request.
  expect(JSON.stringify(thread.requests().at(-1))).toMatch(/Result of read_file.*alpha/);
  await thread.ask("Thanks", { text: "Fine." });
  expect(thread.session().messages.at(-1)?.blocks ?? []).not.toContainEqual(notice);
  // Each prompt offers the tools again, in case the server takes them by now.
  expect([thread.requests().length, ...thread.statuses()]).toEqual([6, "completed", "completed", "completed"]);
});

test.each(allWires)("on the %s wire, a call that nobody can run is no answer", async (wire) => {
  const thread = await startScriptedHost({ wire });
  // The call comes as text in the reply, not as a call of the wire. The markup must not pass for
  // an answer, so the turn fails with a message about tool calls.
  await thread.ask("Fly", { text: '<tool_call>{"name": "fly", "arguments": {}}</tool_call>' });
  expect([thread.answer(), ...thread.statuses()]).toEqual([expect.stringContaining("工具调用"), "failed"]);
});

test.each(allWires)("on the %s wire, a model that says nothing is asked once more after its tools", async (wire) => {
  const thread = await startScriptedHost({ wire, files: { "a.txt": "alpha" } });
  await thread.ask("Look around", calling("read_file", { path: "a.txt" }), { text: "" }, { text: "It says alpha." });
  // No tool has run in this turn, so the blank reply isn't asked about again: one scripted reply
  // is enough to fail it. The turn before needed three, its blank one included.
  await thread.ask("And now?", { reasoning: "Hm", text: "" });
  expect([thread.answer(), ...thread.statuses()]).toEqual([
    expect.stringContaining("没有写出任何回答"),
    "completed",
    "failed",
  ]);
});

test.each(["callsInTags", "callsInParameters"] as const)(
  "a write from a server with %s waits for its card",
  async (habit) => {
    const thread = await startScriptedHost();
    thread.gateway.imitate(habit);
    // Angle brackets, an ampersand, a code fence and a newline at the end are what reading a call
    // out of markup could spoil. The file is compared with this string exactly.
    const content = "# Notes\n\n```html\n<b>A & B</b>\n```\n";
    await thread.ask("Take notes", calling("write_file", { path: "notes.md", content }), { text: "Written." });
    // The approval has to be open while the file doesn't exist yet; the write happens after the
    // decision.
    expect([thread.approval()?.kind, existsSync(join(thread.workspace, "notes.md"))]).toEqual([
      expect.any(String),
      false,
    ]);
    await thread.decide("approve");
    expect([thread.answer(), readFileSync(join(thread.workspace, "notes.md"), "utf8")]).toEqual(["Written.", content]);
  },
);

test("a model whose calls are all refused is stopped with the reason", async () => {
  const thread = await startScriptedHost();
  await thread.ask("Go on", ...Array(8).fill(callingUnoffered("fly", { to: "moon" })));
  expect(thread.statuses()).toEqual(["failed"]);
  // settleUnfinished gives this code when all the results it looks at are errors, with the first
  // one's text as the reason. A single success among them would make it no_progress.
  expect(thread.session().messages.at(-1)?.blocks?.at(-1)).toMatchObject({
    code: "calls_failed",
    reason: expect.stringContaining("Unknown tool: fly"),
  });
});
