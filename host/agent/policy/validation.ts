import { toolErrorResult } from "../../../shared/agent/tool-input.ts";
import type { ToolCallResult, ToolCallUse } from "../../../shared/agent/tool-records.ts";

/** Either the call as it is to run, or the error result that tells the model what to change. */
export type ToolCallValidation = { ok: true; toolCall: ToolCallUse } | { ok: false; result: ToolCallResult };

export function accept(toolCall: ToolCallUse, input = toolCall.input): ToolCallValidation {
  return { ok: true, toolCall: { ...toolCall, input } };
}

export function reject(toolCall: ToolCallUse, message: string): ToolCallValidation {
  return { ok: false, result: rejectionResult(toolCall, message) };
}

export function rejectionResult(toolCall: ToolCallUse, message: string): ToolCallResult {
  return toolErrorResult(toolCall, `Provider tool call rejected: ${message}`);
}
