/*
 * Builds the runtime summary of a session from a table of standard texts, one entry for each
 * runtime state. A caller names the state and may override single members; the table fills in the
 * rest and the time is taken at the call. The same table decides which strings count as a state:
 * the builder throws on others, while the phase label falls back to the draft's.
 */
import type {
  RuntimeState,
  RuntimeSummary,
  SessionLifecycleState,
} from "../../../shared/session/progress/runtime-summary.ts";
import { nowIso } from "../clock.ts";

/**
 * The Record type makes the type checker demand an entry here when a state is added. The two
 * omitted members are set on each call.
 */
const defaults: Record<RuntimeState, Omit<RuntimeSummary, "state" | "updatedAt">> = {
  draft: {
    currentPhase: "Draft",
    nextStep: "Describe the next task to begin planning.",
    blockingReason: null,
    verificationStatus: "idle",
  },
  planning: {
    currentPhase: "Planning",
    nextStep: "Review the proposed path and choose the first action.",
    blockingReason: null,
    verificationStatus: "idle",
  },
  executing: {
    currentPhase: "Executing",
    nextStep: "Wait for the current workspace action to finish.",
    blockingReason: null,
    verificationStatus: "pending",
  },
  verifying: {
    currentPhase: "Verifying",
    nextStep: "Inspect the latest result and confirm whether to continue.",
    blockingReason: null,
    verificationStatus: "pending",
  },
  awaiting_approval: {
    currentPhase: "Awaiting approval",
    nextStep: "Review the blocking action and decide whether to proceed.",
    blockingReason: "Approval is required before the next runtime action can continue.",
    verificationStatus: "idle",
  },
  completed: {
    currentPhase: "Completed",
    nextStep: "Start a follow-up task or open a new thread.",
    blockingReason: null,
    verificationStatus: "passed",
  },
  failed: {
    currentPhase: "Failed",
    nextStep: "Inspect the blocking reason and choose a recovery action.",
    blockingReason: "The latest runtime action failed.",
    verificationStatus: "failed",
  },
};

export interface RuntimeSummaryOverrides {
  currentPhase?: string | null;
  nextStep?: string | null;
  /** Null clears the state's own reason; the other members then keep the state's default. */
  blockingReason?: string | null;
  verificationStatus?: RuntimeSummary["verificationStatus"] | null;
}

export function createRuntimeSummary(state: RuntimeState, overrides: RuntimeSummaryOverrides = {}): RuntimeSummary {
  // Checks own keys only, since a plain lookup would also find inherited names such as
  // "constructor".
  if (!Object.hasOwn(defaults, state)) throw new Error(`Unknown runtime state: ${state}`);
  const usual = defaults[state];
  // With ?? a null override means "use the default", but the blocking reason is compared with
  // undefined so that null gets through. For "failed" with both the reason and the phase null, the
  // result has no reason and still the phase "Failed".
  return {
    state,
    currentPhase: overrides.currentPhase ?? usual.currentPhase,
    nextStep: overrides.nextStep ?? usual.nextStep,
    blockingReason: overrides.blockingReason === undefined ? usual.blockingReason : overrides.blockingReason,
    verificationStatus: overrides.verificationStatus ?? usual.verificationStatus,
    updatedAt: nowIso(),
  };
}

/** "Draft" for any text that is no runtime state. */
export function runtimePhaseLabel(state: string): string {
  return Object.hasOwn(defaults, state) ? defaults[state as RuntimeState].currentPhase : defaults.draft.currentPhase;
}

export function lifecycleFromRuntime(state: RuntimeState): SessionLifecycleState {
  // Planning and executing share one lifecycle state; the other runtime states pass through under
  // their own names.
  return state === "planning" || state === "executing" ? "active" : state;
}
