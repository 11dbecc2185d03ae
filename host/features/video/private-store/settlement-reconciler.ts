import { SingleFlight } from "../../../core/single-flight.ts";

export interface VideoCorvantaSettlementCandidate {
  taskId: string;
  frozenEnvelopeHash: string;
}

/** A finished render that its thread has not been told of. */
export interface VideoCorvantaSettlement extends VideoCorvantaSettlementCandidate {
  renderId: string;
  status: "complete";
  mp4ArtifactId: string;
}

interface ReconcilerDependencies {
  getCandidates(): VideoCorvantaSettlementCandidate[];
  findVerifiedMp4Settlement(candidate: VideoCorvantaSettlementCandidate): Promise<VideoCorvantaSettlement | undefined>;
  reconcileSettlement(settlement: VideoCorvantaSettlement): unknown;
  settleTurns?(): Promise<void>;
  onCandidateError(candidate: VideoCorvantaSettlementCandidate, error: unknown): void;
  onPassError(error: unknown): void;
}

/** Returns the pass that settles such renders. It never rejects, and a call during a pass joins that pass. */
export function createVideoCorvantaSettlementReconciler(dependencies: ReconcilerDependencies): () => Promise<void> {
  const passes = new SingleFlight<void>();
  async function pass(): Promise<void> {
    for (const candidate of dependencies.getCandidates()) {
      try {
        const settlement = await dependencies.findVerifiedMp4Settlement(candidate);
        if (settlement) dependencies.reconcileSettlement(settlement);
      } catch (error) {
        dependencies.onCandidateError(candidate, error);
      }
    }
    await dependencies.settleTurns?.();
  }
  return () => passes.run(undefined, () => pass().catch(dependencies.onPassError));
}
