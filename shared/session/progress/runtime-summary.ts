/** What a session's work is doing, as its runtime says it. */
export type RuntimeState =
  "draft" | "planning" | "executing" | "verifying" | "awaiting_approval" | "completed" | "failed";

export type VerificationStatus = "idle" | "pending" | "passed" | "failed";

/** The one-line state of a session's work. */
export interface RuntimeSummary {
  state: RuntimeState;
  /** The phase as the user reads it; callers may set any text. */
  currentPhase: string;
  /** What the user or the system does next. */
  nextStep: string;
  /** Why work cannot go on. */
  blockingReason: string | null;
  verificationStatus: VerificationStatus;
  updatedAt: string;
}

/** Where a thread stands in lists: "paused" and "awaiting_authorization" never follow from a runtime summary. */
export type SessionLifecycleState =
  "draft" | "active" | "verifying" | "awaiting_approval" | "awaiting_authorization" | "paused" | "completed" | "failed";

export const awaitsUser = (state: SessionLifecycleState | undefined): boolean =>
  state === "awaiting_approval" || state === "awaiting_authorization";

/** The phases of work that the user ended. Its state is "failed", although nothing went wrong. */
export const cancelledPhases = { cancelled: "Cancelled", declined: "Approval declined" } as const;

export function wasCancelled(summary: RuntimeSummary | null | undefined): boolean {
  return summary?.state === "failed" && Object.values<string>(cancelledPhases).includes(summary.currentPhase);
}
