// How far the user may widen an approval, and the grant that their choice issues.
import { dirname } from "node:path";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ApprovalResolutionRequest } from "../../../shared/approvals/approval-answers.ts";
import type { ApprovalRequest, FileAccessOperation } from "../../../shared/approvals/approval-request.ts";
import { type PermissionResource, PermissionScope } from "../../../shared/approvals/permission-access.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { UNCERTAIN_COMMAND_REASON } from "../commands/command-rules.ts";
import { GUARDED_PATH_REASON, UNEXAMINED_COMMAND_REASON } from "../commands/guarded-paths.ts";
import { PROJECT_PROGRAM_REASON } from "../commands/project-programs.ts";
import { STORED_PASSWORD_REASON } from "../commands/stored-passwords.ts";
import { approvalCommandSuggestion } from "../gate/commands/command-approval.ts";
import { commandPermissionDisplay } from "../gate/commands/command-display.ts";
import { commandPermission, commandResource } from "../gate/commands/command-permission.ts";
import { permissionOwner, permissionOwnerIfAny } from "../gate/permission-owner.ts";
import { assessFileTargets } from "../security/assess-file-targets.ts";
import { canonicalSecurityPath } from "../security/canonical-path.ts";
import { fileRulesOf } from "../security/file-rules.ts";
import { fileReadingTools, fileWritingTools } from "../security/file-targets.ts";
import { isSelfStartingFile } from "./self-starting-files.ts";
import { widerAccessRefusal } from "./wider-access.ts";

/** The codes by which the card explains that only this one run can be allowed, or why a rule doesn't cover it. */
const reasonCodes: Partial<Record<string, string>> = {
  [UNCERTAIN_COMMAND_REASON]: "uncertain_command",
  [UNEXAMINED_COMMAND_REASON]: "uncertain_command",
  [GUARDED_PATH_REASON]: "sensitive_path",
  [STORED_PASSWORD_REASON]: "sensitive_path",
  [PROJECT_PROGRAM_REASON]: "project_programs",
};

/** The approval with the decision about its command and the offer of grants as they are now. */
export function withCurrentPermissions(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  session: Session,
): ApprovalRequest {
  const { commandPermission: _decision, permissionApproval: _offer, ...bare } = approval;
  const owner = permissionOwnerIfAny(host, session.id);
  const offer = (reason: string, resources: PermissionResource[]) => ({
    revision: host.permissionAccess.revision,
    reason,
    options: (owner ? resources : []).map((resource, index) => {
      const definition = permissionCommandDefinition(host, approval, session);
      const canSave = !widerAccessRefusal(host, resource, owner, definition);
      return {
        id: resource.kind === "command" ? "command" : `file-${index}`,
        resource,
        scopes: PermissionScope.options.filter((scope) => scope !== "workspace" || canSave),
        canSave,
      };
    }),
  });

  const suggestion = approval.kind === "command" ? approvalCommandSuggestion(host, approval, session) : null;
  const permission = suggestion && commandPermission(host, session, suggestion);
  if (permission) {
    const policyRevision = permission.policy?.revision ?? 0;
    const resource = commandResource(suggestion, permission);
    const reason = reasonCodes[permission.reason] ?? "command";
    return {
      ...bare,
      commandPermission: {
        workspacePath: permission.workspacePath,
        policyRevision,
        workspaceRevision: policyRevision,
        globalSecurityRevision: permission.globalSecurityRevision,
        commandFingerprint: permission.fingerprint,
        command: commandPermissionDisplay(suggestion),
        // A guarded command is approved one run at a time.
        allowSession: permission.scopedReusable,
        reason: permission.reason,
        matchedRule: permission.matchedRule,
      },
      permissionApproval: offer(reason, resource ? [resource] : []),
    };
  }
  if (!approval.filePermission) return bare;

  const { operations } = approval.filePermission;
  const targets = operations.flatMap((operation) => operation.targets);
  const { decision, reason } = assessFileTargets(targets, fileRulesOf(host));
  const canWiden = decision !== "deny" && reason !== "sensitive_path" && reason !== "incomplete_preflight";
  return { ...bare, permissionApproval: offer(reason ?? "file", canWiden ? fileResources(operations) : []) };
}

/**
 * Issues what the user chose beyond this one action. Returns the approval with its offer at the new revision, since
 * its own grant must not make it look stale.
 */
export function grantFromApproval(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  session: Session,
  { scope, permissionChoice }: Pick<ApprovalResolutionRequest, "scope" | "permissionChoice">,
): ApprovalRequest {
  const { commandPermission: recorded, permissionApproval: offer } = approval;
  if (!permissionChoice) {
    if (scope === "session" && recorded?.allowSession) {
      const { workspacePath, policyRevision, commandFingerprint, globalSecurityRevision } = recorded;
      host.workspaceCommandPermissions.grant(
        workspacePath,
        session.id,
        policyRevision,
        commandFingerprint,
        globalSecurityRevision,
      );
    }
    return approval;
  }
  const option = offer?.options.find(({ id }) => id === permissionChoice.optionId);
  if (!offer || !option?.scopes.includes(permissionChoice.scope)) throw new Error("Permission option is unavailable.");
  host.permissionAccess.issue(
    permissionOwner(host, session.id, approval.turnMessageId),
    option.resource,
    permissionChoice.scope,
    approval.id,
    () => host.schedulePersist(),
    permissionCommandDefinition(host, approval, session),
  );
  return { ...approval, permissionApproval: { ...offer, revision: host.permissionAccess.revision } };
}

/** The approved command with its folder filled in, kept beside a grant to judge a later widening. */
export function permissionCommandDefinition(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  session: Session,
): CommandSuggestion | undefined {
  const suggestion = approvalCommandSuggestion(host, approval, session);
  if (!suggestion) return undefined;
  const workingDirectory =
    suggestion.workingDirectory ||
    host.workspaceCommandPermissionsProjection(session.workspacePath)?.workspacePath ||
    session.workspacePath;
  return { ...structuredClone(suggestion), workingDirectory };
}

/** Reading is offered for each target, writing for each folder that receives a file; transfers never. */
function fileResources(operations: FileAccessOperation[]): PermissionResource[] {
  const resources = new Map<string, PermissionResource>();
  for (const { operation, targets } of operations) {
    for (const { path, canonicalPath } of targets) {
      if (fileWritingTools.includes(operation) && isSelfStartingFile(canonicalPath)) continue;
      const folder = { path: dirname(path), canonicalPath: dirname(canonicalPath) };
      if (fileReadingTools.includes(operation)) {
        resources.set(`read ${canonicalPath}`, { kind: "file", path, canonicalPath, access: "read" });
      } else if (fileWritingTools.includes(operation) && canonicalSecurityPath(folder.path) === folder.canonicalPath) {
        // A target that is itself a link lies in another folder than the one that the user is shown.
        resources.set(`write ${folder.canonicalPath}`, { kind: "file", ...folder, access: "write_generated" });
      }
    }
  }
  return [...resources.values()];
}
