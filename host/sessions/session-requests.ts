import { type PageBootstrapData, queueMembers, sessionMembers } from "../../bridge/channels/session.ts";
import type { SessionQueueSnapshot } from "../../shared/session/queue/submission.ts";
import { EnqueuePromptRequest, FirstPromptRequest } from "../../shared/session/session-requests.ts";
import type { RequestDoor } from "../core/request-door.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { acceptanceForPage, queueForPage } from "./queue/shorter-queues.ts";

/** The workbench as the page starts from it: the host's data for the session that it views, and the account. */
export async function buildBootstrapData(
  host: CorvantaBackendHost,
  viewingSessionId?: string,
  isRefresh?: boolean,
): Promise<PageBootstrapData> {
  await host.reconcileVideoSettlements();
  const [workbench, account] = await Promise.all([
    host.getBootstrapData(viewingSessionId, isRefresh),
    host.getAccountBootstrap(),
  ]);
  return { ...workbench, account };
}

export function answerSessionRequests(door: RequestDoor, host: CorvantaBackendHost): void {
  const read = (sessionId: string) => {
    const session = host.sessions.get(sessionId);
    return session && host.attachRuntime(session);
  };
  const onceSaved = <Result>(result: Result) => host.saved().then(() => result);
  // What the page sends is parsed: the host's own callers may give a prompt more than a page may.
  door.answer(sessionMembers, {
    getBootstrapData: (viewingSessionId, isRefresh) => buildBootstrapData(host, viewingSessionId, isRefresh),
    getSession: read,
    readSessions: (sessionIds) => sessionIds.flatMap((sessionId) => read(sessionId) ?? []),
    createSessionDraft: (workspacePath) => host.createSessionDraft(workspacePath),
    renameSession: (change) => onceSaved(host.renameSession(change)),
    deleteSession: (target) => onceSaved(host.deleteSession(target)),
    enqueuePrompt: async (prompt) => acceptanceForPage(await host.enqueuePrompt(EnqueuePromptRequest.parse(prompt))),
    createSessionAndEnqueuePrompt: (prompt) => host.createSessionAndEnqueuePrompt(FirstPromptRequest.parse(prompt)),
    restoreCheckpoint: (target) => host.restoreCheckpoint(target),
  });
  const queueOnceSaved = (queue: SessionQueueSnapshot) => onceSaved(queueForPage(queue, null));
  door.answer(queueMembers, {
    reorderQueuedSubmissions: (change) => queueOnceSaved(host.reorderQueuedSubmissions(change)),
    editQueuedSubmission: (change) => queueOnceSaved(host.editQueuedSubmission(change)),
    cancelQueuedSubmission: (change) => queueOnceSaved(host.cancelQueuedSubmission(change)),
    restoreQueuedSubmission: (change) => queueOnceSaved(host.restoreQueuedSubmission(change)),
    steerQueuedSubmission: (change) => queueOnceSaved(host.steerQueuedSubmission(change)),
    unsteerQueuedSubmission: (change) => queueOnceSaved(host.unsteerQueuedSubmission(change)),
  });
}
