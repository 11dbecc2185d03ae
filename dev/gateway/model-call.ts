// What a model is asked and answers, whatever protocol carries it.
import type { Answer, Delivery } from "./answer.ts";

export type Turn =
  | { kind: "message"; role: "user" | "assistant"; text: string }
  | { kind: "call"; id: string; name: string; input: Record<string, unknown> }
  | { kind: "result"; callId: string; text: string };

export interface OfferedTool {
  name: string;
  /** The names of the arguments that the tool takes. */
  takes: string[];
}

export interface ModelRequest {
  model: string;
  stream: boolean;
  turns: Turn[];
  tools: OfferedTool[];
}

export interface ModelReply extends Delivery {
  /** A list is streamed in exactly these pieces. */
  text?: string | readonly string[];
  reasoning?: string | readonly string[];
  toolCalls?: readonly ScriptedCall[];
  /** The output limit ends the reply, inside its last call if it has one. */
  atLimit?: boolean;
  /** The stream closes in order, but without its finishing event. */
  unfinished?: boolean;
}

export interface ScriptedCall {
  name: string;
  input: Record<string, unknown>;
  id?: string;
  /** Sent in place of the JSON of `input`, for a model that writes broken arguments. */
  rawArguments?: string;
  /** The model makes the call although the request doesn't offer the tool. Without this the gateway refuses. */
  unoffered?: boolean;
}

/** A reply ready to be written: everything in pieces, every call with its id. */
export interface WrittenReply {
  id: string;
  text: string[];
  reasoning: string[];
  toolCalls: { id: string; name: string; arguments: string[] }[];
  atLimit: boolean;
  unfinished: boolean;
  promptTokens: number;
  completionTokens: number;
}

/** A model protocol. */
export interface Wire {
  read(body: Record<string, unknown>): ModelRequest;
  write(reply: WrittenReply, request: ModelRequest): Answer;
}

export function writeOut(reply: ModelReply, id: string, promptTokens: number): WrittenReply {
  const { atLimit = false, unfinished = false, toolCalls: calls = [] } = reply;
  const argumentsOf = (call: ScriptedCall) =>
    call.rawArguments ?? JSON.stringify(call.input).slice(0, atLimit && call === calls.at(-1) ? -2 : undefined);
  const toolCalls = calls.map((call, index) => ({
    id: call.id ?? `call-${id}-${index}`,
    name: call.name,
    arguments: inPieces(argumentsOf(call)),
  }));
  const text = inPieces(reply.text ?? "");
  const reasoning = inPieces(reply.reasoning ?? "");
  const written = [...text, ...reasoning, ...toolCalls.flatMap((call) => call.arguments)].join("");
  return {
    id,
    text,
    reasoning,
    toolCalls,
    atLimit,
    unfinished,
    promptTokens,
    completionTokens: Math.ceil(written.length / 4),
  };
}

function inPieces(text: string | readonly string[]): string[] {
  return typeof text === "string" ? (text.match(/.{1,12}/gsu) ?? []) : [...text];
}

type Json = Record<string, unknown>;

export const listOf = (value: unknown): Json[] => (Array.isArray(value) ? value : []);

/** The text of a message's content, which is one text or a list of parts. */
export function textOf(content: unknown): string {
  if (typeof content === "string") return content;
  return listOf(content)
    .map((part) => part.text)
    .filter((text) => typeof text === "string")
    .join("\n");
}

export function offeredTool(name: unknown, schema: unknown): OfferedTool {
  const { properties = {} } = (schema ?? {}) as { properties?: Json };
  return { name: String(name), takes: Object.keys(properties) };
}

export function parsedInput(text: unknown): Json {
  return JSON.parse(typeof text === "string" && text ? text : "{}") as Json;
}
