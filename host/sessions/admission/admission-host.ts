import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { TaskChain } from "../../../shared/session/task-chain.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { JobAdmission } from "../scheduler/inference-job.ts";
import type { PromptSubmission } from "./agent-turn.ts";

/** What belongs to subjects still to come: a host without them has no context to compact, no task with permissions … */
interface LaterSubjects {
  readonly taskChains?: { getChain(sessionId: string): TaskChain | null };
  readonly permissionAccess?: { completeTask(sessionId: string, taskId: string): void };
  readonly expertPreparations?: ReadonlyMap<string, { state: string }>;
  shouldAutomaticallyCompact?(sessionId: string): boolean;
  /** Null when a compaction is pending already or was refused. */
  enqueueAutomaticCompaction?(sessionId: string): JobAdmission | null;
  resumeDeferredCompaction?(sessionId: string): void;
  isPendingApprovalReply?(session: Session, submission: PromptSubmission): boolean;
  handlePendingIntentContinuation?(sessionId: string, reply: string): Promise<SessionResponse>;
}

/** The host as the work of its sessions needs it. */
export type AdmissionHost = CorvantaBackendHost & LaterSubjects;
