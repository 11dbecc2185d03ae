import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import type { ToolDefinition } from "../wire/provider-items.ts";
import type { RequestTime } from "./http/request-time.ts";
import type { ProviderStreamObserver } from "./streams/stream-observer.ts";
import type { TokenUsage } from "./token-usage.ts";
import type { EarlyEnd } from "./usable-answer.ts";

export interface ModelCallOptions extends RequestTime {
  toolDefinitions?: readonly ToolDefinition[];
  forceToolName?: string;
  maxOutputTokens?: number;
  /** A present member without a value asks for no reasoning; an absent one leaves it to the protocol. */
  reasoningEffort?: string | null;
  promptCacheKey?: string;
  /** Makes a provider of the OpenAI style answer on the Responses protocol. */
  openaiWire?: "responses";
  /** A wait for each further attempt. */
  retryDelaysMs?: readonly number[];
  streamObserver?: ProviderStreamObserver;
}

export interface ModelCallResult {
  content: string;
  toolCalls: ToolCallUse[];
  usage?: TokenUsage;
  earlyEnd?: EarlyEnd;
  /** The text ends in a tool call that the server left in it, and that names no tool of the request. */
  hasUnknownCall?: boolean;
  /** Encrypted reasoning, which the same model can take up in the next request. */
  reasoningItems?: string[];
}
