/*
 * Words the tool result for an edit_file call that could not be applied, so that the model's next
 * step fits the cause. Size is looked at first, then file length, then the number of matches and
 * whether the path has failed before. A separate message tells the user about an ambiguous match.
 */
import { toolErrorResult } from "../../../shared/agent/tool-input.ts";
import type { ToolCallResult } from "../../../shared/agent/tool-records.ts";
import type { EditFileFailurePlan } from "./plan-records.ts";

/** Tells the model how to go on; `forceWriteFileFallback` is for a path that has failed before in this turn. */
export function buildEditFileFailureToolResult(
  plan: EditFileFailurePlan,
  forceWriteFileFallback = false,
): ToolCallResult {
  // The order matters: the later texts may recommend write_file, which would lose content in a
  // file that the model can't read whole. So files that are too large or long leave before that
  // advice is reached.
  if (plan.isTooLarge) return toolErrorResult(plan.toolCall, tooLargeText(plan));
  // Several matches in a long file go on to the general texts, whose branch for them asks for a
  // unique old_string or replace_all and doesn't mention write_file.
  if (plan.isLongFile && !hasSeveralMatches(plan)) return toolErrorResult(plan.toolCall, longFileFailureText(plan));
  return toolErrorResult(plan.toolCall, forceWriteFileFallback ? repeatedFailureText(plan) : firstFailureText(plan));
}

/**
 * Null means that the failure has another cause than several matches, so there is no such message
 * to show.
 */
export function buildMultipleEditMatchUserMessage(plan: EditFileFailurePlan): string | null {
  if (!hasSeveralMatches(plan)) return null;
  const file = plan.path ? `“${plan.path}”` : "目标文件";
  return `${file} 中有 ${plan.matchCount} 处匹配，未执行修改。如需全部替换，应使用全部替换模式；如只修改一处，应提供更精确且只出现一次的原文片段。`;
}

function firstFailureText(plan: EditFileFailurePlan): string {
  if (hasSeveralMatches(plan)) {
    return `edit_file matched ${plan.matchCount} occurrences${pathLabel(plan)} and was not executed. If the user intends to replace every occurrence, re-call edit_file with the same literal old_string/new_string and replace_all=true. Otherwise re-call edit_file with a unique old_string. Do not ask the user to retype paths or replacement text that is already available.`;
  }
  return [
    `edit_file failed: ${plan.reason}${pathLabel(plan)}. Either:`,
    "  1. Re-call edit_file with a longer / more unique old_string copied verbatim from the file (call read_file first to verify exact content), OR",
    "  2. Call write_file with the full intended new content if the change covers most of the file.",
    "Do NOT abandon the task or output a narrative.",
  ].join("\n");
}

/**
 * Even after a repeated failure, several matches keep the model on edit_file, since the text was
 * found and just has to be narrowed down. Otherwise it is moved to write_file.
 */
function repeatedFailureText(plan: EditFileFailurePlan): string {
  return hasSeveralMatches(plan)
    ? `edit_file still matched ${plan.matchCount} occurrences${pathLabel(plan)} and was not executed. The file is unchanged. Use replace_all=true only if the user intends every occurrence; otherwise provide a unique old_string.`
    : `edit_file failed twice for path ${plan.path ?? "<unknown>"}. STOP using edit_file on this path. Switch to write_file with the FULL final content, replacing the entire file.`;
}

function longFileFailureText(plan: EditFileFailurePlan): string {
  return [
    `edit_file failed: ${plan.reason}${pathLabel(plan)}. The file is unchanged.`,
    "It is longer than one read_file result. Do NOT replace it with write_file: that would drop what you have not read.",
    "Find the line with grep_search, call read_file with that line as offset, and re-call edit_file with a short old_string copied verbatim from the result.",
  ].join("\n");
}

function tooLargeText(plan: EditFileFailurePlan): string {
  return [
    `edit_file failed: ${plan.reason}${pathLabel(plan)}. The file is unchanged.`,
    "Change it with run_command instead, for example with sed or a short script. Do NOT replace it with write_file.",
  ].join("\n");
}

/**
 * A missing count is taken as 0, so 0 and 1 give false and 2 gives true.
 */
const hasSeveralMatches = ({ matchCount }: EditFileFailurePlan) => (matchCount ?? 0) > 1;

/**
 * The leading space belongs to the label: "a.ts" gives " in a.ts", and without a path the sentence
 * closes up with no gap.
 */
const pathLabel = ({ path }: EditFileFailurePlan) => (path ? ` in ${path}` : "");
