import { parseRecord } from "./parse-record.ts";

export interface EndedAnswer {
  finishReason?: string;
  content: string;
  /** What the model said instead of an answer. */
  refusal: string;
  /** The JSON text of each tool call's arguments. */
  toolArguments: readonly string[];
}

/** The model wrote all that it meant to. After any other ending, broken arguments were cut off. */
const orderlyEnds: readonly unknown[] = ["stop", "tool_calls", "function_call", "completed"];
const withheldEnds: readonly unknown[] = ["content_filter", "sensitive", "refusal"];

/** Throws for an answer that came with status 200 and is a failure all the same. */
export function assertUsableAnswer({ finishReason, content, refusal, toolArguments }: EndedAnswer): void {
  if (finishReason === "error") throw new Error("Provider response failed: the answer ended with an error.");
  const isEmpty = !content.trim() && toolArguments.length === 0;
  if (isEmpty && (refusal.trim() || withheldEnds.includes(finishReason))) {
    throw new Error(
      `Provider response failed: ${refusal.trim() || `the answer was withheld (finish: ${finishReason}).`}`,
    );
  }
  if (finishReason === undefined || orderlyEnds.includes(finishReason)) return;
  // A call without arguments is whole when the stream itself ended in order.
  const isWhole = (text: string) => parseRecord(text) || (text === "" && finishReason === "done");
  if (!toolArguments.every(isWhole)) throw cutOffCall(finishReason);
}

export const cutOffCall = (finishReason: string): Error =>
  new Error(`Provider response ended inside a tool call (finish: ${finishReason}).`);
