/*
 * Builds the default security settings and checks changed sections before they replace the old
 * ones. `withSection` takes a value of unknown shape, has `securityRecord` check its members,
 * passes the file and domain lists through `ruleList` with a normalizer for their kind, and
 * returns a new object with the other sections as they were. It neither saves anything nor raises
 * `revision`. It doesn't call `refuseNewWildcards` either, so a caller that wants that check must
 * make it.
 */
import { asciiDomain } from "../../../shared/approvals/domain-rules.ts";
import {
  type FileRules,
  SECURITY_CENTER_LIMITS,
  type SecurityCenterSettings,
  type SecuritySection,
} from "../../../shared/approvals/security-center.ts";
import { hasExactKeys, isNonBlank, isRecord } from "../../../shared/rules.ts";
import type { Platform } from "../../core/platform.ts";
import { normalizeCommandPermissionRules } from "../commands/rule-lists.ts";
import { normalizePathRule } from "./path-rules.ts";

const { rulesPerList, pathLength, domainLength } = SECURITY_CENTER_LIMITS;

export const securitySections: readonly SecuritySection[] = ["commands", "files", "network"];

export function createDefaultSecurityCenterSettings(platform: Platform): SecurityCenterSettings {
  const systemTools = ["wsl.exe", "wslconfig.exe", "wmic.exe", "sc.exe", "reg.exe", "schtasks.exe"];
  return {
    revision: 0,
    commands: { deny: platform === "win32" ? systemTools : [], ask: ["python", "pip", "mkdir"], allow: [] },
    files: { allow: [], ask: [], deny: [] },
    network: { blockAll: false, allow: [], deny: [] },
  };
}

/** The settings with one section replaced by a value from outside; throws when the value is not valid. */
export function withSection(
  settings: SecurityCenterSettings,
  section: SecuritySection,
  value: unknown,
  platform: Platform,
): SecurityCenterSettings {
  if (section === "commands") {
    return { ...settings, commands: normalizeCommandPermissionRules(securityRecord(value, ["deny", "ask", "allow"])) };
  }
  if (section === "files") {
    // `deny` may be left out of the value; the list in force then stays, so leaving it out never
    // clears it.
    const { allow, ask, deny = settings.files.deny } = securityRecord(value, ["allow", "ask"], ["deny"]);
    const paths = (list: unknown) => ruleList(list, pathLength, (rule) => normalizePathRule(rule, platform));
    return { ...settings, files: { allow: paths(allow), ask: paths(ask), deny: paths(deny) } };
  }
  const { blockAll, allow, deny } = securityRecord(value, ["blockAll", "allow", "deny"]);
  if (typeof blockAll !== "boolean") throw new Error("Network blockAll must be a boolean.");
  const domains = (list: unknown) => ruleList(list, domainLength, normalizeDomainRule);
  return { ...settings, network: { blockAll, allow: domains(allow), deny: domains(deny) } };
}

/** A file rule is a path, so a pattern would guard nothing. A stored one stays: it must not cost the user the others. */
export function refuseNewWildcards(previous: FileRules, changed: FileRules): void {
  const isNewPattern = (list: keyof FileRules) =>
    changed[list].some((rule) => /[*?]/.test(rule) && !previous[list].includes(rule));
  if ((["allow", "ask", "deny"] as const).some(isNewPattern)) {
    throw new Error("File rules name one file or folder; wildcards are unsupported.");
  }
}

export function securityRecord(
  value: unknown,
  required: readonly string[],
  optional: readonly string[] = [],
): Record<string, unknown> {
  if (isRecord(value) && hasExactKeys(value, required, optional)) return value;
  throw new Error("Invalid security center settings: members are missing or unknown.");
}

/**
 * The limit counts entries before duplicates are removed, and one invalid entry refuses the whole
 * list.
 */
function ruleList(entries: unknown, longest: number, normalize: (rule: string) => string): string[] {
  if (!Array.isArray(entries) || entries.length > rulesPerList) {
    throw new Error(`Security rule lists support at most ${rulesPerList} entries.`);
  }
  const rules = entries.map((entry: unknown) => {
    // Control characters are looked for before trimming, so "a.com" with a line break at its end
    // is refused. The length is measured after it.
    if (isNonBlank(entry) && !/\p{Cc}/u.test(entry) && entry.trim().length <= longest) return normalize(entry.trim());
    throw new Error(`Invalid security rule (maximum ${longest} characters; no control characters).`);
  });
  // Duplicates go last because normalizing can make entries equal: the domains "A.com" and "a.com"
  // leave one rule.
  return [...new Set(rules)];
}

function normalizeDomainRule(entry: string): string {
  const rule = entry.toLowerCase();
  // The "*." is taken off for the check only: "*.Example.com" is checked as "example" and "com"
  // and kept as "*.example.com". A single label such as "localhost" is refused.
  const labels = asciiDomain(rule.replace(/^\*\./, "")).split(".");
  if (labels.length > 1 && labels.every((label) => /^(?!-)[a-z0-9-]{1,63}(?<!-)$/.test(label))) return rule;
  throw new Error("Network rules require domain names or *.subdomain patterns, without URLs or paths.");
}
