import type { RuntimeState } from "../../shared/session/progress/runtime-summary.ts";

export interface SettlementDecision {
  /** Where the decision fell, such as "live-tail-unmount". */
  scope: string;
  sessionId: string | null;
  operationStartedAt: number | null;
  operationTurnMessageId: string | null;
  operationSessionId: string | null;
  summaryState: RuntimeState | null;
  inFlight: Record<string, unknown>;
  /** Whatever else explains it; these members win over those above. */
  decision: Record<string, unknown>;
}

export interface SettlementLogEntry {
  sessionId: string;
  payload: Record<string, unknown>;
}

/** The record of a settlement decision for the host's debug log. */
export function buildSettlementLogEntry({
  sessionId,
  decision,
  ...circumstances
}: SettlementDecision): SettlementLogEntry {
  return { sessionId: sessionId || "renderer", payload: { ...circumstances, ...decision } };
}
