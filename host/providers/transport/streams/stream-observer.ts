/** A piece of the arguments of a tool call; `index` is the position of the call in the answer. */
export interface ToolArgsDelta {
  index: number;
  name?: string;
  argsDelta: string;
}

/** Servers that do not stream answer with one JSON document. */
export type AnswerFormat = "json" | "sse";

export type ResponseProgress =
  | { phase: "headers"; format: AnswerFormat; status: number }
  | { phase: "first_chunk"; format: AnswerFormat }
  | { phase: "complete"; format: AnswerFormat; finishReason?: string; outputCharacters: number };

/** Follows the answer of a model call while it arrives. */
export interface ProviderStreamObserver {
  onTextDelta?(text: string): void;
  /** The text so far was thinking that the server didn't mark as such. */
  onTextWithdrawn?(): void;
  onReasoningDelta?(text: string): void;
  onToolArgsDelta?(piece: ToolArgsDelta): void;
  onResponseProgress?(progress: ResponseProgress): void;
  /** The request has failed and will be made again, or is being made again. */
  onRetryWait?(isWaiting: boolean): void;
}

/** An observer that fails at a piece of the answer does not cost the rest of it. */
export function deliver(handOn: () => void): void {
  try {
    handOn();
  } catch {
    // The answer is what counts.
  }
}
