/*
 * Describes the admission part of the host to whatever loads, saves and closes it: which maps are
 * kept per session, what goes to disk, and what runs at start and at disposal. The maps live on
 * the host itself, so saving reads them there and restoring fills them there.
 */
import { isRecord } from "../../../shared/rules.ts";
import { ifValid } from "../../core/storage/stored-records.ts";
import type { Subject } from "../../subject.ts";
import { type AdmissionState, createAdmissionState } from "./admission-state.ts";
import { endModelRequests, endSessionWork } from "./end-work.ts";
import * as operations from "./operations.ts";
import { readAcceptances, storedAcceptances } from "./queue/stored-acceptances.ts";
import { admitQueuedSubmissions } from "./restart-repairs.ts";

export const admission: Subject<AdmissionState, typeof operations> = {
  operations,
  createState: createAdmissionState,
  // A map that is keyed by session id belongs in this list.
  bySession: (host) => [
    host.sessionInboxes,
    host.sessionInboxSnapshots,
    host.sessionInboxMutationResults,
    host.inferenceAcceptances,
    host.lastEnqueueBySession,
    host.operationIdBySession,
    host.submissionIdBySession,
    host.latestTurnBySession,
    host.frozenRouteBySession,
    host.directPromptTurns,
    host.pendingSteerInputsBySession,
    host.pausedPromptSessions,
    host.allowWorkspaceMemoryConflictBySession,
    host.approvalContinuationsBySession,
    host.sessionLifecycleAbortBySession,
    host.compactionPausedSessions,
    host.pendingCompactionsBySession,
  ],
  saveBySession: {
    sessionInboxSnapshots: (host, sessionId) => host.sessionInboxSnapshots.get(sessionId),
    // An opened inbox holds the current results. For a session whose inbox isn't open, the map
    // that restore filled is saved again, so its results survive another restart.
    sessionInboxMutationResults: (host, sessionId) =>
      host.sessionInboxes.get(sessionId)?.mutationResultsSnapshot() ?? host.sessionInboxMutationResults.get(sessionId),
    inferenceAcceptances(host, sessionId) {
      const acceptances = host.inferenceAcceptances.get(sessionId);
      return acceptances && storedAcceptances(acceptances);
    },
  },
  restore(host, stored) {
    // Each result is checked against its queue once that is in use.
    stored.fillBySession(host.sessionInboxMutationResults, "sessionInboxMutationResults", ifValid(isRecord));
    // Acceptances are read against the session's queue snapshot, which must therefore be in the
    // host before this step.
    stored.fillBySession(host.inferenceAcceptances, "inferenceAcceptances", (acceptances, sessionId) =>
      readAcceptances(acceptances, sessionId, host.sessionInboxSnapshots.get(sessionId)),
    );
  },
  start: { queuedPrompts: admitQueuedSubmissions },
  dispose: { sessionWork: endSessionWork, modelRequests: endModelRequests },
};
