// The commands behind the calls that only read.
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { LocalActionIntent } from "../../../shared/agent/local-action-intent.ts";
import { toolInputString } from "../../../shared/agent/tool-input.ts";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { isText } from "../../../shared/rules.ts";
import { buildGlobSearchSuggestion, buildGrepSearchSuggestion } from "../../actions/local/search-commands.ts";
import { resolveToolPath } from "../policy/policy-context.ts";

/**
 * Null when `searchOf` finds no usable pattern or root. The pattern is trimmed here, unlike in the
 * grep search, where spaces at the ends can be part of the text sought.
 */
export function buildGlobSearchSuggestionFromToolCall(
  toolCall: ToolCallUse,
  workspacePath: string | null,
): CommandSuggestion | null {
  const search = searchOf(toolCall, workspacePath);
  return search && buildGlobSearchSuggestion(search.pattern.trim(), search.root);
}

/**
 * Without a `file_pattern` the search takes in files of every name.
 */
export function buildGrepSearchSuggestionFromToolCall(
  toolCall: ToolCallUse,
  workspacePath: string | null,
): CommandSuggestion | null {
  const search = searchOf(toolCall, workspacePath);
  return (
    search && buildGrepSearchSuggestion(search.pattern, toolInputString(toolCall, "file_pattern") ?? "*", search.root)
  );
}

/**
 * Shared by both searches, so they agree on defaults: a missing path means ".", resolved against
 * the workspace. An empty pattern counts as none.
 */
function searchOf(toolCall: ToolCallUse, workspacePath: string | null): { pattern: string; root: string } | null {
  const pattern = toolInputString(toolCall, "pattern");
  const root = resolveToolPath(toolInputString(toolCall, "path") ?? ".", workspacePath);
  return pattern && root ? { pattern, root } : null;
}

/**
 * Each branch needs both the tool's name and its argument; other calls give null.
 */
export function buildLocalActionIntentFromToolCall(
  toolCall: ToolCallUse,
  workspacePath: string | null,
): LocalActionIntent | null {
  const { query, url } = toolCall.input;
  if (toolCall.name === "search_web" && isText(query)) return { type: "search-web", searchQuery: query };
  if (toolCall.name === "fetch_url" && isText(url))
    return { type: "read-web", sourceUrl: url, webMode: "explicit-url-fetch" };
  // False for another tool and empty when the path is missing. Either value passes through the
  // next line unresolved and ends as null.
  const path = toolCall.name === "read_file" && toolInputString(toolCall, "path");
  const sourcePath = path && resolveToolPath(path, workspacePath);
  return sourcePath ? { type: "read-file", sourcePath } : null;
}
