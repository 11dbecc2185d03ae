// What the tools share that run as a command: its place in the outline, its step, and its failure.
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { toolErrorResult } from "../../../shared/agent/tool-input.ts";
import type { ToolCallResult, ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { withSuggestionFirst } from "../../actions/outline/outline.ts";
import { informationalToolCommandTimeoutMs } from "../../actions/run/limits.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { InformationalCall } from "./informational-call.ts";

/**
 * Returned before asCommand is entered, so a call that yields no suggestion leaves no entry in the
 * outline and no step.
 */
export function unsupportedCall(toolCall: ToolCallUse): ToolCallResult {
  return toolErrorResult(toolCall, `Unsupported informational tool call: ${toolCall.name}`);
}

/** Shows the command as running; whatever `work` throws fails the step and becomes the call's error result. */
export async function asCommand(
  host: CorvantaBackendHost,
  call: InformationalCall,
  suggestion: CommandSuggestion,
  work: () => Promise<ToolCallResult>,
): Promise<ToolCallResult> {
  host.executionOutline = withSuggestionFirst(host.executionOutline, suggestion);
  call.step.push(`正在执行 ${call.toolCall.name}`, suggestion.command, "active");
  try {
    // The await is needed: without it a rejection of `work` would pass by this catch, and the step
    // would stay active.
    return await work();
  } catch (error) {
    // Only a throw ends the step here. Work that returns a result, even an error result, must have
    // ended its step itself, and work that has done so shouldn't throw afterwards, or a second
    // ending is pushed.
    endStep(call, false, errorMessage(error));
    return toolErrorResult(call.toolCall, errorMessage(error));
  }
}

/**
 * Pushes a new entry under the tool's name; the one pushed as active by asCommand isn't touched
 * here.
 */
export function endStep(
  { toolCall, step }: InformationalCall,
  completed: boolean,
  detail: string,
  output?: string,
): void {
  const status = completed ? "done" : "failed";
  step.push(`${toolCall.name} ${completed ? "已完成" : "失败"}`, detail, status, undefined, output);
}

export function runToolCommand(
  host: CorvantaBackendHost,
  { ownerId }: InformationalCall,
  suggestion: CommandSuggestion,
  { terminalOutput = false, guard }: { terminalOutput?: boolean; guard?: () => void },
): Promise<ExecutionRecord> {
  // The call's owner comes first, so a command stays with its own session even when the user has
  // switched to another one while it ran.
  const sessionId = ownerId ?? host.activeSessionId ?? "unknown";
  return host.executeProviderInfoToolCommand(
    suggestion,
    sessionId,
    informationalToolCommandTimeoutMs,
    terminalOutput,
    guard,
  );
}
