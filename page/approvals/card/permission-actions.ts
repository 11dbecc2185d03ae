// The decisions that an approval offers, from the approval alone.
import type { ApprovalRequest, FileAccessOperation } from "../../../shared/approvals/approval-request.ts";
import type { PermissionOption, PermissionScope } from "../../../shared/approvals/permission-access.ts";
import { commandWorkspaceKey } from "../../../shared/paths.ts";
import { t } from "./texts.ts";

export interface PermissionChoice {
  optionId: string;
  scope: PermissionScope;
}

/** Beside "reject" and "approve" once, which every approval offers. */
export interface OfferedDecisions {
  /** The one option that covers the whole request for the rest of the session. */
  sessionOption: PermissionOption | null;
  /** Without such an option: the same command may still be allowed for the session. */
  commandSession: boolean;
  /** The commit may also be made without the programs that the project adds to it. */
  withoutPrograms: boolean;
  /** Why there is no more than that, or why the user is asked at all. */
  note: string | null;
}

const operationsByAccess = {
  read: ["read_file", "view_image", "glob_search", "grep_search"],
  write_generated: ["write_file", "edit_file"],
};

export function renderPermissionApprovalActions(approval: ApprovalRequest): OfferedDecisions {
  const options = approval.permissionApproval?.options.filter(({ scopes }) => scopes.includes("session")) ?? [];
  const [only] = options;
  const sessionOption = only && options.length === 1 && covers(only, approval) ? only : null;
  const commandSession = !sessionOption && !approval.filePermission && allowsCommandSession(approval);
  const reason = onceOnlyReason(approval);
  const withoutPrograms = (approval.commit?.programs.length ?? 0) > 0;
  const offered = { sessionOption, commandSession, withoutPrograms };
  if (reason) return { ...offered, note: t(reason) };
  if (approval.permissionApproval?.reason === "project_programs") return { ...offered, note: t("project_programs") };
  return { ...offered, note: options.length > 0 && !sessionOption ? t("onlyOnce") : null };
}

export function allowsCommandSession(approval: ApprovalRequest): boolean {
  return approval.commandPermission?.allowSession === true && onceOnlyReason(approval) === null;
}

function onceOnlyReason({ permissionApproval }: ApprovalRequest): "sensitive_path" | "uncertain_command" | null {
  const reason = permissionApproval?.reason;
  return reason === "sensitive_path" || reason === "uncertain_command" ? reason : null;
}

function covers({ resource }: PermissionOption, { filePermission }: ApprovalRequest): boolean {
  if (!filePermission) return resource.kind === "command";
  if (resource.kind !== "file") return false;
  const isCovered = ({ operation, targets }: FileAccessOperation) =>
    operationsByAccess[resource.access].includes(operation) &&
    targets.length > 0 &&
    targets.every(({ canonicalPath }) => liesWithin(canonicalPath, resource.canonicalPath));
  return filePermission.operations.length > 0 && filePermission.operations.every(isCovered);
}

function liesWithin(path: string, folder: string): boolean {
  const [pathKey, folderKey] = [commandWorkspaceKey(path), commandWorkspaceKey(folder)];
  return pathKey === folderKey || pathKey.startsWith(folderKey.endsWith("/") ? folderKey : `${folderKey}/`);
}
