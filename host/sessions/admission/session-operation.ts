import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { executionContext, providerRouteContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { SessionExecutionRuntime } from "../runtime/session-runtime.ts";
import { fallbackPendingSteers } from "../steering/pending-steers.ts";
import { guardRunningWork } from "./ask-before-quit.ts";

export interface SessionOperation {
  sessionId: string;
  submissionId: string;
  operationId: string;
  frozenRoute: FrozenProviderRoute | null;
}

export function requireSession({ sessions }: CorvantaBackendHost, sessionId: string): Session {
  const session = sessions.get(sessionId);
  if (!session) throw new Error(`Session ${sessionId} is not owned by this host.`);
  return session;
}

/** The runtime of a session that the host holds, also while earlier work in it is being called off. */
export function runtimeOfSession(host: CorvantaBackendHost, sessionId: string): SessionExecutionRuntime {
  return host.openSessionRuntime(requireSession(host, sessionId));
}

/** Does the work in the name of the operation, which owns the session meanwhile. */
export async function runSessionOperation(
  host: CorvantaBackendHost,
  { sessionId, submissionId, operationId, frozenRoute }: SessionOperation,
  work: () => Promise<SessionResponse>,
): Promise<SessionResponse> {
  const runtime = runtimeOfSession(host, sessionId);
  const claim = runtime.claimOperation(operationId);
  if (!claim.accepted) {
    throw new Error(`Session ${sessionId} is already running operation ${claim.conflictOperationId}`);
  }
  // Whatever was called off before has ended, since nothing else owns the session.
  host.cancelledSessions.delete(sessionId);
  host.operationIdBySession.set(sessionId, operationId);
  host.submissionIdBySession.set(sessionId, submissionId);
  guardRunningWork(host);
  try {
    host.registerMainAgentOfTurn(requireSession(host, sessionId), operationId);
    return await executionContext.run(sessionId, () => providerRouteContext.run(frozenRoute, work));
  } finally {
    runtime.releaseOperation(operationId);
    if (host.operationIdBySession.get(sessionId) === operationId) {
      host.operationIdBySession.delete(sessionId);
      // A deleted session has lost its entry above: it stays called off.
      host.cancelledSessions.delete(sessionId);
    }
    if (host.submissionIdBySession.get(sessionId) === submissionId) host.submissionIdBySession.delete(sessionId);
    guardRunningWork(host);
    fallbackPendingSteers(host, sessionId, operationId);
  }
}
