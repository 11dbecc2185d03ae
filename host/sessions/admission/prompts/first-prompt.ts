/*
 * Opens a thread together with its first prompt and undoes both if the prompt is refused. The
 * session id is derived from the mutation id, so a repeat arrives at the same session and is left
 * to the queue's own handling of repeats. A new session is registered and shown before the prompt
 * is enqueued, since admission requires it to exist. What showing it replaces on the host is held
 * until the outcome is known.
 */
import { displayNameForPath, sameWorkspacePath } from "../../../../shared/paths.ts";
import { hasPromptContent } from "../../../../shared/session/queue/submission-rules.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { FirstPromptRequest, InferenceAcceptance } from "../../../../shared/session/session-requests.ts";
import { sha256 } from "../../../../shared/sha256.ts";
import { nowIso } from "../../../core/clock.ts";
import { buildProjectSummary } from "../../../core/records/project-summary.ts";
import { createRuntimeSummary } from "../../../core/records/runtime-summary.ts";
import { buildEmptyInitialSession } from "../../../core/records/session-builders.ts";
import { deriveSessionTitle } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { forgetSession } from "../../threads/forget-session.ts";
import { chosenFolder } from "../../threads/workspace-selection.ts";
import type { PromptRequest } from "./enqueue-prompt.ts";

export interface FirstPromptAnswer {
  /** Absent when the prompt was refused, and with it the thread. */
  session?: Session;
  acceptance: InferenceAcceptance;
}

/** Opens a thread with its first prompt; a repeat of the request finds the thread that the first one opened. */
export async function createSessionAndEnqueuePrompt(
  host: CorvantaBackendHost,
  { workspacePath, modelPreference, title, ...request }: FirstPromptRequest,
): Promise<FirstPromptAnswer> {
  // Called for its check alone, before anything is created; `enqueuePrompt` validates again and
  // uses the result.
  host.validateExpertSelection(request.expertContext);
  if (!request.mutationId.trim()) throw new Error("A first prompt mutationId is required.");
  if (!hasPromptContent(request)) throw new Error("The first prompt cannot be empty.");
  // The id is hashed untrimmed, although the check above trims: "a" and "a " open two different
  // threads.
  const sessionId = `session-${sha256(request.mutationId).slice(0, 32)}`;
  const prompt = { ...request, sessionId };
  // On a repeat the folder, title and model preference are not looked at; the thread keeps those
  // of the first request.
  if (host.sessions.has(sessionId)) return answer(host, sessionId, await host.enqueuePrompt(prompt));

  // Holding the references is enough for the projects, because `showThread` assigns a new array
  // and object and doesn't alter the old ones.
  const { activeSessionId, recentProjects, ambientActiveProject } = host;
  const session = buildFirstSession(host, prompt, workspacePath, modelPreference, title);
  host.sessions.set(sessionId, session);
  host.openSessionRuntime(session).setRuntimeSummary(session.runtimeSummary);
  // Before the first save: a thread that is stored without its row would be in no list after a crash.
  showThread(host, session);
  const takeBack = () => {
    forgetSession(host, sessionId);
    host.clearSessionEventLog(sessionId);
    // The recent sessions are filtered and not put back from a saved copy, so other rows stay as
    // they are by now.
    host.recentSessions = host.recentSessions.filter(({ id }) => id !== sessionId);
    host.activeSessionId = activeSessionId;
    host.recentProjects = recentProjects;
    host.ambientActiveProject = ambientActiveProject;
    host.schedulePersist();
  };
  try {
    const acceptance = await host.enqueuePrompt(prompt);
    // With the thread forgotten, `answer` finds no session and returns the refusal alone.
    if (acceptance.status === "rejected") takeBack();
    return answer(host, sessionId, acceptance);
  } catch (error) {
    // A failed call removes the thread only while its queue is empty; a prompt that is queued
    // there by now keeps it.
    if (host.sessions.has(sessionId) && host.getSessionInbox(sessionId).snapshot().items.length === 0) takeBack();
    throw error;
  }
}

function buildFirstSession(
  host: CorvantaBackendHost,
  { sessionId, prompt, displayPrompt = prompt }: PromptRequest,
  requestedPath = "",
  modelPreference = host.accountDefaultModelPreference,
  givenTitle = "",
): Session {
  const workspacePath = chosenFolder(requestedPath) || host.defaultAccountWorkspacePath || "";
  const session = buildEmptyInitialSession({
    id: sessionId,
    projectName: displayNameForPath(workspacePath) || "current workspace",
    workspacePath,
    runtimeSummary: createRuntimeSummary("draft", {
      currentPhase: "Ready",
      nextStep: "Describe the first task.",
    }),
  });
  // The empty fallback tells a given title from none. "A form for\nguests" becomes the custom
  // title "A form for"; without one, the title comes from the prompt and `customTitle` is not set.
  const customTitle = deriveSessionTitle(givenTitle, "");
  const title = customTitle || deriveSessionTitle(displayPrompt, "New conversation");
  // The preference is copied, so the session doesn't share its object with the account default.
  return {
    ...session,
    title,
    ...(customTitle && { customTitle }),
    ...(modelPreference && { modelPreference: { ...modelPreference } }),
  };
}

/** Makes the new thread, and the folder that it works in, what the workbench shows. */
function showThread(host: CorvantaBackendHost, session: Session): void {
  const { id, workspacePath } = session;
  host.activeSessionId = id;
  host.upsertRecentSession(session, nowIso());
  if (workspacePath) {
    const project = { ...buildProjectSummary(workspacePath), hasSession: true };
    // Dropping the folder's old entry moves it to the front without a duplicate: opening B in [A,
    // B] gives [B, A].
    const others = host.recentProjects.filter(({ path }) => !sameWorkspacePath(path, workspacePath));
    host.ambientActiveProject = project;
    host.recentProjects = [project, ...others];
  }
}

function answer(host: CorvantaBackendHost, sessionId: string, acceptance: InferenceAcceptance): FirstPromptAnswer {
  const session = host.sessions.get(sessionId);
  return session ? { session: host.attachRuntime(session), acceptance } : { acceptance };
}
