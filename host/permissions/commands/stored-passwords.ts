import type { Platform } from "../../core/platform.ts";
import { actionIndex } from "./git-words.ts";
import { executableName } from "./syntax/executable-name.ts";

export const STORED_PASSWORD_REASON = "Command prints a password that is stored for git.";

/** True for git's question for a login, and for one of the programs that answer it. */
export function printsPassword(command: readonly string[], platform: Platform): boolean {
  const name = executableName(command[0] ?? "", platform);
  const told = command.slice(name === "git" ? actionIndex(command) : 1).join(" ");
  if (name === "git") return /^credential(?:-\S+)? (?:.* )?(?:fill|get)(?: |$)/.test(told);
  return name.startsWith("git-credential")
    ? /(?:^| )(?:fill|get)(?: |$)/.test(told)
    : /^auth git-credential get/.test(told);
}
