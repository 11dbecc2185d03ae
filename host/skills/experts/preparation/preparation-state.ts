// A session has at most one preparation. Its record is replaced with every change, so it is known by its id.
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { currentOperationId } from "../dependency-facts.ts";
import { type ExpertPreparation, hasEnded } from "./preparation-record.ts";

type PreparationKey = Pick<ExpertPreparation, "sessionId" | "id">;

/** The record as it stands now; none once it was replaced or its thread deleted. */
export function livePreparation(host: CorvantaBackendHost, { sessionId, id }: PreparationKey) {
  const current = host.expertPreparations.get(sessionId);
  return current?.id === id ? current : undefined;
}

export function changePreparation(
  host: CorvantaBackendHost,
  key: PreparationKey,
  change: Partial<ExpertPreparation>,
): void {
  const current = livePreparation(host, key);
  if (!current) return;
  host.expertPreparations.set(key.sessionId, { ...current, ...change, updatedAt: nowIso() });
  host.schedulePersist();
}

/** To be awaited right before a turn's first model call: after a crash from here on, the turn isn't run again. */
export async function markExpertPreparationStarted(host: CorvantaBackendHost, sessionId: string): Promise<void> {
  const preparation = host.expertPreparations.get(sessionId);
  const isOwn =
    preparation?.state === "ready" &&
    preparation.operationId === currentOperationId(host, sessionId) &&
    preparation.turnMessageId === host.runtimeTurnMessageIdForSession(sessionId);
  if (!isOwn) return;
  const providerStartedAt = preparation.providerStartedAt ?? nowIso();
  changePreparation(host, preparation, { state: "provider_started", providerStartedAt });
  await host.saved();
}

/** Ends the session's unfinished preparation; with an owner, only the one of that prompt and operation. */
export function cancelExpertPreparation(
  host: CorvantaBackendHost,
  sessionId: string,
  owner?: Pick<ApprovalRequest, "submissionId" | "operationId">,
): void {
  const preparation = host.expertPreparations.get(sessionId);
  if (!preparation || hasEnded(preparation)) return;
  if (owner && (owner.submissionId !== preparation.submissionId || owner.operationId !== preparation.operationId))
    return;
  changePreparation(host, preparation, { state: "cancelled" });
  host.expertDependencyFactsBySession.delete(sessionId);
}
