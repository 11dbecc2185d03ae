/*
 * Gathers from the host's maps what the document keeps about one session, looked up by the
 * session's id. It copies little: most values are the host's own objects, so they must be written
 * before the host changes them.
 */
import { isCount } from "../../../shared/rules.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

export type SessionMember = keyof ReturnType<typeof sessionMembers>;

/** What the document keeps about one session; the values may be texts already. */
export interface SessionEntry {
  sessionId: string;
  members: Record<SessionMember, unknown>;
}

/** All of one moment. A member without a value is left out of the document. */
export function sessionMembers(host: CorvantaBackendHost, session: Session) {
  const { id } = session;
  // Kept only if it names this same session; one filed under a wrong id is left out.
  const approval = host.pendingApprovalBySession.get(id);
  const cursor = host.sessionEventCursors.get(id);
  // Turned into a plain object below, since JSON writes a Map as {}. The inbox results prefer the
  // live inbox and fall back to those stored earlier.
  const acceptances = host.inferenceAcceptances.get(id);
  return {
    sessions: session,
    providerUsageTokensBySession: host.providerUsageTokensBySession.get(id),
    sessionInboxSnapshots: host.sessionInboxSnapshots.get(id),
    sessionInboxMutationResults:
      host.sessionInboxes.get(id)?.mutationResultsSnapshot() ?? host.sessionInboxMutationResults.get(id),
    inferenceAcceptances: acceptances && Object.fromEntries(acceptances),
    contextSurfaces: host.contextSurfaces.get(id),
    compactionSnapshots: host.compactionSnapshots.get(id),
    compactionStates: host.compactionStates.get(id),
    sessionEventCursors: isCount(cursor) ? cursor : undefined,
    sessionRuntimeSnapshots: host.sessionRuntimeRegistry.get(id)?.snapshot(),
    pendingApprovalsBySession: approval?.sessionId === id ? approval : undefined,
  };
}
