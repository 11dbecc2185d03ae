import { hash } from "node:crypto";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";

type Workspace = string | null | undefined;

/** What makes two commands the same. Compare these where both are at hand: a command can carry a whole file. */
export const commandIdentity = (
  { executable, args, command, workingDirectory, environment = {} }: CommandSuggestion,
  workspacePath: Workspace,
) => ({
  executable,
  args,
  command,
  workingDirectory: workingDirectory || workspacePath,
  environment: Object.entries(environment).sort(([left], [right]) => (left < right ? -1 : 1)),
});

/** The identity in a word. Saved rules contain it, so the hashed text must never change. */
export const commandPermissionFingerprint = (suggestion: CommandSuggestion, workspacePath: Workspace): string =>
  hash("sha256", JSON.stringify(commandIdentity(suggestion, workspacePath)));
