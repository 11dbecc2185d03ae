import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../shared/session/session.ts";
import { overwritesOf } from "../../actions/files/overwrites.ts";
import { filesystemActionPlansForExecution } from "../../agent/side-effects/execution-plans.ts";
import type { FilesystemActionPlan } from "../../agent/side-effects/filesystem-action-plan.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { plannedFileOperation } from "../gate/files/file-operation.ts";
import { fileRulesOf } from "../security/file-rules.ts";

/**
 * Binds the approval of a file action to the rules of this moment, and to the files that its paths stand for now: the
 * user's answer then covers those files, and no others that a link may lead to later.
 */
export function withFilePermission(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  session: Session,
): ApprovalRequest {
  const plans = plansOf(host, approval, session);
  const operations = approval.filePermission?.operations ?? plans.map(plannedFileOperation);
  if (operations.length === 0) return approval;
  const globalSecurityRevision = host.securityCenterSettings.revision;
  const filePermission = { ...approval.filePermission, globalSecurityRevision, operations };
  return { ...approval, filePermission, overwrites: overwritesOf(plans, fileRulesOf(host)) };
}

function plansOf(host: CorvantaBackendHost, approval: ApprovalRequest, session: Session): FilesystemActionPlan[] {
  const suggestion = approval.kind === "command" && host.approvalCommandSuggestion(approval, session);
  if (!suggestion) return [];
  return filesystemActionPlansForExecution(host.pendingNativeFilesystemPlan(session, suggestion), suggestion) ?? [];
}
