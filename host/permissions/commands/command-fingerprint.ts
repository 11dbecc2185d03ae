import { hash } from "node:crypto";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";

/** The identity of a command. Saved rules contain it, so the hashed text must never change. */
export function commandPermissionFingerprint(
  { executable, args, command, workingDirectory, environment = {} }: CommandSuggestion,
  workspacePath: string | null | undefined,
): string {
  const identity = {
    executable,
    args,
    command,
    workingDirectory: workingDirectory || workspacePath,
    environment: Object.entries(environment).sort(([left], [right]) => (left < right ? -1 : 1)),
  };
  return hash("sha256", JSON.stringify(identity));
}
