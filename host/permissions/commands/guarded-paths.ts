import { homedir } from "node:os";
import type { Platform } from "../../core/platform.ts";
import { assessFileTargets, FILE_PREFLIGHT_MAX_ENTRIES, restriction } from "../security/assess-file-targets.ts";
import { assertSafeFilePathSpelling, canonicalSecurityPath } from "../security/canonical-path.ts";
import type { FileRulesInForce } from "../security/file-rules.ts";
import { builtInFileAskRules } from "../security/path-rules.ts";
import { reachedPaths } from "./reached-paths.ts";

export const GUARDED_PATH_REASON = "Command names a path that the file rules guard.";
export const UNEXAMINED_COMMAND_REASON = "Command is too long to be checked against the file rules.";

/**
 * Why a command text must be confirmed for the paths that it can reach, or null: one is sensitive, denied or ask-first,
 * or there are too many to tell. What a program opens by itself cannot be seen; this keeps an allow rule or full access
 * from waving through "cat ~/.ssh/id_rsa".
 */
export function guardedPathReason(
  command: string,
  folder: string,
  rules: FileRulesInForce,
  {
    platform,
    homePath = homedir(),
    isFullAccess = false,
  }: { platform: Platform; homePath?: string; isFullAccess?: boolean },
): string | null {
  const { ask, deny, sensitive = [] } = rules;
  // Asked for every folder in which a pattern looks, so the rules are prepared once.
  const fallsUnderRule = restriction(
    [...builtInFileAskRules(platform), ...sensitive, ...ask, ...deny],
    platform,
    homePath,
  );
  const isGuarded = (path: string) =>
    isPath(path, platform) && fallsUnderRule(canonicalSecurityPath(path, platform), true);
  // As with the file tools, full access reads on where a tree is too large to find all links.
  const entriesWithLinks = isFullAccess ? undefined : FILE_PREFLIGHT_MAX_ENTRIES;
  const reached = reachedPaths(command, { folder, homePath, platform }, isGuarded, entriesWithLinks);
  if (!reached) return UNEXAMINED_COMMAND_REASON;
  const targets = reached.targets.filter(({ path }) => isPath(path, platform));
  const { decision } = assessFileTargets(targets, rules, { platform, homePath, maxEntries: 0 });
  return decision === "allow" && (reached.isAll || isFullAccess) ? null : GUARDED_PATH_REASON;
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
