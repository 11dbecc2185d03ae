// A session keeps only its latest runs; its log has them all.
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { replaySessionEvents } from "../replay/session-replay.ts";

/** Oldest first. */
export function executionRecordsOf(host: CorvantaBackendHost, sessionId: string): ExecutionRecord[] {
  const session = host.sessions.get(sessionId);
  if (!session) return [];
  const events = host.getSessionEventLog(sessionId).readTypes("execution.completed");
  const logged = replaySessionEvents(events, sessionId).state.executionRecords;
  return [...new Map([...logged, ...session.executionHistory].map((record) => [record.executionId, record])).values()];
}

/** All runs of the turns, newest first. */
export function readRuns(
  host: CorvantaBackendHost,
  { sessionId, turnMessageIds }: { sessionId: string; turnMessageIds: readonly string[] },
): ExecutionRecord[] {
  const isWanted = ({ turnMessageId = "" }: ExecutionRecord) => turnMessageIds.includes(turnMessageId);
  return executionRecordsOf(host, sessionId).filter(isWanted).reverse();
}
