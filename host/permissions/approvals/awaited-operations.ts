/*
 * Holds only a type, with no code at run time: a call that takes a session, a command suggestion
 * and execution options, and promises a session response.
 */
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { CommandExecutionOptions } from "../../actions/executor/execution-options.ts";

/** Not built yet. */
export interface AwaitedOperations {
  executeSuggestedCommandInternal(
    session: Session,
    suggestion: CommandSuggestion,
    options: CommandExecutionOptions,
  ): Promise<SessionResponse>;
}
