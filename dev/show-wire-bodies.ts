// Prints what one conversation with a tool call looks like on each of the three model protocols, as a server gets it.
import { requestAnthropic } from "../host/providers/transport/anthropic-transport.ts";
import { requestOpenAICompatible } from "../host/providers/transport/openai-call.ts";
import { buildRequestAssembly } from "../host/providers/wire/assembly/request-assembly.ts";
import { practiceKey, startStandInGateway } from "./gateway/stand-in-gateway.ts";

/**
 * The gateway has to run before the provider is put together, because its origin becomes the
 * baseUrl.
 */
const gateway = await startStandInGateway();
const provider = {
  id: "provider-practice",
  kind: "openai-compatible",
  name: "Practice",
  baseUrl: gateway.origin,
  apiKey: practiceKey,
  model: "gpt-6.1-sol",
  enabled: true,
};
const toolDefinitions = [
  {
    name: "read_file",
    description: "Reads a text file of the workspace.",
    input_schema: { type: "object", properties: { path: { type: "string" } }, required: ["path"] },
  },
];
/**
 * The call and its result share the id "call-1", which ties them together. The bodies therefore
 * show an assistant's turn and a tool's result besides the question.
 */
const assembly = buildRequestAssembly("What does README.md say?", "/projects/notes", null, {
  toolContinuation: {
    previousAssistantContent: "I'll read it.",
    previousToolCalls: [{ id: "call-1", name: "read_file", input: { path: "README.md" } }],
    toolResults: [{ tool_use_id: "call-1", content: "# Notes" }],
  },
});

// Each request is awaited before the next, so gateway.asked lists them in this order: Anthropic,
// OpenAI-compatible without options, then "responses".
await requestAnthropic(provider, assembly, { toolDefinitions });
await requestOpenAICompatible(provider, assembly, toolDefinitions);
await requestOpenAICompatible(provider, assembly, toolDefinitions, { openaiWire: "responses" });
for (const { method, path, body } of gateway.asked)
  console.log(`${method} ${path}\n${JSON.stringify(body, null, 2)}\n`);
// A listening server keeps a Node process alive, so the script ends only after this.
await gateway.close();
