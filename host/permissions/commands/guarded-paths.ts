import { homedir } from "node:os";
import { pathRulesOf } from "../../core/path-identity.ts";
import type { Platform } from "../../core/platform.ts";
import { assessFileTargets } from "../security/assess-file-targets.ts";
import { assertSafeFilePathSpelling } from "../security/canonical-path.ts";
import type { FileRulesInForce } from "../security/file-rules.ts";

export const GUARDED_PATH_REASON = "Command names a path that the file rules guard.";

/** A script of many pages must not cost as many looks at the disk. */
const wordsExamined = 400;

const homePrefix = /^(?:~|\$HOME|\$\{HOME\}|\$env:USERPROFILE|%USERPROFILE%)(?=[\\/]|$)/i;

/**
 * True when a command text spells out a sensitive, denied or ask-first path. What a program opens by itself cannot be
 * seen; this keeps an allow rule or full access from waving through "cat ~/.ssh/id_rsa".
 */
export function namesGuardedPath(
  command: string,
  folder: string,
  rules: FileRulesInForce,
  { platform, homePath = homedir() }: { platform: Platform; homePath?: string },
): boolean {
  const quoted = [...command.matchAll(/"([^"]*)"|'([^']*)'/g)].map(([, double, single]) => double ?? single!);
  const bare = command.replace(/["']/g, "").split(/[\s;&|<>()`=,@]+/);
  const targets = [...new Set([...bare, ...quoted])]
    .filter((word) => word !== "")
    .slice(0, wordsExamined)
    .map((word) =>
      pathRulesOf(platform).resolve(
        folder,
        word.replace(homePrefix, () => homePath),
      ),
    )
    .filter((path) => isPath(path, platform))
    .map((path) => ({ path }));
  return assessFileTargets(targets, rules, { platform, homePath }).decision !== "allow";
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
