import { parseRecord } from "./parse-record.ts";

/** What ended an answer before the model had finished it. */
export type EarlyEnd = "output_limit" | "content_filter";

export interface EndedAnswer {
  finishReason?: string;
  /** What a Responses answer that finishes as "incomplete" names as the cause. */
  incompleteReason?: string;
  content: string;
  /** What the model said instead of an answer. */
  refusal: string;
  /** The JSON text of each tool call's arguments. */
  toolArguments: readonly string[];
}

/** The server stopped sending in the middle of an answer, which is as good as a cut connection. */
export class AnswerBrokeOffError extends Error {}

/** The model ended in order and said nothing. Whoever asked can ask it again for its answer. */
export class EmptyAnswerError extends Error {}

/** The server reports its failure in an answer with status 200. */
export class AnswerFailedError extends Error {
  constructor(reason: string) {
    super(`Provider response failed: ${reason}`);
  }
}

/** The model wrote all that it meant to. After any other ending, broken arguments were cut off. */
const orderlyEnds: readonly unknown[] = ["stop", "tool_calls", "function_call", "completed"];
const withheldEnds: readonly unknown[] = ["content_filter", "sensitive", "refusal"];
const limitEnds: readonly unknown[] = [
  "length",
  "model_length",
  "max_tokens",
  "model_context_window_exceeded",
  "incomplete",
];

export function earlyEndOf(ending: Pick<EndedAnswer, "finishReason" | "incompleteReason">): EarlyEnd | undefined {
  if (withheldEnds.includes(ending.incompleteReason ?? ending.finishReason)) return "content_filter";
  return limitEnds.includes(ending.finishReason) ? "output_limit" : undefined;
}

/** Throws for an answer that came with status 200 and is a failure all the same. */
export function assertUsableAnswer(answer: EndedAnswer): void {
  const { finishReason, incompleteReason, content, refusal, toolArguments } = answer;
  if (finishReason === "error") throw new AnswerFailedError("the answer ended with an error.");
  const earlyEnd = earlyEndOf(answer);
  const isEmpty = !content.trim() && toolArguments.length === 0;
  // A call without arguments is whole when the stream itself ended in order.
  const hasBrokenCall = !toolArguments.every((text) => parseRecord(text) || (text === "" && finishReason === "done"));
  if (isEmpty && refusal.trim()) throw new Error(`Provider response failed: ${refusal.trim()}`);
  if (earlyEnd === "content_filter" && (isEmpty || hasBrokenCall)) {
    throw new Error(`Provider response failed: the answer was withheld (finish: ${incompleteReason ?? finishReason}).`);
  }
  // A call that the limit cut goes back to the model, which can make a smaller one.
  if (hasBrokenCall && !earlyEnd && finishReason !== undefined && !orderlyEnds.includes(finishReason)) {
    throw new AnswerBrokeOffError(`Provider response ended inside a tool call (finish: ${finishReason}).`);
  }
}
