// A session keeps only its latest runs; its log has them all.
import { type ExecutionRecord, isExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { eventsOfSession } from "../../core/session-log/session-event.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** Oldest first. */
export function executionRecordsOf(host: CorvantaBackendHost, sessionId: string): ExecutionRecord[] {
  // A session without a record yields no runs, and its log isn't read.
  const session = host.sessions.get(sessionId);
  if (!session) return [];
  const events = eventsOfSession(host.getSessionEventLog(sessionId).readTypes("execution.completed"), sessionId);
  const logged = events.flatMap(({ payload: { record } }) => (isExecutionRecord(record) ? record : []));
  // A Map keeps the place of the first entry and the value of the last. With r1 and r2 logged and
  // a newer r2 and r3 in the session, the result is r1, the newer r2, r3.
  return [...new Map([...logged, ...session.executionHistory].map((record) => [record.executionId, record])).values()];
}

/** All runs of the turns, newest first. */
export function readRuns(
  host: CorvantaBackendHost,
  { sessionId, turnMessageIds }: { sessionId: string; turnMessageIds: readonly string[] },
): ExecutionRecord[] {
  // A run without a turn counts as "", so it matches no real turn id.
  const isWanted = ({ turnMessageId = "" }: ExecutionRecord) => turnMessageIds.includes(turnMessageId);
  // Reversing in place is harmless here, since filter has made a new array.
  return executionRecordsOf(host, sessionId).filter(isWanted).reverse();
}
