import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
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
  /** Encrypted reasoning, for the next request to the same model. */
  reasoning?: { model: string; encryptedItems: string[] };
  errorDetail?: string;
  /** The provider could not be reached, or went away before its answer was whole. */
  connectionLost?: true;
  /** The request must be made shorter; the same one would be refused again. */
  tooLong?: TooLongRequest;
  healthy: boolean;
  reason: "live" | "provider_not_selected" | "provider_incomplete" | "provider_request_failed";
}

/** Shown wherever a model call finds no provider that is ready for it. */
export const providerNotConfigured = "大模型接口尚未配置，请配置后重试";
