/*
 * Checks loosely typed media data before use: the outcome of a render, and a list of sprite
 * actions.
 */
import type { ToolCallResult, ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { isRecord } from "../../../shared/rules.ts";
import { parseRecord } from "../../providers/transport/parse-record.ts";

export function hasVerifiedVideoCorvantaMp4(toolCall: ToolCallUse, result: ToolCallResult): boolean {
  if (toolCall.name !== "video_corvanta_render" || result.is_error) return false;
  const artifacts = parseRecord(result.content)?.artifacts;
  // One good record is enough, but `verified` must be the boolean: the text "true" doesn't count.
  return (
    Array.isArray(artifacts) &&
    artifacts.filter(isRecord).some(({ kind, verified }) => kind === "mp4" && verified === true)
  );
}

/** The known sprite actions that a value lists, in its order and each once. */
export function normalizeSpriteAnimateActions<Action extends string>(
  value: unknown,
  known: readonly Action[],
): Action[] {
  // With `a` and `b` known, `["b", "x", "b", "a"]` gives `["b", "a"]`; a value that isn't an array
  // gives an empty list.
  return Array.isArray(value) ? [...new Set(value.filter((action) => known.includes(action)))] : [];
}
