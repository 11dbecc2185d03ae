// The lists that the page edits, and how a change of one becomes a request to the host.
import {
  SECURITY_CENTER_LIMITS,
  type SecurityCenterSettings,
  type SecurityCenterUpdate,
  type SecuritySection,
} from "../../../shared/approvals/security-center.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { isRevisionConflict } from "../revision-conflict.ts";
import type { Message } from "./texts.ts";

/**
 * `files.deny` has no group here, so the page neither shows nor changes it. The constant types let
 * `RuleGroup` be derived as the union of exactly these names.
 */
export const groupsBySection = {
  files: ["files.allow", "files.ask"],
  commands: ["commands.deny", "commands.ask", "commands.allow"],
  network: ["network.allow", "network.deny"],
} as const satisfies Record<SecuritySection, string[]>;

export type RuleGroup = (typeof groupsBySection)[SecuritySection][number];

/**
 * Describes the change and not the resulting lists, so a failed one can be applied again to a
 * newer snapshot.
 */
export type SecurityRuleIntent =
  | { action: "add" | "remove"; group: RuleGroup; value: string }
  | { action: "reset"; section: SecuritySection }
  | { action: "toggle"; value: boolean };

const { rulesPerList, commandLength, pathLength, domainLength } = SECURITY_CENTER_LIMITS;

/** The longest rule of each section, and the form in which the host stores one. */
const ruleForms: Record<SecuritySection, { longest: number; stored(rule: string): string }> = {
  commands: { longest: commandLength, stored: (rule) => rule },
  files: { longest: pathLength, stored: (rule) => rule.replace(/^%USERPROFILE%/i, "%USERPROFILE%") },
  network: { longest: domainLength, stored: (rule) => rule.toLowerCase() },
};

/**
 * Splits "files.ask" into "files" and "ask". The cast holds because every group name has this
 * form.
 */
const partsOf = (group: RuleGroup) => group.split(".") as [SecuritySection, "allow" | "ask" | "deny"];

export function rulesOf(settings: SecurityCenterSettings, group: RuleGroup): string[] {
  const [section, list] = partsOf(group);
  const lists: Partial<Record<typeof list, string[]>> = settings[section];
  // A section need not have every kind of list; a missing one reads as empty.
  return lists[list] ?? [];
}

/** Why a trimmed text cannot be added; null when only the host can tell. */
export function newRuleProblem(settings: SecurityCenterSettings, group: RuleGroup, rule: string): Message | null {
  const { longest } = ruleForms[partsOf(group)[0]];
  const rules = rulesOf(settings, group);
  // The first problem found is the one reported, so a duplicate in a full list is called a
  // duplicate.
  if (rule === "" || /\p{Cc}/u.test(rule)) return ["error.incomplete"];
  if (rule.length > longest) return ["error.tooLong", { limit: longest }];
  if (rules.some(isSameRule(group, rule))) return ["error.duplicate"];
  return rules.length >= rulesPerList ? ["error.listFull", { limit: rulesPerList }] : null;
}

/** An update carries its whole section, with the lists that the page doesn't show. */
export function updateFor(settings: SecurityCenterSettings, intent: SecurityRuleIntent): SecurityCenterUpdate {
  // Lets the host refuse the update if its rules have changed since this snapshot was read.
  const expectedRevision = settings.revision;
  if (intent.action === "reset") return { expectedRevision, resetSection: intent.section };
  if (intent.action === "toggle") return { expectedRevision, network: { ...settings.network, blockAll: intent.value } };

  const [section, list] = partsOf(intent.group);
  const isNamed = isSameRule(intent.group, intent.value);
  const rules = rulesOf(settings, intent.group);
  // A retry may meet newer rules that already contain the value; the list is then sent unchanged
  // and not with a second copy. Likewise, removing a rule that is already gone changes nothing.
  const withRule = rules.some(isNamed) ? rules : [...rules, intent.value];
  const changed = intent.action === "add" ? withRule : rules.filter((rule) => !isNamed(rule));
  return { expectedRevision, [section]: { ...settings[section], [list]: changed } };
}

/**
 * Matched against the host's wording, and the first match wins: a message that mentions both
 * wildcards and a domain is explained as a wildcard problem.
 */
const refusals: [RegExp, Message][] = [
  [/wildcards/i, ["error.wildcard"]],
  [/absolute|home path|environment|path rule/i, ["error.path"]],
  [/domain/i, ["error.domain"]],
  [/literal program|token prefix|command rule/i, ["error.command"]],
];

/**
 * Conflicts are tested before the refusals. A message that fits no pattern is shown as it is,
 * inside the general text.
 */
export function presentError(error: unknown): Message {
  if (isRevisionConflict(error)) return ["error.conflict"];
  const message = errorMessage(error);
  return refusals.find(([pattern]) => pattern.test(message))?.[1] ?? ["error.other", { message }];
}

/**
 * Trims both sides and compares them in stored form: "Example.COM" equals "example.com" in a
 * network list, while commands differ by case.
 */
function isSameRule(group: RuleGroup, rule: string): (other: string) => boolean {
  const { stored } = ruleForms[partsOf(group)[0]];
  return (other) => stored(other.trim()) === stored(rule.trim());
}
