export { grantFromApproval, permissionCommandDefinition, withCurrentPermissions } from "../grants/grant-offers.ts";
export { refreshPermissionPolicy } from "../policy-summary.ts";
export * from "../settings.ts";
export { executeAllowedProviderCommand } from "./allowed-provider-command.ts";
export { commandApprovalTicket, validCommandApprovalTicket } from "./approval-ticket.ts";
export {
  approvalCommandSuggestion,
  commandApprovalIsCurrent,
  refreshStaleCommandApproval,
  requestCommandPermissionApproval,
} from "./command-approval.ts";
export { isRawProviderCommand, isTerminalCommand, pendingNativeFilesystemPlan } from "./command-kinds.ts";
export {
  commandPermission,
  providerCommandNeedsApproval,
  providerCommandPermission,
  rawTerminalValidationError,
} from "./command-permission.ts";
export { continuationCoversFileOperation, providerFileNeedsApproval } from "./continued-file-access.ts";
export { fileCallPolicy, fileValidationPolicy } from "./file-call-policy.ts";
export { fileCallForPolicy, fileOperation, filePermissionIsCurrent } from "./file-operation.ts";
export { captureCommandPendingIntent, pendingIntentAfterFileApprovalCancellation } from "./pending-intent.ts";
export { permissionOwner } from "./permission-owner.ts";
export {
  fullAccessNativeFileAllowed,
  fullAccessWorkspaceReadAllowed,
  scopedFileAllowed,
} from "./scoped-file-access.ts";
export { executeScopedGeneratedPlan, generatedPlanAllowed } from "./scoped-generated-write.ts";
