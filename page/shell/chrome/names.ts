// What the window calls the thread, its folder and the user's default one.

import type { BootstrapData } from "../../../shared/session/bootstrap-data.ts";
import { draftWorkspacePath, findSessionSummary } from "../selectors.ts";
import { threadTitle } from "../sidebar/arrange/thread-labels.ts";
import { state } from "../state.ts";
import { t } from "./texts.ts";

/** The folder of the thread that is being opened, else of the viewed one or of the one that is being started. */
export function viewedWorkspacePath(): string {
  return findSessionSummary(state.pendingSessionNavigation?.sessionId)?.workspacePath.trim() || draftWorkspacePath();
}

/** A thread that is being opened has its title before its messages are there. */
export function activeThreadDisplayName(): string {
  const { pendingSessionNavigation: opening, session, activeSessionId } = state;
  const threads = [findSessionSummary(opening?.sessionId), session, findSessionSummary(activeSessionId)];
  const named = threads.find((thread) => thread?.title.trim());
  return named ? threadTitle(named) : t("contextThread");
}

const defaultWorkspaceName = "corvanta_workspace";

/** The account's own folder; hosts that don't name it yet give it away by what they list. */
export function defaultWorkspacePathForBootstrap(bootstrap: Partial<BootstrapData> | null): string {
  if (bootstrap?.defaultWorkspacePath !== undefined) return bootstrap.defaultWorkspacePath;
  const { recentSessions = [], recentProjects = [], activeProject } = bootstrap ?? {};
  const candidates = [
    ...recentSessions.filter(({ id }) => id.startsWith("account-initial-")).map(({ workspacePath }) => workspacePath),
    ...[...recentProjects, ...(activeProject ? [activeProject] : [])]
      .filter(({ name }) => name === defaultWorkspaceName)
      .map(({ path }) => path),
  ];
  return candidates.map((path) => path.trim()).find((path) => path !== "") ?? "";
}
