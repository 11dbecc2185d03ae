import type { FailureCode } from "../../../shared/session/turn-failure.ts";
import { answerFailed, ModelCallError } from "../provider-errors.ts";
import { parseRecord } from "./parse-record.ts";

/** What ended an answer before the model had finished it. */
export type EarlyEnd = Extract<FailureCode, "output_limit" | "endless" | "content_filter">;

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
  if (ending.finishReason === "endless") return "endless";
  return limitEnds.includes(ending.finishReason) ? "output_limit" : undefined;
}

/** Throws for an answer that came with status 200 and is a failure all the same. */
export function assertUsableAnswer(answer: EndedAnswer): void {
  const { finishReason, incompleteReason, content, refusal, toolArguments } = answer;
  if (finishReason === "error") throw answerFailed("the answer ended with an error.");
  const earlyEnd = earlyEndOf(answer);
  const isEmpty = !content.trim() && toolArguments.length === 0;
  // A call without arguments is whole when the stream itself ended in order.
  const hasBrokenCall = !toolArguments.every((text) => parseRecord(text) || (text === "" && finishReason === "done"));
  const isWithheld = earlyEnd === "content_filter" && (isEmpty || hasBrokenCall);
  if (isWithheld || (isEmpty && refusal.trim())) {
    const reason = refusal.trim() || `the answer was withheld (finish: ${incompleteReason ?? finishReason}).`;
    throw new ModelCallError({ code: "declined", reason }, `Provider response failed: ${reason}`);
  }
  // A call that the limit cut goes back to the model, which can make a smaller one.
  if (hasBrokenCall && !earlyEnd && finishReason !== undefined && !orderlyEnds.includes(finishReason)) {
    const message = `Provider response ended inside a tool call (finish: ${finishReason}).`;
    throw new ModelCallError({ code: "interrupted" }, message);
  }
}
