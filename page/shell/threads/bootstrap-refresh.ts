import { sameWorkspacePath } from "../../../shared/paths.ts";
import type { BootstrapData } from "../../../shared/session/bootstrap-data.ts";
import { isReusableWorkspaceDraft } from "../../../shared/session/untouched-draft.ts";
import { followPendingApproval } from "../../approvals/modal/modal-opening.ts";
import { generations, sessionDetailCache } from "../guards.ts";
import { setRuntimeError } from "../notices.ts";
import { workbenchTaken, workspaceTreeOutdated } from "../signals.ts";
import { state } from "../state.ts";
import { pendingSubmissions, sessionRuntimeProjectionStore } from "../stores.ts";
import { newChatAtStart } from "./drafts.ts";
import { enterWelcomeSurface, isWelcomeSession } from "./new-thread.ts";
import { projectBootstrapLifecycle, takeRegistries, takeSessionWork, takeWorkbenchView } from "./responses.ts";
import { applySessionView } from "./session-view.ts";
import { hydrateTaskTimeline, sanitizeWorkbenchSession } from "./turn-state.ts";
import { rememberedThread } from "./viewed-thread-memory.ts";

/**
 * Reads the workbench again. With `keepViewedSession` the page stays where it is; otherwise it goes to the thread in which
 * the host worked last. Returns false when a later refresh or a navigation has overtaken it, and rejects when the host
 * fails. The caller renders.
 */
export async function refreshBootstrap(keepViewedSession: boolean, reloadWorkspaceTree = true): Promise<boolean> {
  const generation = ++generations.bootstrapRefreshGeneration;
  const viewed = keepViewedSession ? state.session : null;
  // The host knows nothing of a thread that is only being started.
  const viewedId = viewed && !isWelcomeSession(viewed) ? viewed.id : undefined;
  const isOvertaken = () => generation !== generations.bootstrapRefreshGeneration;
  const isFirst = !state.bootstrap && !viewed;
  const request = isFirst ? firstBootstrap() : corvantaApi.getBootstrapData(viewedId, state.bootstrap !== null);
  const bootstrap = await request.catch((error: unknown) => {
    if (!isOvertaken()) throw error;
  });
  if (!bootstrap || isOvertaken()) return false;
  if (viewed && viewed.id !== state.session?.id) return false;

  if (viewed) takeWorkbench(bootstrap);
  else showWorkbench(bootstrap);
  if (isFirst) returnToNewChat();
  if (viewedId) takeViewedSession();
  if (reloadWorkspaceTree) workspaceTreeOutdated.emit();
  return true;
}

/** For a change that the host has made already: a failure here isn't the failure of that change. Never rejects. */
export async function refreshAfterChange(keepViewedSession = true, reloadWorkspaceTree = true): Promise<void> {
  try {
    await refreshBootstrap(keepViewedSession, reloadWorkspaceTree);
  } catch (error) {
    setRuntimeError("Failed to refresh the thread list", error);
  }
}

async function firstBootstrap(): Promise<BootstrapData> {
  const sessionId = rememberedThread();
  // The thread may be gone by now; any other failure comes again with the second request.
  const remembered = sessionId && (await corvantaApi.getBootstrapData(sessionId).catch(() => null));
  return remembered || corvantaApi.getBootstrapData();
}

/** Who was writing for a new chat goes on there. The host keeps no thread that nobody has used. */
function returnToNewChat(): void {
  const folder = newChatAtStart();
  const { session } = state;
  if (folder === null || !session) return;
  const isThere = isReusableWorkspaceDraft(session) && sameWorkspacePath(session.workspacePath, folder);
  if (!isThere) enterWelcomeSurface(folder);
}

/** Takes bootstrap data over and goes to the thread in which the host worked last, or to the welcome surface. */
export function showWorkbench(bootstrap: BootstrapData): void {
  takeWorkbench(bootstrap);
  if (bootstrap.starterSession) {
    applySessionView(bootstrap.starterSession);
    takeViewedSession();
  } else {
    enterWelcomeSurface();
  }
}

/** Takes over what the host tells of the workbench as a whole; the view stays. */
export function takeWorkbench(bootstrap: BootstrapData): void {
  sessionRuntimeProjectionStore.applyBootstrap(bootstrap);
  state.bootstrap = projectBootstrapLifecycle(bootstrap);
  state.preferences = bootstrap.preferences;
  takeWorkbenchView(bootstrap);
  takeRegistries(bootstrap);
  workbenchTaken.emit();
}

/** What the host tells of the thread for which it built the data; the welcome surface keeps its own. */
function takeViewedSession(): void {
  const { bootstrap } = state;
  if (!bootstrap?.starterSession) return;
  state.session = sanitizeWorkbenchSession(bootstrap.starterSession);
  state.activeSessionId = bootstrap.starterSession.id;
  sessionDetailCache.set(bootstrap.starterSession.id, bootstrap.starterSession);
  hydrateTaskTimeline(bootstrap.starterSession);
  // One left over would stand in the conversation again once the thread is rewound.
  pendingSubmissions.deleteByMessageIds(new Set(state.session.messages.map(({ id }) => id)));
  takeSessionWork(bootstrap);
  state.runtimeSummary = bootstrap.runtimeSummary;
  state.runtimeSteps = bootstrap.runtimeSteps;
  const previousApproval = state.pendingApproval;
  state.pendingApproval = bootstrap.pendingApproval;
  followPendingApproval(previousApproval);
}
