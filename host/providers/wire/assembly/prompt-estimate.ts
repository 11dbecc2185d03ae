/*
 * Estimates the tokens of a request without sending it. The request is put together by
 * buildRequestAssembly, and the costs of its instructions, its items and the tool definitions as
 * JSON are added up, so the estimate follows changes in the assembly.
 */
import { estimateContextItemsTokens, estimateTokenCount } from "../../../context/history/token-estimates.ts";
import type { ProviderItem, ToolDefinition } from "../provider-items.ts";
import { buildRequestAssembly, type RequestContents, type RequestPromptContext } from "./request-assembly.ts";

export function estimateFormattedPromptTokens(
  instructions: string,
  items: readonly ProviderItem[],
  toolDefinitions: readonly ToolDefinition[] = [],
): number {
  return (
    estimateTokenCount(instructions) +
    estimateTokenCount(JSON.stringify(toolDefinitions)) +
    estimateContextItemsTokens(items)
  );
}

/** What the whole request would cost that a model call with the same arguments sends. */
export function estimateProviderRequestTokens(
  task: string,
  workspacePath: string | null | undefined,
  context: RequestPromptContext | null | undefined,
  options: RequestContents & { toolDefinitions?: readonly ToolDefinition[] } = {},
): number {
  // The false skips the image checks, so an image that would be refused does not make the estimate
  // throw.
  const { instructions, items } = buildRequestAssembly(task, workspacePath, context, options, false);
  return estimateFormattedPromptTokens(instructions, items, options.toolDefinitions);
}
