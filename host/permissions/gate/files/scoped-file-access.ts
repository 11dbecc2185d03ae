// The file operations that need no answer from the user, because a grant or full access covers them.
import type { CommandSuggestion } from "../../../../shared/agent/command-suggestion.ts";
import type { PermissionOwner } from "../../../../shared/approvals/permission-access.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { replacesUnknownText } from "../../../actions/files/known-texts.ts";
import type { FileHandlingPlan } from "../../../actions/generated-content.ts";
import { filesystemActionPlansForExecution } from "../../../agent/side-effects/execution-plans.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { isSelfStartingFile } from "../../grants/self-starting-files.ts";
import { assessFileTargets } from "../../security/assess-file-targets.ts";
import { pathWithinWorkspace } from "../../security/canonical-path.ts";
import { fileRulesOf } from "../../security/file-rules.ts";
import { fileReadingTools, fileWritingTools } from "../../security/file-targets.ts";
import { isRawProviderCommand, pendingNativeFilesystemPlan } from "../commands/command-kinds.ts";
import { type FileCallAccess, plannedFileOperation } from "./file-operation.ts";

export function scopedFileAllowed(
  host: CorvantaBackendHost,
  owner: PermissionOwner,
  file: FileCallAccess,
  includeFullAccess = true,
): boolean {
  // Must come before the preflight check, which would turn away a read that full access covers
  // although the search of its folder was incomplete.
  if (includeFullAccess && fullAccessWorkspaceReadAllowed(host, owner, file)) return true;
  const { decision, reason, targets, allowedPaths, recursivePreflight } = file.assessment;
  // No grant reaches past these: a denial, a sensitive path, or a tree that wasn't searched to its
  // end and may hold paths nobody has judged.
  if (decision === "deny" || reason === "sensitive_path" || !recursivePreflight.complete) return false;
  const grants = host.permissionAccess;
  // A path that the rules ask about isn't spared by full access, but a grant for it can still
  // count below.
  if (includeFullAccess && reason !== "configured_ask" && grants.isFullAccess(owner)) return true;
  // Grants for files don't extend to commands; from here on a command's file access is refused.
  if (file.call.name === "run_command") return false;

  const access = fileWritingTools.includes(file.call.name) ? "write_generated" : "read";
  // One uncovered target fails the call: a write to two files with a grant for one returns false.
  return targets.every(({ path, canonicalPath }) => {
    const isGranted = grants.permits(owner, { kind: "file", path, canonicalPath, access });
    if (access === "read") return isGranted;
    // Even a write grant doesn't cover a file that starts by itself.
    if (isSelfStartingFile(canonicalPath)) return false;
    // For a write, a rule that allows this exact path can stand in for the grant, but the target
    // check on the next line applies either way.
    const isAllowedByRule = decision === "allow" && allowedPaths.includes(path);
    return (isGranted || isAllowedByRule) && grants.generatedTargetIsSafe(owner, path);
  });
}

/** Holds for a workspace too large for the preflight too, or full access could not search it. */
export function fullAccessWorkspaceReadAllowed(
  host: CorvantaBackendHost,
  owner: PermissionOwner,
  { call, assessment: { decision, reason, targets } }: FileCallAccess,
): boolean {
  // The targets must all lie in the owner's workspace, so a read of one file inside and one
  // outside isn't covered.
  return (
    host.permissionAccess.isFullAccess(owner) &&
    decision !== "deny" &&
    reason !== "sensitive_path" &&
    reason !== "configured_ask" &&
    fileReadingTools.includes(call.name) &&
    targets.every(({ path }) => pathWithinWorkspace(owner.workspacePath, path))
  );
}

/** Whether full access lets the host carry out the file plan of this suggestion without asking. */
export function fullAccessNativeFileAllowed(
  host: CorvantaBackendHost,
  session: Session,
  suggestion: CommandSuggestion,
): boolean {
  if (!session.workspacePath || !host.permissionAccess.isFullAccess()) return false;
  // Needed although the pending plan is null for such a command: `plannedFileActions` also
  // receives the suggestion itself.
  if (isRawProviderCommand(host, session, suggestion)) return false;
  const plans = plannedFileActions(pendingNativeFilesystemPlan(host, session, suggestion), suggestion);
  // An empty list must fail, or a suggestion without file actions would count as allowed. One
  // action that would replace unknown text sends the whole plan to the user.
  if (plans.length === 0 || plans.some((plan) => replacesUnknownText(host, session.id, plan))) return false;
  // A plan with a source counts with both ends, so one move and one write give three targets,
  // which are judged together.
  const targets = plans.map(plannedFileOperation).flatMap((operation) => operation.targets);
  return assessFileTargets(targets, fileRulesOf(host)).decision === "allow";
}

/**
 * Turns a missing result into an empty list, which the caller's length test relies on.
 */
export function plannedFileActions(plan: FileHandlingPlan | null, suggestion: CommandSuggestion) {
  return filesystemActionPlansForExecution(plan, suggestion) ?? [];
}
