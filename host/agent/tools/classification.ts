import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import type { AgentRole } from "../../../shared/session/progress/step-rules.ts";
import { hostPlatform, type Platform } from "../../core/platform.ts";
import { isReadOnlyRunCommandToolCall } from "../plans/command-suggestions.ts";

/** The tools whose calls run at once, with the worker role that the timeline shows for them. */
const informationalTools = new Map<string, AgentRole | null>([
  ["read_file", "file"],
  ["view_image", "file"],
  ["skills_read", "file"],
  ["prepare_skill", null],
  ["search_web", "search"],
  ["fetch_url", "browser"],
  ["kb_search", "search"],
  ["propose_memory", null],
  ["content_review", null],
  ["feishu_source", "search"],
  ["wecom_read", "browser"],
  ["video_corvanta_render", null],
  ["glob_search", "search"],
  ["grep_search", "search"],
]);

const sideEffectTools = ["write_file", "kb_propose_write", "feishu_doc_create", "wecom_write", "image_gen"];

/** True for a call that only informs the model and runs at once. */
export function isInformationalToolCall(toolCall: ToolCallUse, platform: Platform = hostPlatform()): boolean {
  return informationalTools.has(toolCall.name) || isReadOnlyRunCommandToolCall(toolCall, platform);
}

/** True for a call that changes something; `edit_file` is in neither class and is planned by its name. */
export function isSideEffectToolCall(toolCall: ToolCallUse, platform: Platform = hostPlatform()): boolean {
  return toolCall.name === "run_command"
    ? !isReadOnlyRunCommandToolCall(toolCall, platform)
    : sideEffectTools.includes(toolCall.name);
}

export function agentRoleForInformationalToolCall(toolCall: ToolCallUse): AgentRole | null {
  if (isReadOnlyRunCommandToolCall(toolCall)) return "computer";
  if (toolCall.name === "feishu_source" && toolCall.input.operation === "fetch") return "browser";
  return informationalTools.get(toolCall.name) ?? null;
}
