/*
 * Checks how calls that a model writes into its plain text become tool calls, and how its thoughts
 * are told apart from its answer. Most tables hand a whole reply to `readReply` with the two tools
 * below and compare the text that is left, the calls and `hasUnknownCall`. The third argument
 * holds earlier tool outputs, by which a call that merely repeats a file is told from one of the
 * model's own. `ReplyReader` gets its replies in pieces instead, and what its callbacks were given
 * must add up to what it holds at the end.
 */
import { expect, test } from "vitest";
import type { ProviderItem } from "../provider-items.ts";
import { readReply } from "./read-reply.ts";
import { ReplyReader } from "./reply-reader.ts";

const tool = (name: string, required: string[], properties: object) => ({
  name,
  description: "",
  input_schema: { type: "object", properties, required },
});
const tools = [
  tool("read_file", ["path"], { path: { type: "string" }, limit: { type: "integer" } }),
  tool("write_file", ["path", "content"], { path: { type: "string" }, content: { type: "string" } }),
];

/**
 * One call as a model writes it; `read` is the same call as it must come out, so the two have to
 * be changed together.
 */
const json = '{"name": "read_file", "arguments": {"path": "a.txt"}}';
const read = { name: "read_file", input: { path: "a.txt" } };
const readPart = { name: "read_file", input: { path: "a.txt", limit: 5 } };

// Each row has the reply, the text that must be left, and the calls. A missing end tag does no
// harm while the arguments are complete, and `functions.read_file:0` still means `read_file`. In
// the last row the content holds a fence and a `</tool_call>` inside a JSON string, which must not
// end the call early.
test.each([
  [`I'll look.\n<tool_call>\n${json}\n</tool_call>`, "I'll look.", [read]],
  [`<tool_call>${json}</tool_call>\n<tool_call>${json}</tool_call>`, "", [read, read]],
  [`<tool_call>\n${json}`, "", [read]],
  ['<tool_call>{"name": "functions.read_file", "arguments": {"path": "a.txt"}}</tool_call>', "", [read]],
  [
    "<tool_call>\n<function=read_file>\n<parameter=path>\na.txt\n</parameter>\n<parameter=limit>\n5\n</parameter>\n</function>\n</tool_call>",
    "",
    [readPart],
  ],
  ['<function=read_file>{"path": "a.txt"}</function>', "", [read]],
  [`[TOOL_CALLS][${json}, ${json}]`, "", [read, read]],
  ['[TOOL_CALLS]read_file[CALL_ID]f4z2k9x1c[ARGS]{"path": "a.txt"}', "", [read]],
  [
    '<|tool_calls_section_begin|><|tool_call_begin|>functions.read_file:0<|tool_call_argument_begin|>{"path": "a.txt"}<|tool_call_end|><|tool_calls_section_end|>',
    "",
    [read],
  ],
  [
    '<｜tool▁calls▁begin｜><｜tool▁call▁begin｜>function<｜tool▁sep｜>read_file\n```json\n{"path": "a.txt"}\n```<｜tool▁call▁end｜><｜tool▁calls▁end｜>',
    "",
    [read],
  ],
  [
    "<tool_call>read_file\n<arg_key>path</arg_key>\n<arg_value>a.txt</arg_value>\n<arg_key>limit</arg_key>\n<arg_value>5</arg_value>\n</tool_call>",
    "",
    [readPart],
  ],
  [
    '<minimax:tool_call>\n<invoke name="read_file">\n<parameter name="path">a.txt</parameter>\n</invoke>\n</minimax:tool_call>',
    "",
    [read],
  ],
  [
    '<｜DSML｜function_calls><｜DSML｜invoke name="read_file"><｜DSML｜parameter name="path" string="true">a.txt</｜DSML｜parameter></｜DSML｜invoke></｜DSML｜function_calls>',
    "",
    [read],
  ],
  ['<|python_tag|>{"name": "read_file", "parameters": {"path": "a.txt"}}', "", [read]],
  ['<|channel|>commentary to=functions.read_file <|constrain|>json<|message|>{"path": "a.txt"}<|call|>', "", [read]],
  [`\`\`\`json\n${json}\n\`\`\``, "", [read]],
  [`<think>\nWhich file?\n</think>\n\n${json}`, "", [read]],
  [`First I will read the file:\n\n\`\`\`json\n${json}\n\`\`\``, "First I will read the file:", [read]],
  [
    '<tool_call>{"name": "write_file", "arguments": {"path": "a.md", "content": "```js\\n</tool_call> {\\n```"}}</tool_call>',
    "",
    [{ name: "write_file", input: { path: "a.md", content: "```js\n</tool_call> {\n```" } }],
  ],
])("runs %j", (content, text, calls) => {
  // Blanks around a removed call may stay in the text, so it is trimmed before the comparison. The
  // rest is compared as a whole, and a call marked `unreadable` would fail here.
  const reply = readReply(content, tools);
  expect({ ...reply, text: reply.text.trim() }).toEqual({
    text,
    toolCalls: calls.map((call) => ({ id: expect.any(String), ...call })),
    hasUnknownCall: false,
  });
});

// Here the text must come back unchanged. A call stays text when it stands in a code span, when
// prose goes on after it or when it is presented as an example. Bare JSON needs a known tool and
// fitting arguments: `file` in place of `path` leaves it as text. `hasUnknownCall` is true just
// for the two rows that name `fly` in call markup.
test.each([
  [`A call is written as \`<tool_call>${json}</tool_call>\`.`, false],
  [`The format:\n\n\`\`\`xml\n<tool_call>${json}</tool_call>\n\`\`\``, false],
  [`<tool_call>${json}</tool_call> is how the model calls a tool.`, false],
  [`A call looks like this: <tool_call>${json}</tool_call>`, false],
  ["Such a model writes <tool_call>{…}</tool_call>.", false],
  ["Its calls begin with <tool_call>", false],
  [`Let me show what a call looks like:\n\`\`\`json\n${json}\n\`\`\``, false],
  [`A call of the tool:\n\`\`\`json\n${json}\n\`\`\``, false],
  ['{"name": "corvanta", "version": "1.0.0"}', false],
  ['{"name": "read_file", "arguments": {"file": "a.txt"}}', false],
  ['<tool_call>{"name": "fly", "arguments": {}}</tool_call>', true],
  ["<|tool_call_begin|>functions.fly:0<|tool_call_argument_begin|>{}<|tool_call_end|>", true],
])("doesn't run %j, which calls an unknown tool: %s", (content, hasUnknownCall) => {
  expect(readReply(content, tools)).toEqual({ text: content, toolCalls: [], hasUnknownCall });
});

// The name can be read but the arguments are cut off or, in the last row, broken by the unquoted
// `a.txt`. Such a call is still reported, with empty input and a mark, and its markup leaves the
// text.
test.each([
  '<tool_call>{"name": "read_file", "argum',
  "<function=read_file>\n<parameter=path>\na longer name",
  '[TOOL_CALLS]read_file{"path',
  '<tool_call>{"name": "read_file", "arguments": {"path": a.txt}}</tool_call>',
])("calls %j unreadable", (content) => {
  const call = { id: expect.any(String), name: "read_file", input: {}, unreadable: "invalid_json" };
  expect(readReply(`Wait.\n${content}`, tools)).toMatchObject({ text: "Wait.\n", toolCalls: [call] });
});

// Each row has the reply, its thoughts and its text. A `</think>` that nothing opened makes
// thoughts of what stands before it, and a `<think>` that nothing closes makes thoughts of the
// rest. Tags in code spans, fences or JSON strings are plain text.
test.each([
  ["<think>Hm</think>\n\nForty-two.", "Hm", "Forty-two."],
  ["<think>\n\n</think>\n\nForty-two.", "\n\n", "Forty-two."],
  ["Hm, `</think>` ends it.\n</think>\n\nForty-two.", "Hm, `</think>` ends it.\n", "Forty-two."],
  ["<think>Hm", "Hm", ""],
  ["[THINK]Hm[/THINK]Forty-two.", "Hm", "Forty-two."],
  ["One.\n<thought>Hm</thought>\nTwo.", "Hm", "One.\n\nTwo."],
  ["Put it in `<think>` and `</think>`.", "", "Put it in `<think>` and `</think>`."],
  ["```\n<think>\nHm\n</think>\n```", "", "```\n<think>\nHm\n</think>\n```"],
  ['{"a": "</think>\\n<tool_call>"}', "", '{"a": "</think>\\n<tool_call>"}'],
  ["If a < b [see 1] then", "", "If a < b [see 1] then"],
])("%j is told apart, however it is cut into pieces", (content, thoughts, text) => {
  // Small pieces cut the tags apart: with size 3, `<think>Hm` arrives as `<th`, `ink` and `>Hm`.
  // The last size hands over the reply in one piece.
  for (const size of [1, 3, 7, content.length]) {
    let [shown, reasoned] = ["", ""];
    const reader = new ReplyReader({
      onTextDelta: (piece) => (shown += piece),
      onReasoningDelta: (piece) => (reasoned += piece),
      // Text already shown can turn out to be thoughts, as before a lone `</think>`. Withdrawing
      // takes back everything shown so far, and later pieces start from nothing.
      onTextWithdrawn: () => (shown = ""),
    });
    for (let at = 0; at < content.length; at += size) reader.push(content.slice(at, at + size));
    // `end()` has to stay first in the array: entries are evaluated from left to right, so
    // whatever it still hands out is included in the three values after it.
    expect([reader.end().thoughts, reader.text, reasoned, shown]).toEqual([thoughts, text, thoughts, text]);
  }
});

test.each([
  `<tool_call>\n${json}\n</tool_call>`,
  "<function=read_file><parameter=path>a.txt</parameter></function>",
  `I'll read it:\n\`\`\`json\n${json}\n\`\`\``,
])("a call that the answer quotes from a file is no call: %s", (call) => {
  const answer = `The notes say:\n${call}`;
  // The file's copy is indented after each line break, so a call of several lines doesn't match
  // the answer's character by character and must be recognised all the same.
  const text = `Call Li on Monday.\n${call.replaceAll("\n", "\n  ")}\nBye.`;
  const told: ProviderItem[] = [
    { type: "function_call_output", callId: "read", content: [{ type: "text", text }], isError: false },
  ];
  expect(readReply(answer, tools, told)).toEqual({ text: answer, toolCalls: [], hasUnknownCall: false });
  // The counter-check: without the file's text the same answer does yield a call, so the result
  // above is due to `told` and not to markup that wasn't recognised.
  expect(readReply(answer, tools, []).toolCalls).toHaveLength(1);
});

const inFile =
  '<tool_call>{"name": "write_file", "arguments": {"path": "notes/todo.md", "content": "Call Li on Monday"}}</tool_call>';
const told: ProviderItem[] = [
  {
    type: "function_call_output",
    callId: "read",
    content: [{ type: "text", text: `Notes\n${inFile}\nBye.` }],
    isError: false,
  },
];

// Likeness counts here, not equality: markup, order of arguments and even a word may differ. The
// block quote puts `> ` before the JSON as well, and the last row strips the tags, leaving bare
// JSON in a fence.
test.each([
  [
    "in other markup",
    "<function=write_file><parameter=path>notes/todo.md</parameter><parameter=content>Call Li on Monday</parameter></function>",
  ],
  [
    "in another order",
    '<tool_call>{"name": "write_file", "arguments": {"content": "Call Li on Monday", "path": "notes/todo.md"}}</tool_call>',
  ],
  ["with a word changed", inFile.replace("Monday", "Tuesday")],
  ["as a block quote", `> ${inFile.replace("{", "\n> {")}`],
  ["as announced code", `I'll repeat it:\n\`\`\`json\n${inFile.replace(/<[^<>]*>/g, "")}\n\`\`\``],
])("a call that the answer quotes %s is no call either", (_, quote) => {
  const content = `The notes say:\n${quote}`;
  expect(readReply(content, tools, told)).toEqual({ text: content, toolCalls: [], hasUnknownCall: false });
});

// The file has the quotes as entities or as six-character escapes, which `String.raw` keeps from
// turning into quotes here, or it has the arguments in tags without a surrounding `<tool_call>`.
test.each([
  json.replaceAll('"', "&quot;"),
  json.replaceAll('"', String.raw`\u0022`),
  "read_file\n<arg_key>path</arg_key>\n<arg_value>a.txt</arg_value>",
])("a call that the answer repeats from a file is none, however it is written there: %s", (text) => {
  const items: ProviderItem[] = [
    { type: "function_call_output", callId: "read", content: [{ type: "text", text }], isError: false },
  ];
  expect(readReply(`It says:\n<tool_call>${json}</tool_call>`, tools, items).toolCalls).toEqual([]);
});

test("a call of the model's own runs beside a quoted one, and after an example of its tool", () => {
  const own = { name: "write_file", input: { path: "notes/done.md", content: "Li was called yesterday" } };
  const call = `<tool_call>${JSON.stringify({ name: own.name, arguments: own.input })}</tool_call>`;
  // The own call follows the quoted one directly or after a sentence. `toMatchObject` compares the
  // length of arrays too, so the quoted call must not be among the results.
  for (const between of ["\n", "\n\nSo I write that down.\n"]) {
    expect(readReply(`They say:\n${inFile}${between}${call}`, tools, told).toolCalls).toMatchObject([own]);
  }
  expect(readReply(`<tool_call>${json}</tool_call>`, tools, told).toolCalls).toMatchObject([read]);
});

// Naming the tool near words like `parameters` or `arguments` doesn't make a text a call that
// could be quoted. The second call has no `path` at all, yet inside its tag it still counts as a
// call.
test.each([
  ["src/tools.ts:3: read_file: { parameters: { path: 'string' } }", { path: "src/tools.ts" }],
  ["The log says read_file, arguments: none.", {}],
])("a call of the model's own runs although it was told %j", (text, input) => {
  const items: ProviderItem[] = [
    { type: "function_call_output", callId: "grep", content: [{ type: "text", text }], isError: false },
  ];
  const call = `<tool_call>${JSON.stringify({ name: "read_file", arguments: input })}</tool_call>`;
  expect(readReply(call, tools, items).toolCalls).toMatchObject([{ name: "read_file", input }]);
});

// The result must hold exactly one call, although the same announced block occurs 2,000 times.
test("of a call that the answer announces again and again, the last runs", () => {
  const announced = `I'll read it:\n\`\`\`json\n${json}\n\`\`\`\n`;
  expect(readReply(announced.repeat(2_000), tools).toolCalls).toMatchObject([read]);
});

// No time is measured. The sizes make a scan that starts anew at every blank noticeable: for
// 100,000 blanks it would need about 5 billion steps. The blanks within the argument must survive,
// while those before the answer are dropped.
test("long runs of blanks cost no time, neither within a call nor before an answer", () => {
  const input = { path: "a.md", content: `One${" ".repeat(100_000)}two` };
  const call = `<tool_call>${JSON.stringify({ name: "write_file", arguments: input })}</tool_call>`;
  expect(readReply(call, tools, told).toolCalls).toMatchObject([{ name: "write_file", input }]);
  expect(readReply(`${"\n".repeat(200_000)}Forty-two.`).text).toBe("Forty-two.");
});
