/*
 * Builds a suggestion that runs the given text through the platform's shell, with the executable
 * and arguments that isShellInvocation compares against.
 */
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { buildShellInvocation } from "../../actions/platform/platform-runtime.ts";
import type { Platform } from "../../core/platform.ts";

export function shellCommand(command: string, platform: Platform = "darwin"): CommandSuggestion {
  const invocation = buildShellInvocation(platform, command);
  return { id: "run", label: "Run", reason: "", permissionLevel: "approval_required", command, ...invocation };
}
