import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { isCount, isNonBlank, isRecord } from "../../../shared/rules.ts";
import type { Session } from "../../../shared/session/session.ts";
import { activeStatuses, sanitizeSessionQueueSnapshot } from "../../../shared/session/submission.ts";
import {
  ContextSurface,
  isDurableCompactionState,
  isLocalCompactionSnapshot,
} from "../../context/compaction/compaction-state.ts";
import { isApprovalRequest } from "../../core/records/approval-request.ts";
import { isRuntimeSnapshot } from "../../core/records/persisted-records.ts";
import { createRuntimeSummary, lifecycleFromRuntime } from "../../core/records/runtime-summary.ts";
import { buildEmptyInitialSession, isLegacyPlaceholderSession } from "../../core/records/session-builders.ts";
import { hasReadableLog } from "../../core/session-log/durable-session-log.ts";
import { overUsual, type StoredRecords, when } from "../../core/storage/stored-records.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { InboxMutationResult } from "../../sessions/queue/mutation-results.ts";
import { readAcceptances } from "./restore-acceptances.ts";

/** Takes up the sessions of a document and everything that it keeps about each of them. */
export function restoreSessions(host: CorvantaBackendHost, records: StoredRecords): void {
  const queues = new Map(records.entries("sessionInboxSnapshots", sanitizeSessionQueueSnapshot));
  for (const session of records.list("sessions", readSession)) {
    // A thread may look unused although its first prompt was accepted and waits.
    const hasWork = queues.get(session.id)?.items.some(({ status }) => activeStatuses.includes(status));
    if (hasWork || !isLegacyPlaceholderSession(session)) host.sessions.set(session.id, session);
  }

  const takeUp = <Value>(target: Map<string, Value>, entries: Iterable<[sessionId: string, value: Value]>) => {
    for (const [sessionId, value] of entries) if (host.sessions.has(sessionId)) target.set(sessionId, value);
  };
  takeUp(host.sessionInboxSnapshots, queues);
  // Each is judged with the queue that it belongs to, once that is in use.
  takeUp(host.sessionInboxMutationResults, records.entries("sessionInboxMutationResults", when(isResultTable)));
  takeUp(
    host.inferenceAcceptances,
    records.entries("inferenceAcceptances", (stored, id) => readAcceptances(stored, id, queues.get(id))),
  );
  takeUp(host.contextSurfaces, records.entries("contextSurfaces", when(isContextSurface)));
  takeUp(host.compactionSnapshots, records.entries("compactionSnapshots", when(isLocalCompactionSnapshot)));
  takeUp(host.compactionStates, records.entries("compactionStates", when(isDurableCompactionState)));
  takeUp(host.providerUsageTokensBySession, records.entries("providerUsageTokensBySession", when(isCount)));
  takeUp(host.sessionEventCursors, records.entries("sessionEventCursors", when(isCount)));
  takeUp(host.pendingApprovalBySession, records.entries("pendingApprovalsBySession", when(isOwnApproval)));
  openRuntimes(host, records);
}

function readSession(stored: unknown): Session | null {
  if (!isRecord(stored) || !isNonBlank(stored.id) || !Array.isArray(stored.messages)) return null;
  const usual = buildEmptyInitialSession({
    id: stored.id,
    projectName: "current workspace",
    workspacePath: "",
    runtimeSummary: createRuntimeSummary("draft"),
  });
  return { ...stored, ...overUsual(usual, stored) };
}

function openRuntimes(host: CorvantaBackendHost, records: StoredRecords): void {
  const snapshots = new Map(records.entries("sessionRuntimeSnapshots", when(isRuntimeSnapshot)));
  for (const session of host.sessions.values()) {
    // An older release logged its sessions in another folder.
    if (!hasReadableLog(host.getSessionEventLog(session.id).path)) host.sessionEventCursors.delete(session.id);
    host.trustSessionEventLog(session);
    const runtime = host.openSessionRuntime(session);
    const snapshot = snapshots.get(session.id);
    if (snapshot) runtime.restore(snapshot);
    else {
      runtime.setRuntimeSummary(session.runtimeSummary);
      runtime.setRuntimeSteps(session.runtimeSteps ?? []);
    }
    const approval = host.pendingApprovalBySession.get(session.id);
    if (approval && !runtime.getPendingApprovalKind()) runtime.setPendingApproval(approval);
    if (snapshot && runtime.getState() !== snapshot.state) {
      // What was under way when the last run ended is so no more, and the list of threads must not say that it is.
      session.runtimeSummary = runtime.getRuntimeSummary();
      session.lifecycleState = lifecycleFromRuntime(session.runtimeSummary.state);
    }
  }
}

const isOwnApproval = (stored: unknown, sessionId: string): stored is ApprovalRequest =>
  isApprovalRequest(stored, sessionId);

const isContextSurface = (stored: unknown): stored is ContextSurface => ContextSurface.safeParse(stored).success;

const isResultTable = (stored: unknown): stored is Record<string, InboxMutationResult> => isRecord(stored);
