/*
 * Turns file rules from text into a form that can be compared, and tests paths against them.
 * `normalizePathRule` checks a rule for storing and keeps its home prefix, so the stored text
 * names no particular home. `preparePathRule` later puts the real home in and resolves links, and
 * `pathRuleMatches` expects a path that is canonical already.
 */
import { words } from "../../../shared/text/words.ts";
import { pathRulesOf } from "../../core/path-identity.ts";
import { hostPlatform, type Platform } from "../../core/platform.ts";
import { assertSafeFilePathSpelling, canonicalSecurityPath, isAtOrBeneath } from "./canonical-path.ts";
import { isDirectory } from "./is-directory.ts";

/**
 * The slash at the end matters: it makes a rule cover the tree even where the folder doesn't exist
 * yet. An entry without one is a single file.
 */
const keysInHome = words(`
  .ssh/ .gnupg/ .aws/ .azure/ .kube/ .config/gcloud/
  .netrc .npmrc .git-credentials .docker/config.json
`);

const sensitivePaths: Record<Platform, string[]> = {
  darwin: [...keysInHome, "Library/Keychains/", "Library/Application Support/Quenvara/credentials/"].map(
    (path) => `~/${path}`,
  ),
  win32: [...keysInHome, "AppData/Roaming/gcloud/", "AppData/Local/Quenvara/credentials/"].map(
    (path) => `%USERPROFILE%\\${path.replaceAll("/", "\\")}`,
  ),
};

/** The places that hold keys: access to them asks every time and is never widened. */
export function builtInFileAskRules(platform: Platform = hostPlatform()): string[] {
  return [...sensitivePaths[platform]];
}

const windowsHome = /^%USERPROFILE%(?=[\\/]|$)/i;

/** Returns a path rule as it is stored, or throws. */
export function normalizePathRule(rule: string, platform: Platform): string {
  const onWindows = platform === "win32";
  const [home] = /^~\//.exec(rule) ?? (onWindows ? windowsHome.exec(rule) : null) ?? [];
  const remainder = rule.slice(home?.length ?? 0);
  const isAbsolute = onWindows ? /^(?:[a-z]:[\\/]|[\\/]{2})/i.test(rule) : rule.startsWith("/");
  if (/[~%]/.test(remainder) || (!home && !isAbsolute)) {
    throw new Error("File rules require an absolute path or a complete home path (~/ or %USERPROFILE%/ on Windows).");
  }
  // The spelling check needs an absolute path, so a sample home stands in for it alone: "~/notes"
  // is checked as "/security-home/notes" and returned as "~/notes".
  const sampleHome = onWindows ? "C:\\SecurityHome\\" : "/security-home/";
  assertSafeFilePathSpelling(home ? sampleHome + remainder : rule, platform);
  return rule.replace(windowsHome, "%USERPROFILE%");
}

export interface PathRule {
  canonicalPath: string;
  coversTree: boolean;
}

export function preparePathRule(rule: string, platform: Platform, homePath: string): PathRule {
  // The replacement is a function because a "$" in the home path would have a special meaning in a
  // replacement string.
  const path = rule.replace(/^(?:~|%USERPROFILE%)(?:[\\/]|$)/i, () => homePath + pathRulesOf(platform).sep);
  return {
    canonicalPath: canonicalSecurityPath(path, platform),
    coversTree: /[\\/]$/.test(path) || (platform === hostPlatform() && isDirectory(path)),
  };
}

/**
 * A tree rule for /a/b matches /a/b and /a/b/c, but not /a/bc.
 */
export function pathRuleMatches({ canonicalPath, coversTree }: PathRule, path: string, platform: Platform): boolean {
  return coversTree ? isAtOrBeneath(path, canonicalPath, platform) : path === canonicalPath;
}
