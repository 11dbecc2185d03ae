import { isNonBlank } from "../rules.ts";
import type { ToolCallResult, ToolCallUse } from "./tool-records.ts";

/** A text argument of a call, as given; null when it is missing, blank or of another type. */
export function toolInputString({ input }: Pick<ToolCallUse, "input">, key: string): string | null {
  const value = input[key];
  return isNonBlank(value) ? value : null;
}

export function toolErrorResult({ id }: Pick<ToolCallUse, "id">, content: string): ToolCallResult {
  return { tool_use_id: id, content, is_error: true };
}
