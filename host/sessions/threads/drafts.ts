/*
 * Opens new threads, renames them and can undo a change of title. A new thread is either an
 * untouched draft of the same folder, taken over, or a newly built one that is entered in the
 * host's sessions, given a runtime and made active. Both ways end with a row in the recent list
 * and a scheduled save. The title functions change the session and its row together, so that the
 * list and the thread agree.
 */
import { randomUUID } from "node:crypto";
import { displayNameForPath, sameWorkspacePath } from "../../../shared/paths.ts";
import type { RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import type { Session } from "../../../shared/session/session.ts";
import { isReusableWorkspaceDraft } from "../../../shared/session/untouched-draft.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { nowIso, timedId } from "../../core/clock.ts";
import { buildDraftSession } from "../../core/records/session-builders.ts";
import { createMessage } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { chosenFolder } from "./workspace-selection.ts";

/** What the thread list shows as the time of a new thread until something happens in it. */
const justNow = "Just now";

/** Opens a new thread. In a folder that is given, a thread in which nothing has happened yet is taken over. */
export function createSessionDraft(host: CorvantaBackendHost, workspacePath?: string): Session {
  const givenPath = chosenFolder(workspacePath ?? "");
  // Only a given folder is searched; when givenPath is empty, a new thread is built even if an
  // untouched one exists.
  const reusable = givenPath && findReusableDraft(host, givenPath);
  if (reusable) {
    host.activeSessionId = reusable.id;
    host.upsertRecentSession(reusable, justNow);
    host.schedulePersist();
    return reusable;
  }

  const { activeProject } = host;
  const path = givenPath || activeProject.path;
  // The given folder names the project first, then the active project if it has a path. With
  // neither, the messages speak of the "current workspace".
  const projectName = displayNameForPath(givenPath) || (activeProject.path ? activeProject.name : "current workspace");
  const draft = buildDraft(host, path, projectName);
  host.sessions.set(draft.id, draft);
  host.openSessionRuntime(draft);
  host.activeSessionId = draft.id;
  // The draft's id is the execution context for both calls, so they are made in the name of the
  // new thread and not of the one the caller was in.
  executionContext.run(draft.id, () => {
    host.setRuntimeSummary("draft", draft.runtimeSummary);
    host.pushRuntimeStep("runtime", "Thread created", `A fresh thread was created for ${projectName}.`, "done");
  });

  host.upsertRecentSession(draft, justNow);
  const { workspaceContext } = host;
  host.executionOutline = host.deriveExecutionOutline(
    activeProject,
    workspaceContext,
    "Prepare a fresh task thread for the selected workspace.",
  );
  host.commitHelper = host.buildCommitSuggestion(activeProject, workspaceContext, draft.summary);
  host.signals = host.buildSignals("thread created");
  host.schedulePersist();
  return draft;
}

function findReusableDraft(host: CorvantaBackendHost, path: string): Session | undefined {
  // The first match in the order of the map wins. Paths are compared by sameWorkspacePath, not as
  // plain strings.
  return [...host.sessions.values()].find(
    (session) => sameWorkspacePath(session.workspacePath, path) && isReusableWorkspaceDraft(session),
  );
}

function buildDraft(host: CorvantaBackendHost, workspacePath: string, projectName: string): Session {
  // Fields not named here carry over from the host's present summary, so whatever belongs to the
  // state of earlier work must be overridden below.
  const runtimeSummary: RuntimeSummary = {
    ...host.runtimeSummary,
    state: "draft",
    currentPhase: "Draft",
    blockingReason: null,
    nextStep: workspacePath
      ? "Describe the next task to begin planning."
      : "Select a workspace or describe the task to begin planning.",
    updatedAt: nowIso(),
  };
  // Copied into the draft, so that setting a field of the thread's preference leaves the account's
  // default alone. Without a default the draft gets no such member from here.
  const modelPreference = host.accountDefaultModelPreference;
  return {
    ...buildDraftSession({
      id: `${timedId("draft")}-${randomUUID()}`,
      projectName,
      workspacePath,
      runtimeSummary,
      starterMessage: createMessage(
        "assistant",
        "Thread ready",
        `Start describing what you want to build in ${projectName}, and I will outline the plan, execution path, and next checkpoints.`,
      ),
    }),
    ...(modelPreference && { modelPreference: { ...modelPreference } }),
  };
}

/** A blank title changes nothing. */
export function renameSession(
  host: CorvantaBackendHost,
  request: { sessionId: string; title: string },
): Session | undefined {
  const session = host.sessions.get(request.sessionId);
  const title = request.title.trim();
  // An unknown id gives undefined, a blank title the unchanged session. " Plan " is stored as
  // "Plan".
  if (!session || !title) return session;
  session.title = title;
  session.customTitle = title;
  host.upsertRecentSession(session, nowIso());
  host.schedulePersist();
  return session;
}

/** Returns what gives the thread its present title back. */
export function watchTitle(host: CorvantaBackendHost, sessionId: string): () => void {
  // Must be called before the title changes, since the values to go back to are read now and not
  // when the returned function runs.
  const session = host.sessions.get(sessionId);
  const row = host.recentSessions.find(({ id }) => id === sessionId);
  if (!session) return () => {};
  const { title, customTitle } = session;
  return () => {
    Object.assign(session, { title, customTitle });
    // Without a row at the start, one added since is taken out again. Otherwise the row returns
    // with the time of the row found then, but only while the thread exists, or a deleted one
    // would reappear in the list.
    if (!row) host.recentSessions = host.recentSessions.filter(({ id }) => id !== sessionId);
    else if (host.sessions.has(sessionId)) host.upsertRecentSession(session, row.updatedAt);
  };
}
