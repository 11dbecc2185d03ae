import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { LocalActionIntent } from "../../../shared/agent/local-action-intent.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { CommandExecutionOptions } from "../../actions/executor/execution-options.ts";
import type { ApprovalContinuation } from "./continue-by-kind.ts";

/** Not built yet. */
export interface AwaitedOperations {
  activeLocalActionIntent: LocalActionIntent | null;
  activeLocalActionSessionId: string | null;
  readonly continueCommitApproval?: ApprovalContinuation;
  commitCommandSuggestions(session: Session, message: string): CommandSuggestion[];
  executeSuggestedCommandInternal(
    session: Session,
    suggestion: CommandSuggestion,
    options: CommandExecutionOptions,
  ): Promise<SessionResponse>;
}
