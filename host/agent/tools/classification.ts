import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import type { AgentRole } from "../../../shared/session/runtime-step.ts";
import { hostPlatform } from "../../core/platform.ts";

type Platform = ReturnType<typeof hostPlatform>;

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

export interface ToolClassification {
  /** True for a call that only informs the model and runs at once. */
  isInformationalToolCall(toolCall: ToolCallUse, platform?: Platform): boolean;
  /** True for a call that changes something; `edit_file` is in neither class and is planned by its name. */
  isSideEffectToolCall(toolCall: ToolCallUse, platform?: Platform): boolean;
  agentRoleForInformationalToolCall(toolCall: ToolCallUse): AgentRole | null;
}

/** The classes of tool calls; which commands only read is for the permission rules to say. */
export function createToolClassification(
  isReadOnlyRunCommandToolCall: (toolCall: ToolCallUse, platform: Platform) => boolean,
): ToolClassification {
  return {
    isInformationalToolCall(toolCall, platform = hostPlatform()) {
      return toolCall.name === "run_command"
        ? isReadOnlyRunCommandToolCall(toolCall, platform)
        : informationalTools.has(toolCall.name);
    },
    isSideEffectToolCall(toolCall, platform = hostPlatform()) {
      return toolCall.name === "run_command"
        ? !isReadOnlyRunCommandToolCall(toolCall, platform)
        : sideEffectTools.includes(toolCall.name);
    },
    agentRoleForInformationalToolCall(toolCall) {
      const { name, input } = toolCall;
      if (name === "run_command") return isReadOnlyRunCommandToolCall(toolCall, hostPlatform()) ? "computer" : null;
      if (name === "feishu_source" && input.operation === "fetch") return "browser";
      return informationalTools.get(name) ?? null;
    },
  };
}
