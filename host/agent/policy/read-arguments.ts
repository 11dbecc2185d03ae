import type { ToolCallResult, ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { isNonBlank, isRecord } from "../../../shared/rules.ts";
import { rejectionResult } from "./validation.ts";

const targetKeys = ["path", "resource_ref"];

/** Some models name the file `file_path`; that counts as `path` when nothing else names the file. */
export function normalizeReadFileToolCall(toolCall: ToolCallUse): ToolCallUse {
  if (toolCall.name !== "read_file" || !isRecord(toolCall.input)) return toolCall;
  const { file_path: path, ...others } = toolCall.input;
  if (!isNonBlank(path) || targetKeys.some((key) => Object.hasOwn(others, key))) return toolCall;
  return { ...toolCall, input: { ...others, path } };
}

/** Returns the rejection of a `read_file` call that names no file, or null. */
export function validateReadFileArguments(toolCall: ToolCallUse): ToolCallResult | null {
  if (namesOneFile(toolCall.input)) return null;
  return rejectionResult(
    toolCall,
    "invalid_read_file_arguments: Provide a non-empty path or current-turn resource_ref. Supplied fields must be non-empty strings.",
  );
}

function namesOneFile(input: unknown): boolean {
  if (!isRecord(input) || Object.hasOwn(input, "file_path")) return false;
  const given = targetKeys.filter((key) => Object.hasOwn(input, key));
  return given.length > 0 && given.every((key) => isNonBlank(input[key]));
}
