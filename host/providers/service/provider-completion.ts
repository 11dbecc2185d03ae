import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { failureSentence, type TurnFailure } from "../../../shared/session/turn-failure.ts";
import type { TooLongRequest } from "../too-long-request.ts";
import type { TokenUsage } from "../transport/token-usage.ts";
import type { EarlyEnd } from "../transport/usable-answer.ts";

/** What came of a model call. A fallback or an unhealthy one holds no answer of a model. */
export interface ProviderCompletion {
  mode: "provider" | "tool_use" | "fallback";
  routeKind: "reasoning" | "vision";
  providerLabel: string;
  content: string;
  /** Present exactly in the mode "tool_use". */
  toolCalls?: ToolCallUse[];
  usage?: TokenUsage;
  /** Set when the content is only the beginning of what the model meant to write. */
  earlyEnd?: EarlyEnd;
  /** The content ends in a tool call as text, which names no tool of the request. */
  hasUnknownCall?: boolean;
  /** The model takes no images, so those that the running turn brought were left out. */
  missedImages?: boolean;
  /** The model takes no tools, so it could only talk. */
  missedTools?: boolean;
  /** Encrypted reasoning, for the next request to the same model. */
  reasoning?: { model: string; encryptedItems: string[] };
  /** Why there is no answer; `content` says it in words. */
  failure?: TurnFailure;
  /** The failure's message, for logs. */
  errorDetail?: string;
  /** The request must be made shorter; the same one would be refused again. */
  tooLong?: TooLongRequest;
  healthy: boolean;
  reason: "live" | "provider_not_selected" | "provider_incomplete" | "provider_request_failed";
}

/** The provider could not be reached, or went away before its answer was whole. */
export const hasLostConnection = ({ failure }: ProviderCompletion): boolean =>
  failure?.code === "unreachable" || failure?.code === "interrupted";

/** Shown wherever a model call finds no provider that is ready for it. */
export const providerNotConfigured = failureSentence({ code: "no_model" }, "zh-CN");
