// Decides from lists of rules whether a command is denied, must be confirmed or may run.
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { CommandPermissionRules } from "../../../shared/approvals/permission-access.ts";
import type { PermissionDecision } from "../../../shared/approvals/security-center.ts";
import type { Platform } from "../../core/platform.ts";
import { hasActiveOption } from "./active-options.ts";
import { PUBLICATION_APPROVAL_REASON, requiresPublicationApproval } from "./publication.ts";
import { normalizeCommandPermissionRules, ruleTokens } from "./rule-lists.ts";
import { isShellInvocation } from "./shell-invocation.ts";
import { executableMatches, executableName, isInstalledProgram, isProgramPath } from "./syntax/executable-name.ts";
import { type ExtractedCommands, extractCommands } from "./syntax/extract-commands.ts";
import { indirectCommands, pipView } from "./syntax/indirect-commands.ts";

export interface CommandRuleInput {
  suggestion: CommandSuggestion;
  rules: CommandPermissionRules;
  mode: "default" | "full";
  /** Whether the command asks when no rule decides. */
  legacyRequiresApproval: boolean;
  platform: Platform;
}

export interface CommandRuleDecision {
  decision: PermissionDecision;
  reason: string;
  matchedRule: string | null;
  /** An approval of this command may be reused for the rest of the session. */
  allowSession: boolean;
}

export const UNCERTAIN_COMMAND_REASON = "Command syntax cannot be determined safely.";

export function evaluateCommandPermission(input: CommandRuleInput): CommandRuleDecision {
  const { suggestion, platform, legacyRequiresApproval } = input;
  const rules = normalizeCommandPermissionRules(input.rules);
  const extracted = extractCommands([suggestion.executable, ...suggestion.args], platform);
  const started = extracted.commands.flatMap((command) => [command, ...indirectCommands(command, platform)]);
  const pipViews = started.map((command) => pipView(command, platform)).filter((view) => view !== null);
  const seen = [...started, ...extracted.wrappers, ...pipViews];
  const restricts = (rule: string) => {
    const prefix = ruleTokens(rule)!;
    return seen.some((command) => beginsWith(command, prefix, platform, true));
  };

  const denyRule = rules.deny.find(restricts);
  if (denyRule) return { ...decided("deny", "Command matches a deny rule."), matchedRule: denyRule };
  if (started.some((command) => requiresPublicationApproval(command, platform))) {
    return decided("ask", PUBLICATION_APPROVAL_REASON);
  }
  const askRule = rules.ask.find(restricts);
  if (askRule) {
    return {
      ...decided("ask", "Command matches an ask rule."),
      matchedRule: askRule,
      allowSession: !extracted.uncertain,
    };
  }
  if (input.mode === "full") return decided("allow", "Full access mode permits this command.");
  if (extracted.uncertain) return decided("ask", UNCERTAIN_COMMAND_REASON);
  if (isAllowed(extracted, rules.allow, platform)) return decided("allow", "All commands match allow rules.");
  return {
    decision: legacyRequiresApproval ? "ask" : "allow",
    reason: "No complete rule match; using the existing command approval policy.",
    matchedRule: null,
    allowSession: legacyRequiresApproval,
  };
}

/** Judges the platform shell by the command text that it carries, without what the host itself puts before it. */
export function evaluateWorkspaceCommandPermission(input: CommandRuleInput): CommandRuleDecision {
  const { suggestion, platform } = input;
  const asStarted = evaluateCommandPermission(input);
  if (asStarted.decision === "deny" || !isShellInvocation(suggestion, platform)) return asStarted;
  const shellOptions = platform === "win32" ? suggestion.args.slice(0, -1) : ["-c"];
  return evaluateCommandPermission({
    ...input,
    suggestion: { ...suggestion, args: [...shellOptions, suggestion.command] },
  });
}

/** What decides between the global and the workspace's rules, strongest first; the global side wins a tie. */
const precedence: ((side: CommandRuleDecision) => boolean)[] = [
  ({ decision }) => decision === "deny",
  ({ reason }) => reason === PUBLICATION_APPROVAL_REASON,
  ({ decision, matchedRule }) => decision === "ask" && matchedRule !== null,
  ({ decision, allowSession }) => decision === "ask" && !allowSession,
];

export function evaluateGlobalWorkspaceCommandPermission(
  input: CommandRuleInput,
  globalRules: CommandPermissionRules,
): CommandRuleDecision {
  const workspace = evaluateWorkspaceCommandPermission(input);
  // With the built-in requirement on, "allow" can only come from a rule or from full access.
  const global = evaluateWorkspaceCommandPermission({ ...input, rules: globalRules, legacyRequiresApproval: true });
  for (const applies of precedence) {
    const deciding = [global, workspace].find(applies);
    if (deciding) return deciding;
  }
  return global.decision === "allow" ? global : workspace;
}

/**
 * A rule allows a program as the user knows it: not another file of the same name, not with variables that change what
 * it runs, and not as another user.
 */
function isAllowed({ commands, wrappers, setsVariables }: ExtractedCommands, rules: string[], platform: Platform) {
  const isPlainWrapper = ([program = ""]: string[]) =>
    isInstalledProgram(program, platform) && executableName(program, platform) !== "sudo";
  if (setsVariables || !wrappers.every(isPlainWrapper)) return false;
  const prefixes = rules.map((rule) => ruleTokens(rule)!);
  // `find` can start others, which need a rule of their own.
  const started = commands.flatMap((command) =>
    executableName(command[0]!, platform) === "find" ? [command, ...indirectCommands(command, platform)] : [command],
  );
  return started.every((command) =>
    prefixes.some(
      (prefix) =>
        beginsWith(command, prefix, platform, false) &&
        (isProgramPath(prefix[0]!, platform) || isInstalledProgram(command[0]!, platform)) &&
        !hasActiveOption(command, prefix.length, platform),
    ),
  );
}

function beginsWith(command: string[], [program = "", ...args]: string[], platform: Platform, restrictive: boolean) {
  return (
    executableMatches(program, command[0] ?? "", platform, restrictive) &&
    args.every((argument, index) => argument === command[index + 1])
  );
}

function decided(decision: PermissionDecision, reason: string): CommandRuleDecision {
  return { decision, reason, matchedRule: null, allowSession: false };
}
