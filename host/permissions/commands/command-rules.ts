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

/** What a command starts. Each list of rules is held against the same reading, which takes a while for a long text. */
interface Reading {
  extracted: ExtractedCommands;
  started: string[][];
  /** What a rule that restricts looks at. */
  seen: string[][];
}

function read(tokens: string[], platform: Platform): Reading {
  const extracted = extractCommands(tokens, platform);
  const started = extracted.commands.flatMap((command) => [command, ...indirectCommands(command, platform)]);
  const pipViews = started.map((command) => pipView(command, platform)).filter((view) => view !== null);
  return { extracted, started, seen: [...started, ...extracted.wrappers, ...pipViews] };
}

const readAsStarted = ({ suggestion: { executable, args }, platform }: CommandRuleInput) =>
  read([executable, ...args], platform);

export function evaluateCommandPermission(
  input: CommandRuleInput,
  { extracted, started, seen }: Reading = readAsStarted(input),
): CommandRuleDecision {
  const { platform, legacyRequiresApproval } = input;
  const rules = normalizeCommandPermissionRules(input.rules);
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

interface Readings {
  asStarted: Reading;
  /** The text that the platform's shell carries, without what the host itself puts before it. */
  asWritten: Reading | null;
}

function readingsOf(input: CommandRuleInput): Readings {
  const { suggestion, platform } = input;
  const shellOptions = platform === "win32" ? suggestion.args.slice(0, -1) : ["-c"];
  const written = [suggestion.executable, ...shellOptions, suggestion.command];
  return {
    asStarted: readAsStarted(input),
    asWritten: isShellInvocation(suggestion, platform) ? read(written, platform) : null,
  };
}

/** Judges the platform's shell by what it carries. */
export function evaluateWorkspaceCommandPermission(
  input: CommandRuleInput,
  { asStarted, asWritten }: Readings = readingsOf(input),
): CommandRuleDecision {
  const decision = evaluateCommandPermission(input, asStarted);
  return decision.decision === "deny" || !asWritten ? decision : evaluateCommandPermission(input, asWritten);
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
  const readings = readingsOf(input);
  const workspace = evaluateWorkspaceCommandPermission(input, readings);
  // With the built-in requirement on, "allow" can only come from a rule or from full access.
  const global = evaluateWorkspaceCommandPermission(
    { ...input, rules: globalRules, legacyRequiresApproval: true },
    readings,
  );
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
