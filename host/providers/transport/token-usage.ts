import { isCount, isRecord } from "../../../shared/rules.ts";
import { recordInspectionUsage } from "./http/fetch-inspection.ts";

/** What a model call cost, as its provider counted it. */
export interface TokenUsage {
  promptTokens: number;
  completionTokens: number;
  totalTokens: number;
}

export const chatUsageMembers = ["prompt_tokens", "completion_tokens"] as const;
export const responsesUsageMembers = ["input_tokens", "output_tokens"] as const;

/** Nothing when a count is missing or is none: a wrong figure would mislead the context budget. */
export function normalizeProviderUsage(
  usage: unknown,
  [promptMember, completionMember]: readonly [prompt: string, completion: string],
): TokenUsage | undefined {
  recordInspectionUsage(usage);
  if (!isRecord(usage)) return undefined;
  const { [promptMember]: promptTokens, [completionMember]: completionTokens, total_tokens: totalTokens } = usage;
  if (!isCount(promptTokens) || !isCount(completionTokens) || !isCount(totalTokens)) return undefined;
  return { promptTokens, completionTokens, totalTokens };
}

/** Anthropic counts what was written to the cache or read from it apart from the rest of the prompt. */
export function normalizeAnthropicUsage(usage: unknown): TokenUsage | undefined {
  recordInspectionUsage(usage);
  if (!isRecord(usage)) return undefined;
  const { cache_creation_input_tokens: written = 0, cache_read_input_tokens: read = 0 } = usage;
  const { input_tokens: input, output_tokens: completionTokens } = usage;
  if (!isCount(input) || !isCount(written) || !isCount(read) || !isCount(completionTokens)) return undefined;
  const promptTokens = input + written + read;
  const totalTokens = promptTokens + completionTokens;
  return isCount(totalTokens) ? { promptTokens, completionTokens, totalTokens } : undefined;
}
