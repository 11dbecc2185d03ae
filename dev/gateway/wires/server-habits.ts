// How common model servers behave beside their protocol, by name, so that a test can play each of them.
import { type Answer, refusal } from "../answer.ts";
import type { ModelReply, ModelRequest, ScriptedCall, WrittenReply } from "../model-call.ts";

type Json = Record<string, unknown>;

export interface ServerHabit {
  /** Its answer in place of the model's, by the number of the call since it has the habit. */
  refuse?(request: ModelRequest, body: Json, call: number): Answer | undefined;
  /** What it makes of the model's reply. */
  rewrite?(reply: ModelReply): ModelReply;
  /** It streams where one JSON was asked for, and the other way round. */
  mistakesForm?: boolean;
  /** What it makes of the pieces of the reply, and of those of the answer's body. */
  rearrange?(reply: WrittenReply): WrittenReply;
  resend?(piece: string): string;
}

/**
 * Destructuring takes toolCalls out of the reply, so afterwards the calls exist in its text alone.
 * Text may be one string or a list of pieces, and flat() makes a list of both. Without calls
 * nothing is added.
 */
const callsAsText =
  (write: (calls: readonly ScriptedCall[]) => string) =>
  ({ toolCalls = [], text = "", ...reply }: ModelReply): ModelReply => ({
    ...reply,
    text: [text].flat().join("") + (toolCalls.length > 0 ? write(toolCalls) : ""),
  });

/**
 * Numbers the calls from 0 and puts a line break between them, for formats that wrap each call by
 * itself.
 */
const eachCall = (write: (call: ScriptedCall, index: number) => string) =>
  callsAsText((calls) => calls.map(write).join("\n"));

const asJson = ({ name, input }: ScriptedCall) => JSON.stringify({ name, arguments: input });

/**
 * Moves the reasoning in front of the text and drops the separate member. Reasoning "Hm" and text
 * "Hi" with the think tags become "<think>\nHm\n</think>\n\nHi". Empty reasoning short-circuits at
 * &&, so no empty pair of tags appears.
 */
const thinkingAs =
  (before: string, after: string) =>
  ({ reasoning = "", text = "", ...reply }: ModelReply): ModelReply => ({
    ...reply,
    text: ([reasoning].flat().join("") && before + [reasoning].flat().join("") + after) + [text].flat().join(""),
  });

/**
 * Calls count from 0, so the first one gets the answer and a retry gets undefined, which lets the
 * model's reply through.
 */
const once = (answer: Answer) => ({
  refuse: (_: unknown, __: unknown, call: number) => (call === 0 ? answer : undefined),
});

export const serverHabits = {
  callsInTags: { rewrite: eachCall((call) => `<tool_call>\n${asJson(call)}\n</tool_call>`) },
  callsInParameters: {
    rewrite: eachCall(({ name, input }) => {
      const parameters = Object.entries(input).map(([key, value]) => `<parameter=${key}>\n${value}\n</parameter>\n`);
      return `<tool_call>\n<function=${name}>\n${parameters.join("")}</function>\n</tool_call>`;
    }),
  },
  callsInBrackets: { rewrite: callsAsText((calls) => `[TOOL_CALLS][${calls.map(asJson).join(", ")}]`) },
  callsInTokens: {
    rewrite: eachCall(
      ({ name, input }, index) =>
        `<|tool_call_begin|>functions.${name}:${index}<|tool_call_argument_begin|>${JSON.stringify(input)}<|tool_call_end|>`,
    ),
  },
  callsInCode: { rewrite: eachCall((call) => `\`\`\`json\n${asJson(call)}\n\`\`\``) },
  callsInAnnouncedCode: {
    // A reply without calls is handed on as it is, with its text still in pieces.
    rewrite: (reply) =>
      reply.toolCalls?.length
        ? callsAsText(
            (calls) => `Let me look.\n${calls.map((call) => `\`\`\`json\n${asJson(call)}\n\`\`\``).join("\n")}`,
          )(reply)
        : reply,
  },
  thinkingInTags: { rewrite: thinkingAs("<think>\n", "\n</think>\n\n") },
  thinkingWithoutOpening: { rewrite: thinkingAs("", "\n</think>\n\n") },
  otherForm: { mistakesForm: true },
  callsOnOneIndex: { resend: (piece) => piece.replace(/(?<="tool_calls":\[\{)"index":\d+,"id":"[^"]*"/, '"index":0') },
  argumentsTwice: {
    // The whole follows its own pieces: '{"a"' and ':1}' gain a third piece '{"a":1}'. A client
    // that simply joins them ends up with the JSON twice.
    rearrange: (reply) => ({
      ...reply,
      toolCalls: reply.toolCalls.map((call) => ({ ...call, arguments: [...call.arguments, call.arguments.join("")] })),
    }),
  },
  noTools: {
    // Offering tools is enough for the refusal, whether or not one was ever called.
    refuse: ({ tools }, { model }) =>
      tools.length > 0 ? refusal(400, "api_error", `library/${model}-vision does not support tools`) : undefined,
  },
  noImages: {
    // Searching the serialized body finds an image at any depth, older messages included. Text
    // that merely quotes such a type doesn't match, because JSON puts backslashes before its
    // quotes.
    refuse: (_, body) =>
      /"type":"(?:image_url|input_image|image)"/.test(JSON.stringify(body))
        ? refusal(400, "invalid_request_error", "unknown variant `image_url`, expected `text`")
        : undefined,
  },
  shortAnswers: {
    // Exactly 8192 passes. So does a body without max_tokens, as NaN is greater than nothing.
    refuse: (_, body) =>
      Number(body.max_tokens) > 8_192
        ? refusal(400, "invalid_request_error", `max_tokens: ${body.max_tokens} > 8192, the most for this model`)
        : undefined,
  },
  oneCallAtATime: {
    // Looks for two call turns side by side. Call, result, call is accepted, while call, call,
    // result, result is refused.
    refuse: ({ turns }) =>
      turns.some(({ kind }, index) => kind === "call" && turns[index + 1]?.kind === "call")
        ? refusal(500, "server_error", "This model only supports single tool-calls at once!")
        : undefined,
  },
  failsOnce: once(refusal(500, "server_error", "Internal error.")),
  busyOnce: once({ ...refusal(429, "rate_limit_exceeded", "Slow down."), headers: { "retry-after": "2" } }),
  failsInStreamOnce: once({
    status: 200,
    headers: { "content-type": "text/event-stream" },
    body: 'event: error\ndata: {"type":"error","error":{"type":"overloaded_error","message":"Overloaded"}}\n\n',
  }),
  breaksOffThinkingOnce: once({
    status: 200,
    headers: { "content-type": "text/event-stream" },
    body: `data: ${JSON.stringify({ choices: [{ delta: { reasoning_content: "Hm" } }] })}\n\n`,
  }),
} satisfies Record<string, ServerHabit>;

/**
 * The table is checked with satisfies and not annotated, so its keys stay literal and a new habit
 * becomes a valid name by itself.
 */
export type ServerHabitName = keyof typeof serverHabits;
