import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";

export interface CommandExecutionOptions {
  turnMessageId?: string | null;
  /** A missing package leads to no offer to install it. */
  suppressDependencyRepairApproval?: boolean;
  suppressWorkspaceVerification?: boolean;
  suppressUserFacingCompletionMessages?: boolean;
  /** A script that the run made leads to no offer to run it. */
  suppressRunnableArtifactFollowUp?: boolean;
  /** The plans are the approved files of a generated project. */
  projectFileBatch?: boolean;
  /** Gets the outcome of a run that the user paused, which itself ends only after the pause. */
  onPausedFileAction?(record: ExecutionRecord): void;
}
