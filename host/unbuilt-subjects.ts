import type { CommandSuggestion } from "../shared/agent/command-suggestion.ts";
import type { ProviderContinuation, ToolCallResult, ToolCallUse } from "../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../shared/approvals/approval-request.ts";
import type { Session } from "../shared/session/session.ts";
import type { SessionResponse } from "../shared/session/session-response.ts";
import type * as connected from "./agent/informational/connected/services.ts";
import type { WecomCallDescription } from "./diagnostics/wecom-rejection.ts";
import type { WecomAgendaPorts } from "./features/agenda/sources/wecom-ports.ts";
import type { ApprovalContinuation } from "./permissions/approvals/continuations/continue-by-kind.ts";

/**
 * What the host's operations ask of subjects that it doesn't have yet: without them there is nothing of theirs to show, to
 * stop or to forget. A subject that arrives takes its members out of this list.
 */
export interface UnbuiltSubjects {
  // Media
  readonly imageToUiTaskCancels?: ReadonlyMap<string, unknown>;
  /** Gives the delivered image of this receipt to the canvas nodes that wait for it. */
  attachRecoveredDramaCanvasImage?(ownerFingerprint: string, logicalTaskId: string): Promise<void> | void;
  /** The file of a drama project's generation log; nothing when no project has a log of this id. */
  getDramaGenerationLogPath?(logId: string): string | undefined;

  // Phone
  /** Does nothing for a command that doesn't operate the phone. */
  logPhoneCommand?(event: string, sessionId: string, suggestion: CommandSuggestion): void;

  // Connectors and delivery
  /** What the agenda reads WeCom's calendar and to-dos through. */
  readonly wecomAgendaPorts?: WecomAgendaPorts;
  readonly wecomWorkspaceConnector?: connected.WecomReader;
  readonly wecomCatalog?: connected.WecomRules;
  wecomReadNeedsGrant?(call: ToolCallUse, sessionId: string, turnMessageId: string | null): boolean;
  buildWecomReadGrantDetail?(reads: readonly ToolCallUse[]): string;
  /** The approval of the write or of the authorization that it lacks; a text tells why there can be neither. */
  prepareWecomWriteApproval?(
    session: Session,
    call: ToolCallUse,
    targetIds: string[],
  ): Promise<ApprovalRequest | string>;
  /** Records the end of the wait, and stops polling for it. */
  settleWecomAuthorization?(approval: ApprovalRequest, decision: "approved" | "rejected"): void;
  readonly continueWecomAuthorizationApproval?: ApprovalContinuation;
  readonly continueWecomReadGrantApproval?: ApprovalContinuation;
  readonly continueWecomOperationApproval?: ApprovalContinuation;
  /** The fingerprint of the WeCom account, for a session that has used WeCom. */
  wecomBindingOfSession?(sessionId: string): Promise<string | null>;
  /** Returns a response when one of the results says that WeCom has yet to be authorized. */
  stageWecomReadAuthorization?(
    session: Session,
    continuation: ProviderContinuation,
    results: readonly ToolCallResult[],
    turnMessageId: string,
  ): Promise<SessionResponse | null>;
  describeWecomCall?(call: ToolCallUse, effect: "read" | "write"): WecomCallDescription;
  /** As the page may see it, without its keys. */
  readonly chinaChannelConfig?: unknown;
}
