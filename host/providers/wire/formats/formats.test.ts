/*
 * Checks what each protocol sends for the same neutral history, mostly through
 * formatProviderRequest, and then the bodies built around such messages. Small helpers make the
 * history items, and one shared conversation runs through the chat, Responses and Anthropic
 * formatters, so that their differences show side by side: where images go, what happens to
 * reasoning, and which neighbours are merged. Later tests use short histories of their own for
 * single rules, such as the alternation of roles, signatures and call ids.
 */
import { expect, test } from "vitest";
import { type ProviderItem, userTextItem } from "../provider-items.ts";
import { buildAnthropicRequestBody } from "./anthropic-format.ts";
import { buildChatRequestBody } from "./chat-format.ts";
import { formatProviderRequest } from "./format-request.ts";
import { buildResponsesRequestBody } from "./responses-format.ts";

const text = (words: string) => ({ type: "text" as const, text: words });
const image = (data: string) => ({
  type: "image" as const,
  dataUrl: `data:image/png;base64,${data}`,
  width: 1,
  height: 1,
});
/**
 * Calls differ in nothing but their id, so the expected values need only that.
 */
const call = (callId: string): ProviderItem => ({
  type: "function_call",
  callId,
  name: "view",
  arguments: { path: "a" },
});
const output = (callId: string, ...content: (ReturnType<typeof text> | ReturnType<typeof image>)[]): ProviderItem => ({
  type: "function_call_output",
  callId,
  content,
  isError: false,
});
/**
 * The content carries neither mark of chat reasoning, so the Responses input accepts it as
 * encrypted reasoning, and the model name alone decides whether it is sent.
 */
const reasoning = (model: string): ProviderItem => ({
  type: "reasoning",
  encryptedContent: `thoughts of ${model}`,
  model,
});

/** A turn whose two tool calls both return an image, with reasoning of two models in between. */
const conversation: ProviderItem[] = [
  { type: "message", role: "user", content: [text("Compare"), image("U")] },
  { type: "message", role: "assistant", content: [text("I look at both.")] },
  call("1"),
  call("2"),
  output("1", text("first"), image("A")),
  reasoning("m"),
  output("2", text("second"), image("B")),
  reasoning("other"),
  { type: "message", role: "assistant", content: [text(" ")] },
  { type: "message", role: "user", content: [text("And?"), text("Well?")] },
];
const tools = [{ name: "view", description: "Shows a file.", input_schema: { type: "object" } }];
/**
 * The line that introduces the images of a call in the chat and in the Responses input, where they
 * stand in a user message instead of in the result.
 */
const followUp = (callId: string) => `Images returned by tool call ${callId}:`;

// No model is given and reasoning is left out, so both outputs stand together. The blank assistant
// message is dropped too, which makes the user message with the images and the user's last one
// neighbours. They merge into one, with the acknowledgement between it and the results. "And?"
// keeps its own part because an image comes before it, not a text.
test("the chat keeps a run of tool outputs together and shows their images after it", () => {
  const { messages } = formatProviderRequest("chat", "Be brief.", conversation);
  const toolCall = (id: string) => ({ id, type: "function", function: { name: "view", arguments: '{"path":"a"}' } });
  const shown = (data: string) => ({ type: "image_url", image_url: { url: `data:image/png;base64,${data}` } });
  expect(messages).toEqual([
    { role: "system", content: "Be brief." },
    { role: "user", content: [text("Compare"), shown("U")] },
    { role: "assistant", content: "I look at both.", tool_calls: [toolCall("1"), toolCall("2")] },
    { role: "tool", tool_call_id: "1", content: "first" },
    { role: "tool", tool_call_id: "2", content: "second" },
    { role: "assistant", content: "(Tool results received.)" },
    {
      role: "user",
      content: [text(followUp("1")), shown("A"), text(followUp("2")), shown("B"), text("And?"), text("Well?")],
    },
  ]);
  // A history cut so that it begins with a call gets an opening user message, and the assistant
  // message has null content because nothing was said.
  expect(formatProviderRequest("chat", "", [call("1")]).messages).toEqual([
    { role: "system", content: "" },
    { role: "user", content: "(Earlier messages are left out.)" },
    { role: "assistant", content: null, tool_calls: [toolCall("1")] },
  ]);
});

const said = (role: "user" | "assistant", words: string): ProviderItem => ({
  type: "message",
  role,
  content: [text(words)],
});
/**
 * Marked as a note of the host, which may be written into a tool result; a message from said has
 * no such mark.
 */
const note = (words: string): ProviderItem => ({ ...userTextItem(words), isNote: true });
const round = [call("1"), output("1", text("result"))];

// Each row holds a name, the items after an opening "go" of the user, and the expected lines. In
// the first row the note merges with "go". In the last one, note "a" and the user's "b" become one
// message that no longer counts as a note, so both follow the acknowledgement and neither enters
// the result.
test.each<[string, ProviderItem[], string[]]>([
  [
    "neighbours are merged",
    [note("a"), said("assistant", "b"), said("assistant", "c")],
    ["user go a", "assistant b c"],
  ],
  ["a note joins the result before it", [...round, note("a"), note("b")], ["user go", "assistant", "tool result a b"]],
  [
    "the user's words never join a result",
    [...round, note("a"), said("user", "b")],
    ["user go", "assistant", "tool result", "assistant (Tool results received.)", "user a b"],
  ],
])("in a chat %s", (_, items, expected) => {
  const { messages } = formatProviderRequest("chat", "", [said("user", "go"), ...items]);
  // Runs of white space shrink to one space, so the rows don't depend on the breaks between merged
  // texts. Null content leaves just the role.
  const lines = messages.map(({ role, content }) => `${role} ${content ?? ""}`.replace(/\s+/g, " ").trim());
  // The first line is the system message, which is the same for each row.
  expect(lines.slice(1)).toEqual(expected);
});

// The history has two rounds without signatures, with a user message between them. Only the second
// belongs to the running turn, so one match is expected for Gemini and null, which is what match
// gives without a hit, for the other model.
test("Gemini 3 gets the waiver for a round of the running turn that has no signature, and other models don't", () => {
  const waivers = (model: string) =>
    JSON.stringify(formatProviderRequest("chat", "", [...round, said("user", "go"), ...round], model)).match(
      /skip_thought/g,
    );
  expect([waivers("gemini-3.7-flash"), waivers("qwen3")]).toEqual([["skip_thought"], null]);
});

// The model is "m", so the reasoning of "other" is missing from the input. The reasoning of "m"
// stands between the two outputs and ends the first run, which is why image A comes before it and
// image B after the second output. In the chat both images wait for the end.
test("the Responses input holds the model's own reasoning, which ends a run of tool outputs", () => {
  const { input } = formatProviderRequest("responses", "Be brief.", conversation, "m");
  const functionCall = { type: "function_call", name: "view", arguments: '{"path":"a"}' };
  const shown = (callId: string, data: string) => ({
    role: "user",
    content: [
      { type: "input_text", text: followUp(callId) },
      { type: "input_image", image_url: `data:image/png;base64,${data}` },
    ],
  });
  // Leaves out the opening user message, which is not the point here.
  expect(input.slice(1)).toEqual([
    { role: "assistant", content: "I look at both." },
    { ...functionCall, call_id: "1" },
    { ...functionCall, call_id: "2" },
    { type: "function_call_output", call_id: "1", output: "first" },
    shown("1", "A"),
    { type: "reasoning", summary: [], encrypted_content: "thoughts of m" },
    { type: "function_call_output", call_id: "2", output: "second" },
    shown("2", "B"),
    {
      role: "user",
      content: [
        { type: "input_text", text: "And?" },
        { type: "input_text", text: "Well?" },
      ],
    },
  ]);
});

// The images stay inside their results. The reasoning between the outputs doesn't part them, so
// both results share one user message, while the user's next words get a message of their own
// although the role is the same.
test("Anthropic messages hold calls and results as blocks, images among them", () => {
  const { messages } = formatProviderRequest("anthropic", "Be brief.", conversation);
  const block = (data: string) => ({ type: "image", source: { type: "base64", media_type: "image/png", data } });
  const use = (id: string) => ({ type: "tool_use", id, name: "view", input: { path: "a" } });
  const result = (id: string, words: string, data: string) => ({
    type: "tool_result",
    tool_use_id: id,
    content: [text(words), block(data)],
    is_error: false,
  });
  expect(messages).toEqual([
    { role: "user", content: [text("Compare"), block("U")] },
    { role: "assistant", content: [text("I look at both."), use("1"), use("2")] },
    { role: "user", content: [result("1", "first", "A"), result("2", "second", "B")] },
    { role: "user", content: [text("And?"), text("Well?")] },
  ]);
});

// The first result has blank text and an image, so its list holds the image alone. The second has
// neither text nor an image and is no error, so its content is the empty string.
test("an Anthropic tool result follows an ordinary message in one of its own and has no blank text", () => {
  const { messages } = formatProviderRequest("anthropic", "", [
    { type: "message", role: "user", content: [text("Go on")] },
    output("1", text(""), image("A")),
    output("2", text("")),
  ]);
  expect(messages).toHaveLength(2);
  expect(messages[1]?.content).toMatchObject([{ content: [{ type: "image" }] }, { content: "" }]);
});

test("an Anthropic body marks exactly its system text and its last block for the cache", () => {
  const { messages } = formatProviderRequest("anthropic", "", conversation);
  const request = { model: "m", maxOutputTokens: 700, messages, instructions: "Be brief.", toolDefinitions: tools };
  const cached = buildAnthropicRequestBody({ ...request, cacheControl: true, forceToolName: "view" });
  // Counts the marks in the whole body, so a third one anywhere, for instance on a tool, would
  // fail the test.
  expect(JSON.stringify(cached).match(/cache_control/g)).toHaveLength(2);
  expect(cached).toMatchObject({
    max_tokens: 700,
    system: [{ type: "text", text: "Be brief.", cache_control: { type: "ephemeral" } }],
    tools,
    tool_choice: { type: "tool", name: "view" },
  });
  expect(cached.messages.at(-1)?.content.at(-1)).toEqual({ ...text("Well?"), cache_control: { type: "ephemeral" } });
  // The messages passed in must stay unmarked, as the same list is used again for the next body.
  expect(JSON.stringify(messages)).not.toContain("cache_control");

  // Empty instructions leave out the system member, and forcing a tool that isn't among the
  // definitions leaves out the tool choice.
  const plain = buildAnthropicRequestBody({ ...request, instructions: "", forceToolName: "other" });
  expect(Object.keys(plain)).toEqual(["model", "max_tokens", "messages", "tools"]);
});

// The name in capitals still matches the rule that turns thinking off. The second body keeps that
// model but changes the provider kind, and the member is gone, so both conditions count. The
// forced tool is not defined, so the choice falls back to "auto".
test("a chat body has only the members that were asked for", () => {
  const request = { model: "GLM-5.1", messages: [], providerKind: "glm" };
  expect(buildChatRequestBody(request)).toEqual({ model: "GLM-5.1", messages: [], thinking: { type: "disabled" } });
  const whole = buildChatRequestBody({
    ...request,
    providerKind: "qwen",
    reasoningEffort: "low",
    maxOutputTokens: 5,
    stream: true,
    toolDefinitions: tools,
    forceToolName: "other",
  });
  // Comparing the text rather than the object also fixes the order of the members and shows that
  // none is present as undefined.
  expect(JSON.stringify(whole)).toBe(
    '{"model":"GLM-5.1","messages":[],"reasoning_effort":"low","max_tokens":5,"stream":true,"tools":[{"type":"function",' +
      '"function":{"name":"view","description":"Shows a file.","parameters":{"type":"object"}}}],"tool_choice":"auto"}',
  );
});

// A missing setting and an empty effort both leave reasoning out of the body. A chosen effort is
// passed on, and the default mode asks for "high".
test.each([
  [undefined, undefined],
  [{ mode: "option" as const, effort: "" }, undefined],
  [
    { mode: "option" as const, effort: "low" },
    { effort: "low", summary: "detailed" },
  ],
  [{ mode: "default" as const }, { effort: "high", summary: "detailed" }],
])("a Responses body with the reasoning setting %j asks for %j", (reasoning, expected) => {
  const body = buildResponsesRequestBody({
    model: "m",
    input: [],
    reasoning,
    toolDefinitions: tools,
    forceToolName: "view",
  });
  // The forced tool's name stands directly in the choice here, not inside a function member as in
  // the chat.
  expect(body).toMatchObject({ store: false, tool_choice: { type: "function", name: "view" } });
  expect(body.reasoning).toEqual(expected);
});

// "toolu_01A" has nine characters, but the underscore isn't allowed, so it gets a new id.
// "D681PevKs" already fits and stays.
test("a Mistral model gets ids of nine letters and digits, and keeps its own", () => {
  const items = ["toolu_01A", "D681PevKs"].flatMap((callId): ProviderItem[] => [
    { type: "function_call", callId, name: "view", arguments: {} },
    output(callId, text("")),
  ]);
  const sent = JSON.stringify(formatProviderRequest("chat", "", items, "devstral-small-2507"));
  // The pattern finds both the id of a call and the tool_call_id of a result, so the list runs
  // call, result, call, result. Comparing the second entry with the first proves that a changed id
  // still pairs them.
  const ids = [...sent.matchAll(/id":"(.*?)"/g)].map(([, id]) => id);
  expect(ids).toEqual([expect.stringMatching(/^[a-z\d]{9}$/), ids[0], "D681PevKs", "D681PevKs"]);
});
