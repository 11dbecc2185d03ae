import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionArtifact } from "../../../shared/agent/execution-record.ts";
import type { PendingIntent } from "../../../shared/agent/pending-intent.ts";
import type { CommandPermissionDecision } from "../../permissions/gate/commands/command-permission.ts";

/** One run of a suggestion, as the executor hands it to the checks and to whoever carries it out. */
export interface CommandRun {
  sessionId: string;
  executionId: string;
  startedAt: string;
  turnMessageId: string | null;
  /** As it was decided on. */
  unboundSuggestion: CommandSuggestion;
  /** As it runs, bound to an interpreter. */
  suggestion: CommandSuggestion;
  environment: NodeJS.ProcessEnv;
  capturedIntent: PendingIntent | null;
  /** What held when a terminal command was let through; null for the host's own actions. */
  permission: { decision: CommandPermissionDecision; grantRevision: number; ticketConsumed: boolean } | null;
  /** Throws when the right to read the run's documents has ended. */
  documentGuard: (() => void) | null;
  /** The phase of a cloned website's build, shown while the command runs. */
  runtimePhase: string | null;
  /** The runner adds the files in which it keeps the full output. */
  retainedArtifacts: ExecutionArtifact[];
}
