import type { CommandSuggestion } from "../shared/agent/command-suggestion.ts";
import type { DramaGenerationJob, DramaGenerationLogEntry, DramaLogEvent } from "../shared/drama/generation-records.ts";

/**
 * What the host's operations ask of subjects that it doesn't have yet: without them there is nothing of theirs to show, to
 * stop or to forget. A subject that arrives takes its members out of this list.
 */
export interface UnbuiltSubjects {
  // Media
  /** The file of a drama project's generation log; nothing when no project has a log of this id. */
  getDramaGenerationLogPath?(logId: string): string | undefined;
  /** Cancels the videos of shots that wait or run, as far as the test picks them. */
  cancelDramaJobs?(isMeant: (job: DramaGenerationJob) => boolean): void;
  /** Notes in a project's log how a piece of work goes. */
  recordDramaGenerationLog?(projectId: string, entry: DramaGenerationLogEntry, event: DramaLogEvent): void;

  // Phone
  /** Does nothing for a command that doesn't operate the phone. */
  logPhoneCommand?(event: string, sessionId: string, suggestion: CommandSuggestion): void;

  // Connectors and delivery
  /** As the page may see it, without its keys. */
  readonly chinaChannelConfig?: unknown;
}
