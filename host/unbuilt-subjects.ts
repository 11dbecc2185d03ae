import type { CommandSuggestion } from "../shared/agent/command-suggestion.ts";

/**
 * What the host's operations ask of subjects that it doesn't have yet: without them there is nothing of theirs to show, to
 * stop or to forget. A subject that arrives takes its members out of this list.
 */
export interface UnbuiltSubjects {
  // Phone
  /** Does nothing for a command that doesn't operate the phone. */
  logPhoneCommand?(event: string, sessionId: string, suggestion: CommandSuggestion): void;

  // Connectors and delivery
  /** As the page may see it, without its keys. */
  readonly chinaChannelConfig?: unknown;
}
