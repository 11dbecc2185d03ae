import type { ResourceLeaseRequest } from "./resource-leases.ts";

/** From the most urgent down. */
export const jobPriorities = ["compaction", "steer", "submission"] as const;
export type JobPriority = (typeof jobPriorities)[number];

/** One piece of model work. */
export interface InferenceJob {
  /** Unique among the jobs that wait or run. */
  id: string;
  /** A session has one job at a time. */
  sessionId: string;
  submissionId: string | null;
  operationId: string;
  providerId: string;
  priority: JobPriority;
  /** The place among jobs of the same priority, lower first. */
  prioritySequence?: number;
  resource: ResourceLeaseRequest;
  /** Asked when the work has ended: true keeps the slot, for a turn that waits for an approval. */
  retainSlotAfterRun?: () => boolean;
  run: (signal: AbortSignal) => Promise<unknown>;
}

/** Why a job doesn't run; "queue_full" also stands for every refusal of a disposed scheduler. */
export type WaitReason = "session_busy" | "resource_conflict" | "provider_limit" | "global_limit" | "queue_full";

export interface JobAdmission {
  status: "running" | "queued" | "rejected";
  reason: WaitReason | null;
  /** The place in the queue, from 0. */
  position: number | null;
}

export interface SchedulerSnapshot {
  maxActiveSlots: number;
  /** Retained slots count. */
  activeSlots: number;
  providerCaps: Record<string, number>;
  providerStates: Record<string, { cap: number; active: number; queued: number }>;
  providerActiveSlots: Record<string, number>;
  /** In the order of the queue. */
  queuedJobIds: string[];
  queuedReasons: Record<string, WaitReason>;
  /** How many resource leases were given back so far. */
  releaseCount: number;
}
