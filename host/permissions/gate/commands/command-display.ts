import type { CommandSuggestion } from "../../../../shared/agent/command-suggestion.ts";
import { hostPlatform } from "../../../core/platform.ts";
import { isShellInvocation } from "../../commands/shell-invocation.ts";

/** What the user approves: the command text only when it is all that runs, else the program and its arguments. */
export function commandPermissionDisplay(suggestion: CommandSuggestion): string {
  if (isShellInvocation(suggestion, hostPlatform())) return suggestion.command;
  return [suggestion.executable, ...suggestion.args.map((argument) => JSON.stringify(argument))].join(" ");
}
