import type { ToolCallResult, ToolContinuation } from "../../../shared/agent/tool-records.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { TurnFailure } from "../../../shared/session/turn-failure.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import { failedCompletion } from "../model-call/model-call.ts";
import type { Answer } from "../settlement/record-answer.ts";
import { answerCalls } from "./answer-calls.ts";
import { countRound, type LoopingTurn } from "./loop-state.ts";

export interface LoopRequest {
  /** "final" when the model is told to stop calling tools. */
  position: "loop" | "final";
  continuation: ToolContinuation;
}

/** What a reply leads to. */
export type LoopStep =
  | { next: "ask"; request: LoopRequest }
  | { next: "settle"; answer: Answer }
  /** An approval waits, or an allowed action ran and the turn went on from there. */
  | { next: "return"; response: SessionResponse };

export const handedOver = (response: SessionResponse): LoopStep => ({ next: "return", response });

export function settleAsFailed(
  host: CorvantaBackendHost,
  reply: ProviderCompletion,
  failure: TurnFailure,
  content?: string,
): LoopStep {
  return { next: "settle", answer: { reply: failedCompletion(host, reply, failure, content) } };
}

/** Counts the round and sends its results back. */
export function nextRound(
  host: CorvantaBackendHost,
  { loop }: LoopingTurn,
  reply: ProviderCompletion,
  results: readonly ToolCallResult[],
): LoopStep {
  const continuation = answerCalls(reply, results);
  countRound(host, loop, continuation);
  return { next: "ask", request: { position: "loop", continuation } };
}

/** Sends the model a message from the host that isn't the result of any call. */
export function tellModel(notes: ToolCallResult[], position: LoopRequest["position"] = "loop"): LoopStep {
  const continuation = { previousAssistantContent: "", previousToolCalls: [], toolResults: notes };
  return { next: "ask", request: { position, continuation } };
}
