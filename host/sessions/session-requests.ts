/*
 * Connects what the page asks about sessions and their queues to the host. Reads go straight to
 * the host's records, while most changes pass through `ifSavable` first. Sessions and queue
 * snapshots are put through the `ForPage` functions before they leave, so the page gets its own
 * form of them and not the host's.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { type PageBootstrapData, queueMembers, sessionMembers } from "../../bridge/channels/session.ts";
import { createSerialQueue } from "../../shared/serial-queue.ts";
import type { SessionQueueSnapshot } from "../../shared/session/queue/submission.ts";
import { EnqueuePromptRequest, FirstPromptRequest } from "../../shared/session/session-requests.ts";
import type { RequestDoor } from "../core/request-door.ts";
import { ifSavable } from "../core/storage/when-saved.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { acceptanceForPage, queueForPage } from "./queue/shorter-queues.ts";
import { readRuns } from "./state/logged-runs.ts";
import { sessionForPage } from "./state/session-for-page.ts";
import { watchTitle } from "./threads/drafts.ts";
import { searchSessions } from "./threads/search-sessions.ts";

/** The workbench as the page starts from it: the host's data for the session that it views, and the account. */
export async function buildBootstrapData(
  host: CorvantaBackendHost,
  viewingSessionId?: string,
  isRefresh?: boolean,
): Promise<PageBootstrapData> {
  // Has to end before the two reads below begin, so that both see the state it leaves. If it
  // fails, the page gets no bootstrap data.
  await host.reconcileVideoSettlements();
  const [workbench, account] = await Promise.all([
    host.getBootstrapData(viewingSessionId, isRefresh),
    host.getAccountBootstrap(),
  ]);
  return { ...workbench, account };
}

export function answerSessionRequests(door: RequestDoor, host: CorvantaBackendHost): void {
  // Undefined for a session that the host doesn't hold; `readSessions` relies on this to skip it.
  const read = (sessionId: string) => {
    const session = host.sessions.get(sessionId);
    return session && sessionForPage(host.attachRuntime(session));
  };
  // One queue for all calls of `deleteSession`, so it has to be made here and not inside the
  // handler.
  const oneByOne = createSerialQueue();
  // What the page sends is parsed: the host's own callers may give a prompt more than a page may.
  door.answer(sessionMembers, {
    getBootstrapData: (viewingSessionId, isRefresh) => buildBootstrapData(host, viewingSessionId, isRefresh),
    getSession: read,
    // Unknown sessions drop out: asked for "a", "x" and "b" without an "x", it answers with two
    // sessions. Callers must match by id, not by position.
    readSessions: (sessionIds) => sessionIds.flatMap((sessionId) => read(sessionId) ?? []),
    readRuns: (turns) => readRuns(host, turns),
    searchSessions: (query) => searchSessions(host.sessions.values(), query),
    createSessionDraft: (workspacePath) => host.createSessionDraft(workspacePath),
    renameSession: ifSavable(host, host.renameSession, ({ sessionId }) => watchTitle(host, sessionId)),
    deleteSession: ifSavable(host, (target) =>
      oneByOne(async () => {
        // Each answer holds the list of all threads. Among many deletions at once, others have their turn.
        await nextTurn();
        return host.deleteSession(target);
      }),
    ),
    deleteSessions: ifSavable(host, (sessionIds) => host.deleteSessions(sessionIds)),
    // `parse` throws on a prompt of the wrong shape, so the host never starts on one.
    enqueuePrompt: async (prompt) => acceptanceForPage(await host.enqueuePrompt(EnqueuePromptRequest.parse(prompt))),
    createSessionAndEnqueuePrompt: (prompt) => host.createSessionAndEnqueuePrompt(FirstPromptRequest.parse(prompt)),
    restoreCheckpoint: ifSavable(host, host.restoreCheckpoint),
  });
  // Turns a host method that returns the changed queue into a handler that answers with the page's
  // form of it. The method is called without its object, so it has to work without `this`.
  const changing = <Change>(change: (request: Change) => SessionQueueSnapshot) =>
    ifSavable(host, (request: Change) => queueForPage(change(request), null));
  door.answer(queueMembers, {
    reorderQueuedSubmissions: changing(host.reorderQueuedSubmissions),
    editQueuedSubmission: changing(host.editQueuedSubmission),
    cancelQueuedSubmission: changing(host.cancelQueuedSubmission),
    restoreQueuedSubmission: changing(host.restoreQueuedSubmission),
    steerQueuedSubmission: changing(host.steerQueuedSubmission),
    unsteerQueuedSubmission: changing(host.unsteerQueuedSubmission),
  });
}
