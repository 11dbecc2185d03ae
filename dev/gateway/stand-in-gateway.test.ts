/*
 * Drives the gateway over real HTTP, with a new one on a free port for each test, so scripts and
 * recorded requests never carry over. The first test walks the practice partner through a tool
 * call and its result on three protocols. The others queue replies and look at what reaches the
 * client, or present a key the gateway doesn't know.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { practiceKey, type StandInGateway, startStandInGateway } from "./stand-in-gateway.ts";

let gateway: StandInGateway;
// The record of requests starts empty here, so an index such as `asked[1]` counts from the running
// test's own first request.
beforeEach(async () => {
  gateway = await startStandInGateway();
});
afterEach(() => gateway.close());

/**
 * The content type matters: the gateway parses a body only when its type mentions JSON, and
 * otherwise a model call would find no model in it.
 */
function post(path: string, body: object, key = practiceKey): Promise<Response> {
  const headers = { "content-type": "application/json", authorization: `Bearer ${key}` };
  return fetch(gateway.origin + path, { method: "POST", headers, body: JSON.stringify(body) });
}

const schema = { type: "object", properties: { path: { type: "string" } } };

// Each row is one protocol. `asked` opens the conversation, and `goOn` builds the next request
// from the first answer, handing back the call's own id so that the result can be matched to the
// call.
test.each([
  {
    path: "/v1/chat/completions",
    asked: {
      tools: [{ type: "function", function: { name: "read_file", parameters: schema } }],
      messages: [{ role: "user", content: "read a.md" }],
    },
    // biome-ignore lint/suspicious/noExplicitAny: the answer of a remote service.
    goOn: (answer: any) => ({
      messages: [
        { role: "user", content: "read a.md" },
        answer.choices[0].message,
        { role: "tool", tool_call_id: answer.choices[0].message.tool_calls[0].id, content: "Apples" },
      ],
    }),
  },
  {
    path: "/v1/responses",
    asked: {
      tools: [{ type: "function", name: "read_file", parameters: schema, strict: false }],
      input: [{ role: "user", content: [{ type: "input_text", text: "read a.md" }] }],
    },
    // biome-ignore lint/suspicious/noExplicitAny: the answer of a remote service.
    goOn: ({ output }: any) => ({
      input: [
        { role: "user", content: [{ type: "input_text", text: "read a.md" }] },
        ...output,
        { type: "function_call_output", call_id: output.at(-1).call_id, output: "Apples" },
      ],
    }),
  },
  {
    path: "/v1/messages",
    asked: {
      tools: [{ name: "read_file", input_schema: schema }],
      messages: [{ role: "user", content: "read a.md" }],
    },
    // biome-ignore lint/suspicious/noExplicitAny: the answer of a remote service.
    goOn: ({ content }: any) => ({
      messages: [
        { role: "user", content: "read a.md" },
        { role: "assistant", content },
        { role: "user", content: [{ type: "tool_result", tool_use_id: content.at(-1).id, content: "Apples" }] },
      ],
    }),
  },
])("$path: a plain wish becomes a tool call, and its result the answer", async ({ path, asked, goOn }) => {
  // Other tests write this name in lower case. The gateway must find the model in both spellings,
  // or it would answer 404.
  const model = "GPT-6.1-Sol";
  const first = await (await post(path, { model, ...asked })).json();
  // Matching the whole answer as text suits all three shapes, as long as the tool's name is
  // written before its input.
  expect(JSON.stringify(first)).toMatch(/"name":"read_file".*a\.md/);
  // The second request carries the tools and the whole conversation again, because the protocols
  // are used here without stored state.
  const second = await (await post(path, { model, tools: asked.tools, ...goOn(first) })).text();
  expect(second).toContain("Apples");
  expect(second).not.toContain("read_file");
});

test("answers as scripted, in order, and tells what it was asked", async () => {
  // The entry with a `status` is sent as it stands, while the one with `text` is written out in
  // the protocol's form. Each model call takes one entry from the front.
  gateway.scriptReplies({ status: 429, body: { error: { code: "busy" } } }, { text: ["Hel", "lo"] });
  const ask = { model: "gpt-6.1-sol", stream: true, messages: [] };
  expect((await post("/v1/chat/completions", ask)).status).toBe(429);
  const events = await (await post("/v1/chat/completions", ask)).text();
  // The stream opens with an empty content, which `\w+` skips because it needs at least one
  // character.
  expect([...events.matchAll(/"content":"(\w+)"/g)].map(([, piece]) => piece)).toEqual(["Hel", "lo"]);
  expect(gateway.asked[1]).toMatchObject({ method: "POST", path: "/v1/chat/completions", body: ask });
});

test("a connection breaks where the script says so", async () => {
  // The first reply breaks after the headers have arrived, so only reading the body fails. The
  // second breaks before there is a response, so `fetch` itself fails.
  gateway.scriptReplies({ text: "Hello", cut: true }, { status: 200, cut: true });
  const ask = { model: "gpt-6.1-sol", stream: true, messages: [] };
  const response = await post("/v1/chat/completions", ask);
  await expect(response.text()).rejects.toThrow();
  await expect(post("/v1/chat/completions", ask)).rejects.toThrow();
});

test("another key is refused everywhere", async () => {
  expect((await post("/v1/responses", { model: "gpt-6.1-sol" }, "sk-other")).status).toBe(401);
  // No key at all is refused like a wrong one.
  expect((await fetch(`${gateway.origin}/v1/models`)).status).toBe(401);
});
