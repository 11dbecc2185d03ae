import { homedir } from "node:os";
import type { FileRules, PermissionDecision } from "../../../shared/approvals/security-center.ts";
import { hostPlatform, type Platform } from "../../core/platform.ts";
import { canonicalSecurityPath, isAtOrBeneath, type PathBinding } from "./canonical-path.ts";
import type { FileRulesInForce } from "./file-rules.ts";
import type { FileTarget } from "./file-targets.ts";
import { isDirectory } from "./is-directory.ts";
import { walkForLinks } from "./link-walk.ts";
import { builtInFileAskRules, pathRuleMatches, preparePathRule } from "./path-rules.ts";

/** How many directory entries one assessment reads, over all its targets. */
export const FILE_PREFLIGHT_MAX_ENTRIES = 50_000;

export type AssessedFileTarget = FileTarget & PathBinding;

export interface FileTargetAssessment {
  decision: PermissionDecision;
  reason: "configured_deny" | "sensitive_path" | "configured_ask" | "incomplete_preflight" | null;
  targets: AssessedFileTarget[];
  /** The targets, as they were given, that an allow rule covers. */
  allowedPaths: string[];
  recursivePreflight: { complete: boolean; inspectedEntries: number };
}

export interface AssessmentOptions {
  signal?: AbortSignal | undefined;
  platform?: Platform;
  homePath?: string;
  /** 0 for a reader that follows no links: then the rules alone say what its trees contain. */
  maxEntries?: number;
}

/** Judges paths by the Security Center's file rules. A tree is walked, since a link in it can lead anywhere. */
export function assessFileTargets(
  fileTargets: readonly FileTarget[],
  rules: Omit<FileRules, "deny"> & Partial<FileRulesInForce>,
  options: AssessmentOptions = {},
): FileTargetAssessment {
  const { signal, platform = hostPlatform(), homePath = homedir(), maxEntries = FILE_PREFLIGHT_MAX_ENTRIES } = options;
  const { allow, ask, deny = [], sensitive = [] } = rules;
  const assertNotCancelled = () => {
    if (signal?.aborted) throw new Error("File preflight cancelled before execution.");
  };
  assertNotCancelled();

  const isSensitive = restriction([...builtInFileAskRules(platform), ...sensitive], platform, homePath);
  const isAsked = restriction(ask, platform, homePath);
  const isDenied = restriction(deny, platform, homePath);
  const targets = fileTargets.map((target) => ({
    ...target,
    canonicalPath: canonicalSecurityPath(target.path, platform),
  }));

  let reason = null as FileTargetAssessment["reason"];
  const preflight = { complete: true, inspectedEntries: 0 };
  const denied = () => reason === "configured_deny";

  function inspect(path: string, recursive: boolean): void {
    if (denied() || isDenied(path, recursive)) reason = "configured_deny";
    else if (isSensitive(path, recursive)) reason = "sensitive_path";
    // Full access reads through an incomplete walk, so that reason must not hide a rule that asks.
    else if (isAsked(path, recursive) && reason !== "sensitive_path") reason = "configured_ask";
  }

  function inspectTree(root: string): void {
    try {
      for (const linkTarget of walkForLinks(root)) {
        if (preflight.inspectedEntries >= maxEntries) {
          preflight.complete = false;
          reason ??= "incomplete_preflight";
          return;
        }
        preflight.inspectedEntries += 1;
        if (linkTarget) inspect(linkTarget, true);
        if (denied() || signal?.aborted) return;
      }
    } catch {
      // What lies in a folder that cannot be read is unknown.
      preflight.complete = false;
    }
  }

  for (const { canonicalPath, recursive = false } of targets) {
    inspect(canonicalPath, recursive);
    const canWalk = recursive && maxEntries > 0 && platform === hostPlatform();
    if (canWalk && !denied() && isDirectory(canonicalPath)) inspectTree(canonicalPath);
    assertNotCancelled();
  }

  if (denied() || (!preflight.complete && deny.length > 0)) {
    const cause = denied() ? "configured_deny" : "incomplete_preflight";
    return { decision: "deny", reason: cause, targets, allowedPaths: [], recursivePreflight: preflight };
  }
  const allowRules = allow.map((rule) => preparePathRule(rule, platform, homePath));
  const allowedPaths = targets
    .filter(({ canonicalPath }) => allowRules.some((rule) => pathRuleMatches(rule, canonicalPath, platform)))
    .map(({ path }) => path);
  const decision = reason !== null || !preflight.complete ? "ask" : "allow";
  return { decision, reason, targets, allowedPaths, recursivePreflight: preflight };
}

/**
 * The test of whether a path, or anything in its tree, falls under one of the rules. Letter case is ignored: a file
 * that doesn't exist yet has no spelling on the disk, and once made it is found under every other.
 */
export function restriction(rules: readonly string[], platform: Platform, homePath: string) {
  const fold = (path: string) => path.normalize().toLowerCase();
  const prepared = rules
    .map((rule) => preparePathRule(rule, platform, homePath))
    .map((rule) => ({ ...rule, canonicalPath: fold(rule.canonicalPath) }));
  return (canonicalPath: string, recursive: boolean): boolean => {
    const path = fold(canonicalPath);
    return prepared.some(
      (rule) =>
        pathRuleMatches(rule, path, platform) || (recursive && isAtOrBeneath(rule.canonicalPath, path, platform)),
    );
  };
}
