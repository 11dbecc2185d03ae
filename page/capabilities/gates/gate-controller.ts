import {
  type CapabilityTruth,
  type GateRequest,
  type GateSource,
  type GateStep,
  requiredCapabilityIsReady,
  targetedSetupStartStep,
} from "./capability-truth.ts";

type Continuation = () => unknown;

export interface HeldGate {
  request: GateRequest;
  restore: Continuation;
  fallback: Continuation | undefined;
  step: GateStep;
  /** The step was chosen explicitly, and a refresh keeps it. */
  stepLocked: boolean;
  /** The capability became ready while the card was open. */
  ready: boolean;
  awaitingAuthorizationCheck: boolean;
}

export interface GateDependencies {
  loadTruth(): Promise<CapabilityTruth>;
  /** Shows the held gate's card. */
  open(): void;
  /** Called whenever a gate, held or still opening, may have ended. */
  clearTransient(): void;
}

export type GateController = ReturnType<typeof createContextualCapabilityGateController>;

/** Holds at most one feature that waits for a capability. Whatever arrives for a gate that has ended has no effect. */
export function createContextualCapabilityGateController({ loadTruth, open, clearTransient }: GateDependencies) {
  let held: HeldGate | null = null;
  let openingSource: GateSource | null = null;
  let revision = 0;

  /** Returns the test of whether nothing else has happened since. */
  function invalidate(): () => boolean {
    const own = ++revision;
    held = null;
    openingSource = null;
    clearTransient();
    return () => own === revision;
  }

  async function end(continuation: "restore" | "fallback"): Promise<void> {
    const gate = held;
    if (!gate) return;
    const isLatest = invalidate();
    try {
      await gate[continuation]?.();
    } catch (error) {
      if (isLatest()) throw error;
    }
  }

  return {
    getState: () => held,
    getSource: (): GateSource | null => held?.request.source ?? openingSource,

    /** Resolves once the card is shown, or the feature has resumed because the capability is there. */
    async open(
      request: GateRequest,
      restore: Continuation,
      fallback?: Continuation,
      isActive = () => true,
    ): Promise<void> {
      if (!isActive()) return;
      const isLatest = invalidate();
      openingSource = request.source;
      const [read] = await Promise.allSettled([loadTruth()]);
      if (!isLatest()) return;
      if (!isActive()) return void invalidate();
      if (read.status === "rejected") {
        invalidate();
        throw read.reason;
      }
      if (requiredCapabilityIsReady(request, read.value)) {
        invalidate();
        await restore();
        return;
      }
      const step = targetedSetupStartStep(request, read.value);
      held = { request, restore, fallback, step, stepLocked: false, ready: false, awaitingAuthorizationCheck: false };
      open();
    },

    finish: () => end("restore"),
    fallback: () => end("fallback"),
    cancel: (): void => void invalidate(),

    /** Reads the capability anew for a gate that is still held. */
    async refresh(gate: HeldGate): Promise<void> {
      if (gate !== held) return;
      const truth = await loadTruth();
      gate.ready = requiredCapabilityIsReady(gate.request, truth);
      if (!gate.ready && !gate.stepLocked) gate.step = targetedSetupStartStep(gate.request, truth);
    },
  };
}
