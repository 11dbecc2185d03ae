import type { SessionLifecycleState } from "./progress/runtime-summary.ts";

/** One row of the thread list. */
export interface RecentSessionSummary {
  id: string;
  title: string;
  /** The user gave it its title. */
  isNamed?: true;
  lastPrompt: string;
  /** Nothing has happened in it yet, so a new thread may take it over. */
  isUnused?: true;
  updatedAt: string;
  workspaceName: string;
  workspacePath: string;
  lifecycleState: SessionLifecycleState;
  isRunning: boolean;
  /** Set by the page for a "failed" thread whose turn the user denied or cancelled. */
  isCancelled?: boolean;
}
