/*
 * Translates a run_command tool call into the suggestion that is put up for approval, and tells
 * whether such a call merely reads. A file transfer given as an action plan becomes a filesystem
 * suggestion; otherwise the command text is cleaned up for the platform and wrapped in a shell
 * invocation.
 */
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { toolInputString } from "../../../shared/agent/tool-input.ts";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { buildFilesystemActionSuggestion } from "../../actions/local/filesystem-suggestion.ts";
import { buildShellInvocation } from "../../actions/platform/platform-runtime.ts";
import { timedId } from "../../core/clock.ts";
import { hostPlatform, type Platform } from "../../core/platform.ts";
import { normalizePowerShellCommand } from "../../permissions/commands/powershell-script.ts";
import { isReadOnlyShellCommand } from "../../permissions/commands/read-only-commands.ts";
import { isTransferOperation, resolveRunCommandOperation } from "../policy/run-command-operation.ts";
import { parsedFilesystemActionPlan } from "../side-effects/filesystem-action-plan.ts";

/** For a call that the policy has accepted, which alone may carry an `action_plan`. */
export function buildRunCommandSuggestionFromToolCall(
  toolCall: ToolCallUse,
  platform: Platform = hostPlatform(),
): CommandSuggestion | null {
  const description = toolInputString(toolCall, "description");
  const plan = parsedFilesystemActionPlan(toolCall.input.action_plan);
  // A transfer plan wins over a command in the same call. Any other plan falls through to the
  // command text.
  if (plan && isTransferOperation(plan.kind)) {
    const reason = description ?? "Run the file transfer requested by the provider tool call.";
    return buildFilesystemActionSuggestion(plan, { reason });
  }

  const given = toolInputString(toolCall, "command");
  if (!given) return null;
  // The cleaned text serves both as the command shown and as the one in the invocation, so the two
  // can't drift apart. Outside Windows, " ls " becomes "ls".
  const command = platform === "win32" ? normalizePowerShellCommand(given) : given.trim();
  return {
    // The permission gate knows the model's own commands by this prefix.
    id: timedId("tool-run-command"),
    label: "Run command",
    command,
    ...buildShellInvocation(platform, command),
    reason: description ?? "Run the command requested by the provider tool call.",
    permissionLevel: "approval_required",
  };
}

export function isReadOnlyRunCommandToolCall(toolCall: ToolCallUse, platform: Platform = hostPlatform()): boolean {
  // A call that resolves to another operation gives false here and one without a command gives
  // null; both count as not read-only.
  const command = resolveRunCommandOperation(toolCall) === "command" && toolInputString(toolCall, "command");
  return !!command && isReadOnlyShellCommand(platform, command);
}
