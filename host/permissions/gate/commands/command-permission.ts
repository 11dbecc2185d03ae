/*
 * Settles whether a terminal command is allowed, denied or put to the user. A suggestion goes
 * through the workspace and global rules first; text that the model wrote is then checked for what
 * it reaches, which can add a question but never softens a denial. Last, a matching grant can turn
 * a remaining question into permission. A `run_command` call joins the same path after its
 * suggestion has been rebuilt from the command text alone. The fingerprint, folder and revisions
 * in the decision are also what grants are looked up by, so they must describe the very command
 * that will run.
 */
import { homedir } from "node:os";
import type { CommandSuggestion } from "../../../../shared/agent/command-suggestion.ts";
import type { ToolCallUse } from "../../../../shared/agent/tool-records.ts";
import type {
  PermissionResource,
  WorkspaceCommandPermissionPolicy,
} from "../../../../shared/approvals/permission-access.ts";
import type { Session } from "../../../../shared/session/session.ts";
import {
  buildRunCommandSuggestionFromToolCall,
  isReadOnlyRunCommandToolCall,
} from "../../../agent/plans/command-suggestions.ts";
import { resolveRunCommandOperation } from "../../../agent/policy/run-command-operation.ts";
import { validateProviderToolCall } from "../../../agent/policy/validate-tool-call.ts";
import { hostPlatform, type Platform } from "../../../core/platform.ts";
import { getLatestUserPrompt } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { commandPermissionFingerprint } from "../../commands/command-fingerprint.ts";
import { type CommandRuleDecision, evaluateGlobalWorkspaceCommandPermission } from "../../commands/command-rules.ts";
import { aliasedCommands } from "../../commands/git-aliases.ts";
import { commandRequiresApproval } from "../../commands/guarded-commands.ts";
import { guardedPathReason } from "../../commands/guarded-paths.ts";
import { PROJECT_PROGRAM_REASON, repositoriesWithPrograms } from "../../commands/project-programs.ts";
import { PUBLICATION_APPROVAL_REASON, requiresPublicationApproval } from "../../commands/publication.ts";
import type { Place } from "../../commands/reached-paths.ts";
import { readsOnlyOpenPaths } from "../../commands/read-targets.ts";
import { emptyCommandRules } from "../../commands/rule-lists.ts";
import { printsPassword, STORED_PASSWORD_REASON } from "../../commands/stored-passwords.ts";
import { startedCommands } from "../../commands/syntax/started-commands.ts";
import { canonicalSecurityPath } from "../../security/canonical-path.ts";
import { fileRulesOf } from "../../security/file-rules.ts";
import { openApproval, permissionOwnerIfAny } from "../permission-owner.ts";
import { commandPermissionDisplay } from "./command-display.ts";
import { isRawProviderCommand, isTerminalCommand } from "./command-kinds.ts";

/** Computed afresh at every check and never stored; its revisions tell whether an earlier one still holds. */
export interface CommandPermissionDecision extends CommandRuleDecision {
  /**
   * Null when the host has no policy for the workspace; the command is then judged with empty
   * workspace rules and no grant can lift a question.
   */
  policy: WorkspaceCommandPermissionPolicy | null;
  globalSecurityRevision: number;
  fingerprint: string;
  workspacePath: string;
  /**
   * Null when neither the suggestion nor the workspace names a folder. `commandResource` then has
   * nothing to tie a grant to and returns null.
   */
  canonicalWorkingDirectory: string | null;
  /** A grant may cover this command. */
  scopedReusable: boolean;
}

/**
 * With `allowSession` false, `isGranted` gives up at once and `scopedReusable` becomes false too,
 * so no earlier grant can answer this question.
 */
const askOnce = (reason: string): CommandRuleDecision => ({
  decision: "ask",
  reason,
  matchedRule: null,
  allowSession: false,
});

/** Null for one of the host's own actions, which the command rules don't judge. */
export function commandPermission(
  host: CorvantaBackendHost,
  session: Session,
  suggestion: CommandSuggestion,
  legacyRequiresApproval?: boolean,
): CommandPermissionDecision | null {
  if (!isTerminalCommand(host, session, suggestion)) return null;
  // Used twice: as a default reason to ask, and below to keep scoped grants away from the command
  // even where a session grant is possible.
  const isGuarded = commandRequiresApproval(suggestion.command);
  const policy = host.workspaceCommandPermissionsProjection(session.workspacePath);
  const settings = host.securityCenterSettings.get();
  // A session without a workspace is judged in default mode even while full access is on.
  const isFullAccess = session.workspacePath !== "" && host.permissionAccess.isFullAccess();
  // A caller's `legacyRequiresApproval` replaces the permission level and the guard check, also
  // when it is false, because `??` falls back only on null or undefined.
  const byRules = evaluateGlobalWorkspaceCommandPermission(
    {
      suggestion,
      rules: policy?.rules ?? emptyCommandRules(),
      mode: isFullAccess ? "full" : "default",
      legacyRequiresApproval:
        legacyRequiresApproval ?? (suggestion.permissionLevel === "approval_required" || isGuarded),
      platform: hostPlatform(),
    },
    settings.commands,
  );

  const workspacePath = policy?.workspacePath ?? session.workspacePath;
  // `||` rather than `??`, so that an empty working directory also falls back to the workspace.
  const workingDirectory = suggestion.workingDirectory || workspacePath;
  const evaluation = isRawProviderCommand(host, session, suggestion)
    ? decisionWithReach(host, session, suggestion.command, { folder: workingDirectory, isFullAccess, byRules })
    : byRules;
  // A session grant is looked up by the policy's revision, so without a policy there is nothing to
  // bind it to.
  const allowSession = evaluation.allowSession && policy !== null;
  // `allowSession` stands after the spread on purpose: placed before it, the value from
  // `evaluation` would win and the policy check would be lost.
  const permission = {
    policy,
    globalSecurityRevision: settings.revision,
    fingerprint: commandPermissionFingerprint(suggestion, workspacePath),
    workspacePath,
    canonicalWorkingDirectory: workingDirectory ? canonicalSecurityPath(workingDirectory) : null,
    ...evaluation,
    allowSession,
    scopedReusable: allowSession && !isGuarded,
  };
  // Only a question can be lifted. A denial stays, whatever grants exist.
  const isLifted = permission.decision === "ask" && isGranted(host, session, suggestion, permission);
  return isLifted ? { ...permission, decision: "allow" } : permission;
}

/** The rules don't see what a command reaches and what git starts, so it can need a question although they allow it. */
function decisionWithReach(
  host: CorvantaBackendHost,
  session: Session,
  command: string,
  { folder, isFullAccess, byRules }: { folder: string; isFullAccess: boolean; byRules: CommandRuleDecision },
): CommandRuleDecision {
  // Comes first, because a reason to ask found further down would otherwise replace the denial
  // with a question.
  if (byRules.decision === "deny") return byRules;
  const [platform, homePath] = [hostPlatform(), homedir()];
  const onceReason =
    guardedPathReason(command, folder, fileRulesOf(host), { platform, homePath, isFullAccess }) ??
    guardedGitReason(command, folder, platform);
  // Applies under full access too, and also when the rules already ask: a question that a session
  // grant could have answered becomes one that has to be asked each time.
  if (onceReason) return askOnce(onceReason);
  // The search for project programs could only add a question, so it is skipped where the rules
  // ask already; full access skips it as well.
  if (byRules.decision === "ask" || isFullAccess) return byRules;
  // Unlike the reasons above, this one leaves `allowSession` true, so `isGranted` may still lift
  // the question.
  return startsNewPrograms(host, session, command, { folder, homePath, platform })
    ? { ...askOnce(PROJECT_PROGRAM_REASON), allowSession: true }
    : byRules;
}

/** Why a git command is always confirmed, whatever the rules allow, also when an alias hides what it does. */
function guardedGitReason(command: string, folder: string, platform: Platform): string | null {
  const written = startedCommands(command, platform);
  const aliased = aliasedCommands(written, folder, platform);
  // The publication test here looks at what the aliases expand to; the password test below takes
  // the written commands as well.
  if (aliased.some((one) => requiresPublicationApproval(one, platform))) return PUBLICATION_APPROVAL_REASON;
  return [...written, ...aliased].some((one) => printsPassword(one, platform)) ? STORED_PASSWORD_REASON : null;
}

/** Whoever has widened an approval of one git command has let the repository's programs run with the others too. */
function startsNewPrograms(host: CorvantaBackendHost, session: Session, command: string, place: Place): boolean {
  // One search object is handed to the scan of this command and to those of the granted commands.
  const search = { found: new Map() };
  const repositories = repositoriesWithPrograms(command, place, search);
  // Without repositories no owner is looked up, nothing is granted, and `every` on the empty list
  // makes the result false.
  const owner = repositories.length > 0 ? permissionOwnerIfAny(host, session.id) : null;
  // Each granted command is searched from its own working directory, since the same text can reach
  // another repository from another folder.
  const granted = (owner ? host.permissionAccess.resourcesOf(owner) : []).flatMap((resource) =>
    resource.kind === "command"
      ? repositoriesWithPrograms(resource.command, { ...place, folder: resource.workingDirectory }, search)
      : [],
  );
  // All repositories must be covered: if the command reaches A and B and the grants reach only A,
  // the question is asked.
  return !repositories.every((repository) => granted.includes(repository));
}

/** The decision for a `run_command` call of the model; null for a call that runs no command text. */
export function providerCommandPermission(
  host: CorvantaBackendHost,
  session: Session,
  call: ToolCallUse,
): CommandPermissionDecision | null {
  const platform = hostPlatform();
  if (resolveRunCommandOperation(call) !== "command") return null;
  // The call may not be validated yet, and a plan smuggled into it would make it look like an action of the host.
  const suggestion = buildRunCommandSuggestionFromToolCall({ ...call, input: { command: call.input.command } });
  if (!suggestion) return null;
  // Both must hold: a read-only command that reads a path outside the open ones still counts as
  // needing approval.
  const isHarmless =
    isReadOnlyRunCommandToolCall(call, platform) &&
    readsOnlyOpenPaths(suggestion.command, session.workspacePath, fileRulesOf(host), {
      platform,
    });
  return commandPermission(host, session, suggestion, !isHarmless);
}

/**
 * False for a denied command as well as for an allowed one or a call without a decision, so false
 * alone doesn't mean that the call may run.
 */
export function providerCommandNeedsApproval(host: CorvantaBackendHost, session: Session, call: ToolCallUse): boolean {
  return providerCommandPermission(host, session, call)?.decision === "ask";
}

/** Validates the model's command again, as it is shown and as it will really start; returns the refusal or null. */
export function rawTerminalValidationError(
  host: CorvantaBackendHost,
  session: Session,
  suggestion: CommandSuggestion,
): string | null {
  if (!isRawProviderCommand(host, session, suggestion)) return null;
  // Prefers the context stored with the open approval, so the command is checked under the
  // conditions of that turn; the session supplies a substitute when there is none.
  const context = openApproval(host, session.id)?.providerContinuation?.policyContext ?? {
    currentPrompt: getLatestUserPrompt(session) ?? "",
    workspacePath: session.workspacePath || null,
    attachmentPaths: (session.attachmentMemory ?? []).map(({ path }) => path),
    suppressNetworkSearch: false,
  };
  // The shown text and the program with its arguments can differ, so each must pass; the first
  // refusal is returned.
  for (const command of [suggestion.command, [suggestion.executable, ...suggestion.args].join(" ")]) {
    const call = { id: suggestion.id, name: "run_command", input: { operation: "command", command } };
    const validation = validateProviderToolCall(call, context);
    if (!validation.ok) return validation.result.content;
  }
  return null;
}

/** What a grant for this command names; null when none may cover it. */
export function commandResource(
  suggestion: CommandSuggestion,
  { scopedReusable, fingerprint, canonicalWorkingDirectory: workingDirectory }: CommandPermissionDecision,
): PermissionResource | null {
  // A null here closes the scoped grants to the command but not the session grants, which
  // `isGranted` tries first.
  if (!scopedReusable || workingDirectory === null) return null;
  return { kind: "command", command: commandPermissionDisplay(suggestion), fingerprint, workingDirectory };
}

function isGranted(
  host: CorvantaBackendHost,
  session: Session,
  suggestion: CommandSuggestion,
  permission: CommandPermissionDecision,
): boolean {
  const { policy, allowSession, workspacePath, fingerprint, globalSecurityRevision } = permission;
  if (!policy || !allowSession) return false;
  // The lookup carries the current policy and settings revisions besides the fingerprint, so it
  // asks about the rules as they stand now.
  if (
    host.workspaceCommandPermissions.hasGrant(
      workspacePath,
      session.id,
      policy.revision,
      fingerprint,
      globalSecurityRevision,
    )
  ) {
    return true;
  }
  // A guarded command has no resource, so this second way never lifts it; only the session grant
  // above can.
  const owner = permissionOwnerIfAny(host, session.id);
  const resource = commandResource(suggestion, permission);
  return owner !== null && resource !== null && host.permissionAccess.permits(owner, resource);
}
