import type { ApprovalRequest } from "../../approvals/approval-request.ts";
import type { SessionExecutionSnapshot } from "../queue/execution.ts";
import type { SessionQueueSnapshot } from "../queue/submission.ts";
import type { TurnEnd } from "../session.ts";
import type { TaskRuntimeStep } from "./runtime-step.ts";
import type { RuntimeSummary, SessionLifecycleState } from "./runtime-summary.ts";
import type { TaskChain } from "./task-chain.ts";

export interface LatestTurn {
  /** The id of its user message. */
  id: string;
  /** Null while the turn is in work. */
  end: TurnEnd | null;
}

/** All that the page needs to know about a session's life. It keeps the one with the highest revision. */
export interface SessionLifecycleProjection {
  sessionId: string;
  /** The user paused the session, and the running turn has ended. */
  userPaused: boolean;
  submissionId: string | null;
  /** The operation that owns the session now. */
  operationId: string | null;
  /** The number of the last runtime event pushed for the session. */
  revision: number;
  lifecycleState: SessionLifecycleState;
  runtimeSummary: RuntimeSummary;
  runtimeSteps: TaskRuntimeStep[];
  execution: SessionExecutionSnapshot;
  queue: SessionQueueSnapshot;
  pendingApproval: ApprovalRequest | null;
  /** The turn on which the host worked last; null when it has worked on none since its start. */
  latestTurn: LatestTurn | null;
  taskChain: TaskChain | null;
  /** The session's work has ended. */
  terminal: boolean;
}
