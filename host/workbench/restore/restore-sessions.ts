/*
 * Turns the stored sessions into live ones, in two stages. First each stored thread is completed,
 * cleaned of broken entries, joined with answers that arrived for it, and has its interrupted work
 * ended. Then a runtime is opened for each thread that was kept, fed from its snapshot or, without
 * one, from the session itself. The queues are read before the sessions, since they decide whether
 * a thread that looks empty is kept. Cursors and approvals are filled in before the runtimes open,
 * because that stage uses both.
 */
import { isExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { isCount, isRecord, isText } from "../../../shared/rules.ts";
import { type SessionQueueSnapshot, sanitizeSessionQueueSnapshot } from "../../../shared/session/queue/submission.ts";
import { activeStatuses } from "../../../shared/session/queue/submission-rules.ts";
import type { Session } from "../../../shared/session/session.ts";
import { type ArrivedAnswer, takeArrivedAnswers, withArrivedAnswer } from "../../agent/model-call/arriving-answer.ts";
import { isApprovalRequest } from "../../core/records/approval-request.ts";
import { isRuntimeSnapshot } from "../../core/records/persisted-records.ts";
import { createRuntimeSummary, lifecycleFromRuntime } from "../../core/records/runtime-summary.ts";
import { buildEmptyInitialSession, isLegacyPlaceholderSession } from "../../core/records/session-builders.ts";
import { hasReadableLog } from "../../core/session-log/durable-session-log.ts";
import { ifValid, type StoredRecords } from "../../core/storage/stored-records.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { earlierTurnEnds } from "./earlier-turn-ends.ts";
import { withInterruptedWorkEnded } from "./interrupted-work.ts";
import { restoreLegacySessionTitle } from "./legacy-title.ts";
import { isStoredThread } from "./logged-threads.ts";

/** Takes up the sessions of a document and everything that it keeps about each of them. */
export function restoreSessions(host: CorvantaBackendHost, records: StoredRecords): void {
  const queues = new Map(records.entries("sessionInboxSnapshots", sanitizeSessionQueueSnapshot));
  const arrived = Map.groupBy(takeArrivedAnswers(host), ({ sessionId }) => sessionId);
  for (const session of records.list("sessions", (stored) => readSession(stored, records, arrived, queues))) {
    // A thread may look unused although its first prompt was accepted and waits.
    const hasWork = queues.get(session.id)?.items.some(({ status }) => activeStatuses.includes(status));
    if (hasWork || !isLegacyPlaceholderSession(session)) host.sessions.set(session.id, session);
  }

  // Queues go to the host only now, when it is settled which threads exist; the queue of a dropped
  // thread is dropped with it.
  for (const [sessionId, queue] of queues) {
    if (host.sessions.has(sessionId)) host.sessionInboxSnapshots.set(sessionId, queue);
  }
  records.fillBySession(host.sessionEventCursors, "sessionEventCursors", ifValid(isCount));
  records.fillBySession(host.pendingApprovalBySession, "pendingApprovalsBySession", ifValid(isOwnApproval));
  openRuntimes(host, records);
}

/** Lists that a thread need not have; where it has them, they must be lists. */
const optionalLists = [
  "attachmentMemory",
  "toolActionResults",
  "taskTimeline",
  "skillInvocations",
  "evidenceSnapshots",
];

/**
 * Builds a usable session from a stored one, or returns null if it isn't a stored thread at all.
 * Fields that the defaults don't know are carried over as they are.
 */
function readSession(
  stored: unknown,
  records: StoredRecords,
  arrived: ReadonlyMap<string, ArrivedAnswer[]>,
  queues: ReadonlyMap<string, SessionQueueSnapshot>,
): Session | null {
  if (!isStoredThread(stored)) return null;
  const defaults = buildEmptyInitialSession({
    id: stored.id,
    projectName: "current workspace",
    workspacePath: "",
    runtimeSummary: createRuntimeSummary("draft"),
  });
  // Only the names that the stored thread has get an empty list as their default. With just
  // "taskTimeline" present, the result is { taskTimeline: [] }, and the other four stay absent
  // instead of appearing as empty lists.
  const lists = Object.fromEntries(optionalLists.filter((name) => name in stored).map((name) => [name, []]));
  const completed: Session = { ...stored, ...records.withDefaults({ ...lists, ...defaults }, stored) };
  // Every turn reads these two lists, so one broken entry would fail them all.
  const session = {
    ...completed,
    messages: records.validOf("messages", completed.messages, isReadableMessage),
    executionHistory: records.validOf("executionHistory", completed.executionHistory, isExecutionRecord),
  };
  // Each answer is applied to the result of the one before, in the order in which they were taken.
  // A thread without any passes through unchanged.
  const complete = (arrived.get(session.id) ?? []).reduce(withArrivedAnswer, session);
  // Turn ends are worked out only for a thread stored without that field; an empty stored value is
  // kept. They are derived from the session as it was before its interrupted work was ended.
  return {
    ...withInterruptedWorkEnded(complete),
    title: restoreLegacySessionTitle(session),
    ...(!("turnEnds" in stored) && { turnEnds: earlierTurnEnds(complete, queues.get(session.id)) }),
  };
}

const isReadableMessage = (stored: unknown): boolean =>
  isRecord(stored) && isText(stored.role) && isText(stored.content);

/**
 * Expects the sessions, cursors and approvals to be on the host already. A cursor is dropped where
 * the thread's log can't be read, before the runtime is opened.
 */
function openRuntimes(host: CorvantaBackendHost, records: StoredRecords): void {
  const snapshots = new Map(records.entries("sessionRuntimeSnapshots", ifValid(isRuntimeSnapshot)));
  for (const session of host.sessions.values()) {
    // An older release logged its sessions in another folder.
    if (!hasReadableLog(host.getSessionEventLog(session.id).path)) host.sessionEventCursors.delete(session.id);
    host.trustSessionEventLog(session);
    const runtime = host.openSessionRuntime(session);
    const snapshot = snapshots.get(session.id);
    // The snapshot wins over what the session says of its own runtime.
    if (snapshot) runtime.restore(snapshot);
    else {
      runtime.setRuntimeSummary(session.runtimeSummary);
      runtime.setRuntimeSteps(session.runtimeSteps ?? []);
    }
    const approval = host.pendingApprovalBySession.get(session.id);
    // Comes after the restore, so that an approval the runtime already has isn't replaced by the
    // separately stored one.
    if (approval && !runtime.getPendingApprovalKind()) runtime.setPendingApproval(approval);
    // Restoring may settle on another state than the snapshot had. The session then takes over the
    // runtime's summary, and its lifecycle is derived from that. Without a snapshot the summary
    // came from the session, so there is nothing to copy back.
    if (snapshot && runtime.getState() !== snapshot.state) {
      // What was under way when the last run ended is so no more, and the list of threads must not say that it is.
      session.runtimeSummary = runtime.getRuntimeSummary();
      session.lifecycleState = lifecycleFromRuntime(session.runtimeSummary.state);
    }
  }
}

/**
 * An approval counts only if it is valid for the very session under which it was stored.
 */
const isOwnApproval = (stored: unknown, sessionId: string): stored is ApprovalRequest =>
  isApprovalRequest(stored, sessionId);
