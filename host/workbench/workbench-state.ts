import type { ApprovalHistoryEntry } from "../../shared/approvals/approval-request.ts";
import type { DesktopPreferences } from "../../shared/preferences/desktop-preferences.ts";
import type { ProviderSettings } from "../../shared/providers/provider-settings.ts";
import type {
  AccountAuthState,
  AutomationTask,
  DeveloperSettings,
  McpRegistry,
  PermissionPolicySummary,
  PluginRegistry,
  ProviderRuntimeStatus,
  ProviderUsageRecord,
  RoutePolicy,
} from "../../shared/session/workbench-records.ts";
import type { VelmoraMediaDraftOwners } from "../core/records/media-draft-owners.ts";
import type { VelmoraMediaReceiptState } from "../core/records/media-receipt-state.ts";
import type { SealedProviderSettings } from "./document/provider-record.ts";

/** What the workbench document keeps, beside the state that the sessions bring. */
export interface WorkbenchState extends WorkbenchRecords, RestoredState {}

/** The records that every start takes from the document, or from the initial state where the document lacks one. */
export interface WorkbenchRecords {
  preferences: DesktopPreferences;
  developerSettings: DeveloperSettings;
  /** The provider used last comes first. */
  providerUsage: ProviderUsageRecord[];
  routePolicy: RoutePolicy;
  permissionPolicy: PermissionPolicySummary;
  accountAuth: AccountAuthState;
  /** Newest first. */
  automationQueue: AutomationTask[];
  mcpRegistry: McpRegistry;
  pluginRegistry: PluginRegistry;
  /** Newest first. */
  approvalHistory: ApprovalHistoryEntry[];

  velmoraMediaReceipts: VelmoraMediaReceiptState;
  velmoraMediaDraftOwners: VelmoraMediaDraftOwners;
  /** What was paid for is not known for certain: nothing of the kind may be started. */
  velmoraMediaReceiptsBlocked: boolean;
  velmoraMediaDraftOwnersBlocked: boolean;
}

/** What every start derives from the document. */
export interface RestoredState {
  /** With the keys in the clear: never logged, and replaced as a whole when anything of it changes. */
  providerSettings: ProviderSettings;
  sealedProviderRecord: SealedProviderSettings | null;
  /** What the last look at the provider settings said. */
  providerRuntimeStatus: ProviderRuntimeStatus;
}
