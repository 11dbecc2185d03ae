import { hash } from "node:crypto";
import type { ToolCallUse } from "../../../../shared/agent/tool-records.ts";
import type { ApprovalRequest, FileAccessOperation } from "../../../../shared/approvals/approval-request.ts";
import { canonicalJson } from "../../../../shared/canonical-json.ts";
import { isText } from "../../../../shared/rules.ts";
import { normalizeReadFileToolCall } from "../../../agent/policy/read-arguments.ts";
import type { FilesystemActionPlan } from "../../../agent/side-effects/filesystem-action-plan.ts";
import type { TurnEvidenceLedger } from "../../../context/evidence/ledger.ts";
import { executionAbortContext } from "../../../core/call-contexts.ts";
import { canonicalDigest } from "../../../core/canonical-digest.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { assessFileTargets, type FileTargetAssessment } from "../../security/assess-file-targets.ts";
import {
  canonicalSecurityPath,
  canonicalSecurityTargetsMatch,
  type PathBinding,
} from "../../security/canonical-path.ts";
import { fileRulesOf } from "../../security/file-rules.ts";
import {
  fileOperationName,
  fileSearchTools,
  fileToolTargets,
  normalizeFilePolicyToolCall,
} from "../../security/file-targets.ts";

/** A tool call that touches files, with what the rules say about it. */
export interface FileCallAccess {
  call: ToolCallUse;
  assessment: FileTargetAssessment;
  operation: FileAccessOperation;
}

/** A read is judged by the file that it will open, which the model may name by its reference in the turn. */
export function fileCallForPolicy(
  _host: CorvantaBackendHost,
  toolCall: ToolCallUse,
  ledger: TurnEvidenceLedger | null | undefined,
  workspacePath: string | null,
): ToolCallUse {
  const call = normalizeReadFileToolCall(toolCall);
  const path = ledger && call.name === "read_file" ? resolvedReadPath(call, ledger) : null;
  return normalizeFilePolicyToolCall(path ? { ...call, input: { ...call.input, path } } : call, workspacePath);
}

/** Null for a call that touches no file. */
export function fileOperation(
  host: CorvantaBackendHost,
  toolCall: ToolCallUse,
  workspacePath: string | null,
  ledger?: TurnEvidenceLedger | null,
): FileCallAccess | null {
  const call = fileCallForPolicy(host, toolCall, ledger, workspacePath);
  const targets = fileToolTargets(call, workspacePath);
  if (targets.length === 0) return null;
  const assessment = assessFileTargets(targets, fileRulesOf(host), {
    signal: executionAbortContext.getStore(),
    // The searches follow no links.
    ...(fileSearchTools.includes(call.name) && { maxEntries: 0 }),
  });
  const operation = {
    toolCallId: call.id,
    operation: fileOperationName(call),
    inputFingerprint: fileInputFingerprint(call.input),
    targets: assessment.targets,
  };
  return { call, assessment, operation };
}

/** An action of the host's own file plan as the operation that a permission names. */
export function plannedFileOperation(plan: FilesystemActionPlan, index: number): FileAccessOperation {
  const paths = "sourcePath" in plan ? [plan.sourcePath, plan.destinationPath] : [plan.destinationPath];
  const tree = plan.kind.endsWith("_directory") && { recursive: true };
  return {
    toolCallId: `generated-${index}`,
    operation: plan.kind,
    inputFingerprint: canonicalDigest(plan),
    targets: paths.map((path) => ({ path, canonicalPath: canonicalSecurityPath(path), ...tree })),
  };
}

export const fileInputFingerprint = (input: unknown): string => hash("sha256", canonicalJson(input));

export const isSameFileOperation = (left: FileAccessOperation, right: FileAccessOperation): boolean =>
  left.inputFingerprint === right.inputFingerprint && canonicalJson(left) === canonicalJson(right);

/** True while the rules, the grants and the targets are what they were when the permission was taken. */
export function filePermissionIsCurrent(
  host: CorvantaBackendHost,
  approval: ApprovalRequest | null | undefined,
  additionalTargets: readonly PathBinding[] = [],
): boolean {
  if (!approval?.filePermission) return stillMatch(additionalTargets);
  const { operations, pathBindings = [] } = approval.filePermission;
  const approved = [...operations.flatMap(({ targets }) => targets), ...pathBindings];
  return filePermissionCovers(host, approval, [...approved, ...additionalTargets]);
}

/**
 * The same for some of the targets. An approval can name thousands: all are looked at before the first of its operations,
 * and each once more right before its own.
 */
export function filePermissionCovers(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  targets: readonly PathBinding[],
): boolean {
  const grantRevisions = [host.scopedFileAuthorityRevisions.get(approval), approval.permissionApproval?.revision];
  return (
    approval.filePermission?.globalSecurityRevision === host.securityCenterSettings.revision &&
    grantRevisions.every((revision) => revision === undefined || revision === host.permissionAccess.revision) &&
    stillMatch(targets)
  );
}

function stillMatch(targets: readonly PathBinding[]): boolean {
  try {
    return canonicalSecurityTargetsMatch(targets);
  } catch {
    // A path that is refused today is not the path that was approved.
    return false;
  }
}

function resolvedReadPath({ input }: ToolCallUse, ledger: TurnEvidenceLedger): string | null {
  const resolution = ledger.resolveReadTarget({
    resourceRef: isText(input.resource_ref) ? input.resource_ref : undefined,
    requestedPath: isText(input.path) ? input.path : undefined,
  });
  return resolution.kind === "resolved" ? resolution.resource.displayValue : null;
}
