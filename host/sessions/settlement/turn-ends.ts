// How the turns of a thread stand: one may be in work, and every other keeps the end to which it came.

import type { LatestTurn } from "../../../shared/session/progress/lifecycle-projection.ts";
import type { RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import type { Session, TurnEnd } from "../../../shared/session/session.ts";
import { getLatestUserTurnMessageId } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** To be called whenever work on a turn begins or goes on; what it had come to before no longer counts. */
export function takeUpTurn(host: CorvantaBackendHost, sessionId: string, turnMessageId: string): void {
  // A deck goes on in another turn than the one that asked, also when the user has stopped that.
  const before = host.sessions.get(sessionId);
  const open = before && openTurnOf(host, before);
  if (open && open !== turnMessageId) {
    recordTurnEnd(host, sessionId, before.turnEnds[open] === "paused" ? "stopped" : "completed");
  }
  host.latestTurnBySession.set(sessionId, turnMessageId);
  const session = host.sessions.get(sessionId);
  if (!session?.turnEnds[turnMessageId]) return;
  const { [turnMessageId]: _, ...turnEnds } = session.turnEnds;
  host.sessions.set(sessionId, { ...session, turnEnds });
}

/** Writes down how the turn in work ended. The first end counts, but a paused turn can still come to another one. */
export function recordTurnEnd(host: CorvantaBackendHost, sessionId: string, end: TurnEnd): void {
  const session = host.sessions.get(sessionId);
  const turn = session && openTurnOf(host, session);
  if (!turn || !["paused", undefined].includes(session.turnEnds[turn])) return;
  host.sessions.set(sessionId, { ...session, turnEnds: { ...session.turnEnds, [turn]: end } });
}

/** After a restart only the newest turn can be open. */
const openTurnOf = (host: CorvantaBackendHost, session: Session) =>
  host.latestTurnBySession.get(session.id) ?? getLatestUserTurnMessageId(session);

/** For a panel's work in a thread of its own, whose newest prompt stands as the thread does. */
export function followJob(host: CorvantaBackendHost, session: Session): void {
  const { id, runtimeSummary } = session;
  const turn = getLatestUserTurnMessageId(session);
  // A turn of the agent comes to its own end.
  if (!turn || host.operationIdBySession.has(id)) return;
  if (runtimeSummary.state === "executing") takeUpTurn(host, id, turn);
  else recordTurnEnd(host, id, endOfWork(runtimeSummary));
}

/** How work ended that has run to its end. */
export const endOfWork = ({ state }: RuntimeSummary) => (state === "failed" ? "failed" : "completed");

/** The turn on which the host worked last, for the page; null after a start. */
export function latestTurnOf(host: CorvantaBackendHost, sessionId: string): LatestTurn | null {
  const id = host.latestTurnBySession.get(sessionId);
  return id ? { id, end: host.sessions.get(sessionId)?.turnEnds[id] ?? null } : null;
}
