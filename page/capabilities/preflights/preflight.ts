import { createLatestOnlyGuard } from "../../controls/latest-only.ts";
import type { ConnectionReads } from "../connection-reads.ts";
import type { GateRequest, GateSource } from "../gates/capability-truth.ts";
import type { GateController } from "../gates/gate-controller.ts";

export interface PreflightServices {
  gates: Pick<GateController, "open" | "cancel" | "getSource">;
  reads: ConnectionReads;
}

export interface PreflightRequest {
  /** Resolves to true when the feature has what it needs. */
  isReady(): Promise<boolean>;
  gate: GateRequest;
  restore(): unknown;
  fallback?: (() => unknown) | undefined;
  /** False once the user has moved on. */
  isActive?: (() => boolean) | undefined;
}

export interface Preflight {
  /** Resolves to true when the feature may go on at once; false when it waits at a gate or was superseded. */
  request(request: PreflightRequest): Promise<boolean>;
  /** Drops the running request, and its gate. */
  invalidate(): void;
}

/** Only the latest request acts: an earlier one neither opens a gate, resumes its feature, nor reports a failure. */
export function createPreflight(gates: PreflightServices["gates"]): Preflight {
  const requests = createLatestOnlyGuard();
  let ownSource: GateSource | null = null;

  function invalidate(): void {
    requests.invalidate();
    if (ownSource && gates.getSource() === ownSource) gates.cancel();
    ownSource = null;
  }

  return {
    invalidate,
    async request({ isReady, gate, restore, fallback, isActive = () => true }) {
      invalidate();
      const isLatest = requests.begin();
      const isCurrent = () => isLatest() && isActive();
      try {
        if (await isReady()) return isCurrent();
        if (!isCurrent()) return false;
        ownSource = gate.source;
        await gates.open(
          gate,
          () => isCurrent() && restore(),
          fallback && (() => isCurrent() && fallback()),
          isCurrent,
        );
      } catch (error) {
        if (isCurrent()) throw error;
      }
      return false;
    },
  };
}
