import { homedir } from "node:os";
import { pathRulesOf } from "../../core/path-identity.ts";
import type { Platform } from "../../core/platform.ts";
import { assessFileTargets } from "../security/assess-file-targets.ts";
import { assertSafeFilePathSpelling } from "../security/canonical-path.ts";
import type { FileRulesInForce } from "../security/file-rules.ts";
import { parseShell } from "./syntax/parse-shell.ts";

export const GUARDED_PATH_REASON = "Command names a path that the file rules guard.";
export const UNEXAMINED_COMMAND_REASON = "Command is too long to be checked against the file rules.";

/** Each name in a word is a look at the disk, which holds the host. */
const mostNamesExamined = 1_500;

const homePrefix = /^(?:~|\$HOME|\$\{HOME\}|\$env:USERPROFILE|%USERPROFILE%)(?=[\\/]|$)/i;

/**
 * Why a command text must be confirmed for the paths that it spells out, or null: one is sensitive, denied or ask-first,
 * or there are too many to tell. What a program opens by itself cannot be seen; this keeps an allow rule or full access
 * from waving through "cat ~/.ssh/id_rsa".
 */
export function guardedPathReason(
  command: string,
  folder: string,
  rules: FileRulesInForce,
  { platform, homePath = homedir() }: { platform: Platform; homePath?: string },
): string | null {
  const words = possiblePaths(command, platform);
  if (words.flatMap((word) => word.split(/[\\/]/)).length > mostNamesExamined) return UNEXAMINED_COMMAND_REASON;
  const targets = words
    // In quotes the home folder's sign is a name like any other.
    .flatMap((word) => [...new Set([word, word.replace(homePrefix, () => homePath)])])
    .map((word) => pathRulesOf(platform).resolve(folder, word))
    .filter((path) => isPath(path, platform))
    .map((path) => ({ path }));
  return assessFileTargets(targets, rules, { platform, homePath }).decision === "allow" ? null : GUARDED_PATH_REASON;
}

function possiblePaths(command: string, platform: Platform): string[] {
  const quoted = [...command.matchAll(/"([^"]*)"|'([^']*)'/g)].map(([, double, single]) => double ?? single!);
  const bare = command.replace(/["']/g, "").split(/[\s;&|<>()`=,@]+/);
  // Only the shell's own reading joins "my\ notes" or ".s\sh".
  const parsed = parseShell(command, platform === "win32" ? "powershell" : "posix").commands.flat();
  return [...new Set([...bare, ...quoted, ...parsed])].filter((word) => word !== "");
}

function isPath(path: string, platform: Platform): boolean {
  try {
    assertSafeFilePathSpelling(path, platform);
    return true;
  } catch {
    // Most words of a command are no paths.
    return false;
  }
}
