// A reply never acts as a batch: its calls become one plan, and the model learns that the others were not run.
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { buildRunCommandSuggestionFromToolCall, isReadOnlyRunCommandToolCall } from "./command-suggestions.ts";
import { buildKnowledgeBaseWritePlan } from "./knowledge-plan.ts";
import type { RunCommandPlan, ToolCallHandlingPlan } from "./plan-records.ts";
import { type FileChanges, planFileChanges } from "./write-plans.ts";

export type { ToolCallHandlingPlan };

/** All the writes and edits of the reply that apply; without any, its first other call that forms a plan. */
export async function buildToolCallHandlingPlan(
  toolCalls: readonly ToolCallUse[] | null | undefined,
  workspacePath: string | null | undefined,
  needsCommandApproval?: (toolCall: ToolCallUse) => boolean,
): Promise<ToolCallHandlingPlan | null> {
  return handlingPlanOf(toolCalls ?? [], await planFileChanges(toolCalls ?? [], workspacePath), needsCommandApproval);
}

/** The same where the changes of the files have been planned already. */
export function handlingPlanOf(
  toolCalls: readonly ToolCallUse[],
  changes: FileChanges,
  needsCommandApproval: (toolCall: ToolCallUse) => boolean = () => false,
): ToolCallHandlingPlan | null {
  const [toolCall, secondCall] = changes.toolCalls;
  const [file] = changes.files;
  if (toolCall && secondCall)
    return { type: "write_files", toolCall, toolCalls: changes.toolCalls, files: changes.files };
  if (toolCall && file) return { type: "write_file", toolCall, ...file };

  for (const call of toolCalls) {
    const plan =
      (call.name === "kb_propose_write" && buildKnowledgeBaseWritePlan(call)) ||
      (call.name === "run_command" && commandPlan(call, needsCommandApproval)) ||
      changes.failures.find((failure) => failure.toolCall === call);
    if (plan) return plan;
  }
  return null;
}

function commandPlan(toolCall: ToolCallUse, needsApproval: (toolCall: ToolCallUse) => boolean): RunCommandPlan | null {
  if (isReadOnlyRunCommandToolCall(toolCall) && !needsApproval(toolCall)) return null;
  const suggestion = buildRunCommandSuggestionFromToolCall(toolCall);
  return suggestion && { type: "run_command", toolCall, suggestion };
}
