import type { ApprovalRequest, FileAccessOperation } from "../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../shared/session/session.ts";
import { filesystemActionPlansForExecution } from "../../agent/side-effects/execution-plans.ts";
import type { FilesystemActionPlan } from "../../agent/side-effects/filesystem-action-plan.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { fileInputFingerprint } from "../gate/file-operation.ts";
import { canonicalSecurityPath } from "../security/canonical-path.ts";

/**
 * Binds the approval of a file action to the rules of this moment, and to the files that its paths stand for now: the
 * user's answer then covers those files, and no others that a link may lead to later.
 */
export function withFilePermission(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  session: Session,
): ApprovalRequest {
  const operations = approval.filePermission?.operations ?? plansOf(host, approval, session).map(operationOf);
  if (operations.length === 0) return approval;
  const globalSecurityRevision = host.securityCenterSettings.revision;
  return { ...approval, filePermission: { ...approval.filePermission, globalSecurityRevision, operations } };
}

function plansOf(host: CorvantaBackendHost, approval: ApprovalRequest, session: Session): FilesystemActionPlan[] {
  const suggestion = approval.kind === "command" && host.approvalCommandSuggestion(approval, session);
  if (!suggestion) return [];
  return filesystemActionPlansForExecution(host.pendingNativeFilesystemPlan(session, suggestion), suggestion) ?? [];
}

function operationOf(plan: FilesystemActionPlan, index: number): FileAccessOperation {
  const paths = "sourcePath" in plan ? [plan.sourcePath, plan.destinationPath] : [plan.destinationPath];
  const tree = plan.kind.endsWith("_directory") && { recursive: true };
  return {
    toolCallId: `generated-${index}`,
    operation: plan.kind,
    inputFingerprint: fileInputFingerprint(plan),
    targets: paths.map((path) => ({ path, canonicalPath: canonicalSecurityPath(path), ...tree })),
  };
}
