import type { SessionLifecycleState } from "./progress/runtime-summary.ts";

/** One row of the thread list. */
export interface RecentSessionSummary {
  id: string;
  title: string;
  /** The person gave it its title. */
  isNamed?: true;
  lastPrompt: string;
  updatedAt: string;
  workspaceName: string;
  workspacePath: string;
  lifecycleState: SessionLifecycleState;
  isRunning: boolean;
}
