import type { CommandPermissionRules } from "../../../shared/approvals/permission-access.ts";
import { SECURITY_CENTER_LIMITS } from "../../../shared/approvals/security-center.ts";
import { isRecord } from "../../../shared/rules.ts";
import { parseShell } from "./syntax/parse-shell.ts";

const { rulesPerList, commandLength } = SECURITY_CENTER_LIMITS;

export const emptyCommandRules = (): CommandPermissionRules => ({ deny: [], ask: [], allow: [] });

/** Returns the three lists trimmed and without duplicates, or throws for the first entry that is no rule. */
export function normalizeCommandPermissionRules(value: unknown): CommandPermissionRules {
  if (!isRecord(value)) throw new Error("Command permission rules must contain deny, ask, and allow lists.");
  return { deny: ruleList("deny", value.deny), ask: ruleList("ask", value.ask), allow: ruleList("allow", value.allow) };
}

/** The program and the arguments that a command must begin with; null for a text that is not one plain command. */
export function ruleTokens(rule: string): string[] | null {
  const { commands, uncertain } = parseShell(rule, "literal");
  return !uncertain && commands.length === 1 && commands[0]![0] ? commands[0]! : null;
}

function ruleList(name: string, entries: unknown): string[] {
  if (!Array.isArray(entries) || entries.length > rulesPerList) {
    throw new Error(`Invalid ${name} rule list (maximum ${rulesPerList}).`);
  }
  const rules = new Set<string>();
  const invalid = (problem: string) => new Error(`Invalid ${name} rule at line ${rules.size + 1}: ${problem}`);
  for (const entry of entries) {
    if (typeof entry !== "string" || /[\p{Cc}\u2028\u2029]/u.test(entry)) {
      throw invalid("Command rules must be single-line strings without control characters.");
    }
    const rule = entry.trim();
    if (rule.length > commandLength || /[*?]/.test(rule) || !ruleTokens(rule)) {
      throw invalid(
        `Command rules must be literal program names or token prefixes (maximum ${commandLength} characters).`,
      );
    }
    rules.add(rule);
  }
  return [...rules];
}
