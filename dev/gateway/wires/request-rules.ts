// What real model servers refuse. The gateway holds every model call to all of it, so any test finds a bad request.
import type { GatewayModel } from "../account-book.ts";
import { type Answer, refusal } from "../answer.ts";
import { listOf, type ModelReply, type ModelRequest } from "../model-call.ts";
import { signsItsCalls, thoughtSignature } from "./thought-signatures.ts";

type Json = Record<string, unknown>;

/** Returns the server's complaint, if it has one. */
type Rule = (body: Json, request: ModelRequest) => string | undefined;

const rulesByPath: Readonly<Record<string, readonly Rule[]>> = {
  "/v1/chat/completions": [pairedCalls, alternatingRoles, noPrefill, returnedSignatures],
  "/v1/responses": [pairedCalls, statedStrictness],
  "/v1/messages": [pairedCalls, noPrefill],
};

export function refusalOfRequest(
  path: string,
  body: Json,
  request: ModelRequest,
  model: GatewayModel,
): Answer | undefined {
  for (const rule of rulesByPath[path] ?? []) {
    const complaint = rule(body, request);
    if (complaint) return refusal(400, "invalid_request_error", complaint);
  }
  const { context_window: window = Infinity } = model;
  const tokens = Math.ceil(textLength(body) / 4);
  if (tokens <= window) return undefined;
  const complaint = `This model's maximum context length is ${window} tokens. However, your request has ${tokens} tokens.`;
  return refusal(400, "context_length_exceeded", complaint);
}

/** A real model can't know a tool that it isn't offered, so a script that calls one would prove nothing. */
export function refusalOfReply({ toolCalls = [] }: ModelReply, { tools }: ModelRequest): Answer | undefined {
  const call = toolCalls.find(({ name, unoffered }) => !unoffered && !tools.some((tool) => tool.name === name));
  if (!call) return undefined;
  const complaint = `The script calls ${call.name}, which the request doesn't offer. Offer the tool, or mark the call "unoffered".`;
  return refusal(400, "tool_not_offered", complaint);
}

/** Each call has an id of its own, and one result before anybody speaks again. */
function pairedCalls(_: Json, { turns }: ModelRequest): string | undefined {
  const used = new Set<string>();
  const open = new Set<string>();
  for (const turn of turns) {
    if (turn.kind === "call") {
      if (used.has(turn.id)) return `Tool call ids must be unique: ${turn.id}`;
      used.add(turn.id);
      open.add(turn.id);
    } else if (turn.kind === "result") {
      if (!open.delete(turn.callId)) return `No open tool call found for the result of ${turn.callId}.`;
    } else if (open.size > 0) break;
  }
  return open.size > 0 ? `No result found for tool call ${[...open].join(", ")}.` : undefined;
}

const mayFollow: Readonly<Record<string, readonly unknown[]>> = {
  start: ["system", "user"],
  system: ["user"],
  user: ["assistant"],
  assistant: ["user", "tool"],
  tool: ["tool", "assistant"],
};

/** As in Mistral's chat templates. */
function alternatingRoles({ messages }: Json): string | undefined {
  let previous = "start";
  for (const { role } of listOf(messages)) {
    if (!mayFollow[previous]?.includes(role)) return `Unexpected role '${role}' after role '${previous}'.`;
    previous = String(role);
  }
  return undefined;
}

function noPrefill({ messages }: Json): string | undefined {
  return listOf(messages).at(-1)?.role === "assistant" ? "The last message must not be the assistant's." : undefined;
}

/** As Gemini 3 does, for the rounds since the last user message. */
function returnedSignatures({ messages }: Json, { model }: ModelRequest): string | undefined {
  if (!signsItsCalls(model)) return undefined;
  const all = listOf(messages);
  for (const message of all.slice(all.findLastIndex(({ role }) => role === "user") + 1)) {
    const [first] = listOf(message.tool_calls);
    if (!first) continue;
    const name = String((first.function as Json).name);
    const signature = (first.extra_content as { google?: Json } | undefined)?.google?.thought_signature;
    if (signature !== thoughtSignature(name) && signature !== "skip_thought_signature_validator") {
      return `Function call ${name} is missing a thought_signature.`;
    }
  }
  return undefined;
}

/** The protocol's schema requires the member. Servers that let it pass take it as true. */
function statedStrictness({ tools }: Json): string | undefined {
  const index = listOf(tools).findIndex(({ type, strict }) => type === "function" && strict === undefined);
  return index < 0 ? undefined : `Missing required parameter: 'tools[${index}].strict'.`;
}

/** Of all texts in a request. Images and encrypted reasoning don't cost by their length, and are left out. */
function textLength(value: unknown): number {
  if (typeof value === "string") return value.startsWith("data:") ? 0 : value.length;
  if (typeof value !== "object" || value === null || (value as Json).type === "base64") return 0;
  return Object.entries(value).reduce(
    (sum, [key, member]) => sum + (key === "encrypted_content" ? 0 : textLength(member)),
    0,
  );
}
