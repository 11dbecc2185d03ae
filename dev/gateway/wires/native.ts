// Google's own protocol, as far as a gateway offers it for text. It names the model in the path.
import { eventStream } from "../answer.ts";
import { listOf, textOf, type Wire } from "../model-call.ts";

/**
 * Takes "abc" from "/v1beta/models/abc:streamGenerateContent". Only the streaming method matches,
 * which is why `read` can set `stream` to true without looking.
 */
export const nativePath = /^\/v1beta\/models\/([^/:]+):streamGenerateContent$/;

export const nativeWire: Wire = {
  // The model isn't part of this protocol's body; the gateway copies it there from the path before
  // calling this.
  read(body) {
    return {
      model: String(body.model),
      stream: true,
      turns: listOf(body.contents).map(({ role, parts }) => ({
        kind: "message",
        role: role === "model" ? "assistant" : "user",
        text: textOf(parts),
      })),
      tools: [],
    };
  },
  // Every chunk repeats the usage. The finish reason comes in a last chunk with empty text, which
  // an unfinished reply leaves out.
  write({ text, reasoning, atLimit, unfinished, promptTokens, completionTokens }, { model }) {
    const chunk = (parts: object[], last: object = {}) => ({
      candidates: [{ content: { role: "model", parts }, index: 0, ...last }],
      usageMetadata: {
        promptTokenCount: promptTokens,
        candidatesTokenCount: completionTokens,
        totalTokenCount: promptTokens + completionTokens,
      },
      modelVersion: model,
    });
    return eventStream([
      ...reasoning.map((piece) => chunk([{ text: piece, thought: true }])),
      ...text.map((piece) => chunk([{ text: piece }])),
      ...(unfinished ? [] : [chunk([{ text: "" }], { finishReason: atLimit ? "MAX_TOKENS" : "STOP" })]),
    ]);
  },
};
