// When two approvals are the same one, and which surface asks for an approval.
import type { ApprovalIdentity } from "../../shared/approvals/approval-answers.ts";
import type { ApprovalKind, ApprovalRequest } from "../../shared/approvals/approval-request.ts";

type MaybeApproval = ApprovalRequest | null | undefined;

/** Changes with everything that a decision is bound to, and not with the approval's wording. */
export type ApprovalRequestIdentity = string;

export function approvalRequestIdentity(approval: ApprovalRequest): ApprovalRequestIdentity;
export function approvalRequestIdentity(approval: MaybeApproval): ApprovalRequestIdentity | null;
export function approvalRequestIdentity(approval: MaybeApproval): ApprovalRequestIdentity | null {
  if (!approval) return null;
  const { commandPermission: command, filePermission: files, permissionApproval: offer } = approval;
  // Inside an array JSON writes null for whatever is missing.
  return JSON.stringify([
    approval.id,
    approval.sessionId,
    approval.operationId,
    approval.submissionId,
    approval.ownershipRevision,
    approval.turnMessageId,
    command && [
      command.workspacePath,
      command.policyRevision,
      command.workspaceRevision,
      command.globalSecurityRevision,
      command.commandFingerprint,
    ],
    files && [
      files.globalSecurityRevision,
      files.operations.map(({ toolCallId, operation, inputFingerprint, targets }) => [
        toolCallId,
        operation,
        inputFingerprint,
        targets.map(({ path, canonicalPath, recursive }) => [path, canonicalPath, recursive === true]),
      ]),
      (files.pathBindings ?? []).map(({ path, canonicalPath }) => [path, canonicalPath]),
    ],
    offer && [
      offer.revision,
      offer.reason,
      offer.options.map(({ id, resource, scopes, canSave }) => [id, resource, scopes, canSave]),
    ],
  ]);
}

/** Named one by one: the card can't allow what it can't show. */
export const permissionKinds: readonly ApprovalKind[] = [
  "command",
  "commit",
  "file_access",
  "skill_install",
  "feishu_doc_create",
  "node_project",
  "website_cloner_evidence",
  "game_live_demo",
  "wecom_operation",
  "wecom_read_grant",
];

/** True for an approval that is answered on the card above the composer. */
export function isPermissionApproval(approval: MaybeApproval): boolean {
  if (!approval) return false;
  return Boolean(approval.commandPermission || approval.filePermission) || permissionKinds.includes(approval.kind);
}

export function isPptDeliveryChoiceApproval(approval: MaybeApproval): boolean {
  return approval?.kind === "ppt_stage" && approval.pptCorvanta?.stage === "delivery";
}

/** The members by which a request to the host names the approval as the page saw it. */
export function approvalAddress(approval: ApprovalRequest): ApprovalIdentity {
  const { id: approvalId, sessionId, operationId, submissionId, ownershipRevision } = approval;
  return { approvalId, sessionId, operationId, submissionId, ownershipRevision };
}
