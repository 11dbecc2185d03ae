import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { ToolCallResult } from "../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { CommandExecutionOptions } from "../../actions/executor/execution-options.ts";
import type { ProviderPromptContext } from "../../agent/turn/prompt-context-record.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import type { ApprovalContinuation } from "./continue-by-kind.ts";

/** Not built yet, and only reached from a model's turn, which isn't either. */
export interface AwaitedOperations {
  activeLocalActionSessionId: string | null;
  readonly continueCommitApproval?: ApprovalContinuation;
  queueRepairLoop?(reason: string): void;
  commitCommandSuggestions(session: Session, message: string): CommandSuggestion[];
  executeSuggestedCommandInternal(
    session: Session,
    suggestion: CommandSuggestion,
    options: CommandExecutionOptions,
  ): Promise<SessionResponse>;
  continueRunCommandApproval(
    session: Session,
    approval: ApprovalRequest,
    record?: ExecutionRecord,
    results?: ToolCallResult[],
  ): Promise<SessionResponse>;
  checkpointToolResults(approval: ApprovalRequest, results: ToolCallResult[]): void;
  buildProviderPromptContext(sessionId: string, request: object): Promise<ProviderPromptContext>;
  completePromptForSession(...call: unknown[]): Promise<ProviderCompletion>;
}
