import { statSync } from "node:fs";
import type { ToolCallFileTarget, ToolCallResult, ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { toolCallCacheKey } from "./cache-keys.ts";

/** The successful informational results of a turn, by the cache key of their call. */
export interface ToolCallCache {
  readonly results: ReadonlyMap<string, ToolCallResult>;
  /** The files behind a result, for the calls that read some. */
  readonly files: ReadonlyMap<string, FilesBehindResult>;
}

export interface FilesBehindResult {
  readonly targets: readonly ToolCallFileTarget[];
  /** What `fileStamp` said of them when they were read; null in a resumed turn, whose files may have changed since. */
  readonly stamp: string | null;
}

/** The result that an equal call had, addressed to this one; null when there is none or its files have changed. */
export function cachedToolCallResultFor(toolCall: ToolCallUse, cache: ToolCallCache): ToolCallResult | null {
  const key = toolCallCacheKey(toolCall);
  const result = cache.results.get(key);
  const files = cache.files.get(key);
  if (!result || (files && !areUnchanged(files))) return null;
  return { ...result, tool_use_id: toolCall.id };
}

/** A folder's own size and time say nothing about the files below it, so a search is never reused. */
function areUnchanged({ targets, stamp }: FilesBehindResult): boolean {
  return !targets.some((target) => target.recursive) && stamp === fileStamp(targets);
}

/** Size and time of each file: another text once one of them was changed. */
export function fileStamp(targets: readonly ToolCallFileTarget[]): string {
  return targets
    .map(({ canonicalPath }) => {
      const stats = statSync(canonicalPath, { throwIfNoEntry: false });
      return stats ? `${stats.size}:${stats.mtimeMs}` : "missing";
    })
    .join();
}
