export { grantFromApproval, permissionCommandDefinition, withCurrentPermissions } from "../grants/grant-offers.ts";
export { refreshPermissionPolicy } from "../policy-summary.ts";
export { findProjectFile, readProjectFile, readProjectFileSync } from "../security/project-files.ts";
export * from "../settings.ts";
export { commandApprovalTicket, validCommandApprovalTicket } from "./approval-ticket.ts";
export { executeAllowedProviderCommand } from "./commands/allowed-provider-command.ts";
export {
  approvalCommandSuggestion,
  commandApprovalIsCurrent,
  refreshStaleCommandApproval,
  requestCommandPermissionApproval,
} from "./commands/command-approval.ts";
export { isRawProviderCommand, isTerminalCommand, pendingNativeFilesystemPlan } from "./commands/command-kinds.ts";
export {
  commandPermission,
  providerCommandNeedsApproval,
  providerCommandPermission,
  rawTerminalValidationError,
} from "./commands/command-permission.ts";
export { continuationCoversFileOperation, providerFileNeedsApproval } from "./files/continued-file-access.ts";
export { fileCallPolicy, fileValidationPolicy } from "./files/file-call-policy.ts";
export { fileCallForPolicy, fileOperation, filePermissionIsCurrent } from "./files/file-operation.ts";
export {
  fullAccessNativeFileAllowed,
  fullAccessWorkspaceReadAllowed,
  scopedFileAllowed,
} from "./files/scoped-file-access.ts";
export { executeScopedGeneratedPlan, generatedPlanAllowed } from "./files/scoped-generated-write.ts";
export { captureCommandPendingIntent, pendingIntentAfterFileApprovalCancellation } from "./pending-intent.ts";
export { permissionOwner } from "./permission-owner.ts";
