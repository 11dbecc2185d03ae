import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** In whose name the session works now: its operation, else the approval whose consequences run. */
export function currentOwner(host: CorvantaBackendHost, sessionId: string) {
  const approval = host.approvalContinuationsBySession.get(sessionId);
  return {
    submissionId: host.submissionIdBySession.get(sessionId) ?? approval?.submissionId ?? null,
    operationId: host.operationIdBySession.get(sessionId) ?? approval?.operationId ?? null,
  };
}
