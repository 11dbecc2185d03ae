/*
 * Judges file targets by the host's file rules, and tells whether an earlier approval still fits
 * targets judged that way. The rules are read anew at each call, so an assessment follows the
 * rules of that moment.
 */
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { executionAbortContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { filePermissionCovers } from "../../permissions/gate/files/file-operation.ts";
import {
  type AssessedFileTarget,
  assessFileTargets,
  type FileTargetAssessment,
} from "../../permissions/security/assess-file-targets.ts";
import { fileRulesOf } from "../../permissions/security/file-rules.ts";
import type { FileTarget } from "../../permissions/security/file-targets.ts";

export function assessForRun(host: CorvantaBackendHost, targets: readonly FileTarget[]): FileTargetAssessment {
  return assessFileTargets(targets, fileRulesOf(host), { signal: executionAbortContext.getStore() });
}

/** True when the approval is this session's, still holds, and names every one of the targets. */
export function approvalCoversTargets(
  host: CorvantaBackendHost,
  approval: ApprovalRequest | undefined,
  sessionId: string,
  targets: readonly AssessedFileTarget[],
): boolean {
  if (!approval?.filePermission || approval.sessionId !== sessionId) return false;
  // The canonical path is part of the key, so a link that leads elsewhere since the approval no
  // longer matches. A missing recursive counts as false.
  const key = ({ path, canonicalPath, recursive = false }: AssessedFileTarget) =>
    JSON.stringify([path, canonicalPath, recursive]);
  // Targets of all the approval's operations count together.
  const approved = new Set(approval.filePermission.operations.flatMap((operation) => operation.targets.map(key)));
  return targets.every((target) => approved.has(key(target))) && filePermissionCovers(host, approval, targets);
}
