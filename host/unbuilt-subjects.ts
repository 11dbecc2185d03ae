import type { CommandSuggestion } from "../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../shared/agent/execution-record.ts";
import type { ToolCallResult, ToolCallUse, ToolPolicyContext } from "../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../shared/approvals/approval-request.ts";
import type { ExpertPreparationRetry, Session } from "../shared/session/session.ts";
import type { SessionResponse } from "../shared/session/session-response.ts";
import type { AutomationTask } from "../shared/session/workbench-records.ts";
import type { SkillRegistry } from "../shared/skills/skill-registry.ts";
import type * as connected from "./agent/informational/connected/services.ts";
import type { InstructedSkill } from "./context/recording/prompt-context.ts";
import type { SkillChoice } from "./context/recording/skills.ts";
import type { WecomCallDescription } from "./diagnostics/wecom-rejection.ts";
import type { PromptSubmission } from "./sessions/admission/agent-turn.ts";

/**
 * What the host's operations ask of subjects that it doesn't have yet: without them there is nothing of theirs to show, to
 * stop or to forget. A subject that arrives takes its members out of this list.
 */
export interface UnbuiltSubjects {
  // Website cloner
  /** What goes on after a build, by the id of the approval that runs it. */
  readonly buildVerificationContinuations?: Map<
    string,
    { sessionId: string; turnMessageId: string; approvedBuildSuggestion?: CommandSuggestion }
  >;

  // Permissions and approvals
  activatePptCorvantaWorkflow?(sessionId: string, turnMessageId: string | null): void;
  createPendingApproval?(approval: ApprovalRequest): ApprovalRequest;
  executeSuggestedCommandInternal?(
    session: Session,
    suggestion: CommandSuggestion,
    options: object,
  ): Promise<SessionResponse>;
  continueRunCommandApproval?(
    session: Session,
    approval: ApprovalRequest,
    record?: ExecutionRecord,
  ): Promise<SessionResponse>;
  clearPendingApproval?(sessionId: string): void;
  isPendingApprovalReply?(session: Session, submission: PromptSubmission): boolean;
  handlePendingIntentContinuation?(sessionId: string, reply: string): Promise<SessionResponse>;

  // Commands
  executeProviderInfoToolCommand?(
    suggestion: CommandSuggestion,
    sessionId: string,
    timeoutMs: number,
    terminalOutput: boolean,
    guard?: () => void,
  ): Promise<ExecutionRecord>;
  readonly activeCommandChildBySession?: Map<string, { kill(): void }>;
  readonly managedPythonWaitCancelBySession?: Map<string, () => void>;
  finalizeCommandFailure?(
    session: Session,
    commandId: string,
    label: string,
    command: string,
    reason: string,
  ): Promise<SessionResponse> | SessionResponse;

  // Skills and experts
  readonly skillLibrary?: connected.SkillLibrary;
  /** The policy, with the path as an attachment when it is a verified file of the skills of the turn's expert. */
  expertDependencyReadPolicy?(policy: ToolPolicyContext, sessionId: string, path: string): Promise<ToolPolicyContext>;
  readonly skillRegistry?: SkillRegistry;
  refreshSkillRegistry?(): void;
  /** The skill that a submission chose among those of the session's workspace, if the model may read it. */
  findReadableSkill?(sessionId: string, choice: SkillChoice): InstructedSkill | null;
  /** Ends the skill run of a turn; does nothing when there is none. */
  settleSkillTask?(
    sessionId: string,
    turnMessageId: string,
    state: "completed" | "failed",
    forcedStatus?: "cancelled",
  ): void;
  getExpertCatalog?(): unknown;
  readonly expertPreparations?: ReadonlyMap<string, { state: string }>;
  expertPreparationRetry?(sessionId: string): ExpertPreparationRetry | null;

  // Automation
  readonly backgroundAutomationBusy?: boolean;
  enqueueAutomationTask?(
    kind: AutomationTask["kind"],
    title: string,
    detail: string,
    status: AutomationTask["status"],
  ): void;
  executeAutomationTask?(task: AutomationTask): string | Promise<string>;
  refreshRoutePolicy?(): void;
  recordProviderUsage?(providerId: string, outcome: "success" | "failure" | "fallback"): void;
  syncAccountUsage?(): string;

  // Media
  /** Keeps the media site's account sync still while the account changes. */
  whileAccountSyncRests?<Result>(change: () => Promise<Result>): Promise<Result>;
  readonly imageToUiTaskCancels?: ReadonlyMap<string, unknown>;
  recoverVelmoraMediaBilling?(): Promise<unknown>;
  recoverPendingVelmoraImages?(): Promise<unknown>;
  drainPromptCorvantaVideoQueue?(): Promise<unknown>;
  /** The file of a drama project's generation log; nothing when no project has a log of this id. */
  getDramaGenerationLogPath?(logId: string): string | undefined;

  // Knowledge base
  retrieveLlmWiki?(search: { query: string; limit: number }): Promise<connected.KnowledgeRetrieval>;
  classifyKnowledgeBaseFailure?(error: unknown): string;

  // Video
  executeVideoCorvantaRenderToolCall?(
    call: ToolCallUse,
    policy: ToolPolicyContext,
    turnMessageId: string | null,
  ): Promise<ToolCallResult>;

  // Connectors and delivery
  readonly feishuWorkspaceConnector?: connected.FeishuDocumentReader;
  readonly wecomWorkspaceConnector?: connected.WecomReader;
  readonly wecomCatalog?: connected.WecomRules;
  wecomReadNeedsGrant?(call: ToolCallUse, sessionId: string, turnMessageId: string | null): boolean;
  describeWecomCall?(call: ToolCallUse, effect: "read" | "write"): WecomCallDescription;
  /** As the page may see them: both hold keys. */
  readonly cloudflareDeliveryConfig?: unknown;
  readonly chinaChannelConfig?: unknown;
}
