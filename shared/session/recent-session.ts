import type { SessionLifecycleState } from "./progress/runtime-summary.ts";

/** One row of the thread list. */
export interface RecentSessionSummary {
  id: string;
  title: string;
  /** The user gave it its title. */
  isNamed?: true;
  lastPrompt: string;
  updatedAt: string;
  workspaceName: string;
  workspacePath: string;
  lifecycleState: SessionLifecycleState;
  isRunning: boolean;
  /** Set by the page for a "failed" thread whose turn the user denied or cancelled. */
  isCancelled?: boolean;
}
