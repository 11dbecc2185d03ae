/*
 * Fills in the host's view of the workbench: the active thread, the recent lists, the ambient
 * panels and the pending approval. It reads the host's sessions and their queues, so these must be
 * restored first; whatever names a thread that isn't among them is dropped. The recent list is
 * filtered first and then completed with used threads that it lacks. Projects are marked as used
 * by comparing their folders with those of the threads.
 */
import { commandWorkspaceKey } from "../../../shared/paths.ts";
import { isNonBlank, isRecord } from "../../../shared/rules.ts";
import type { RecentSessionSummary } from "../../../shared/session/recent-session.ts";
import type { RecentProject } from "../../../shared/workspace/workspace-context.ts";
import { isApprovalRequest } from "../../core/records/approval-request.ts";
import { normalizeRecentSessionUpdatedAt } from "../../core/records/recent-session.ts";
import type { StoredRecords } from "../../core/storage/stored-records.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { InitialFocus } from "../defaults/initial-state.ts";

/** What the user sees of the workbench when it opens. Of a thread that is gone nothing is left. */
export function restoreFocus(host: CorvantaBackendHost, records: StoredRecords, focus: InitialFocus): void {
  const { activeSessionId, defaultWorkspacePath, pendingApproval } = records.document;
  const { commitHelper, planPhases, signals, activity } = focus;
  host.activeSessionId = isNonBlank(activeSessionId) && host.sessions.has(activeSessionId) ? activeSessionId : null;
  host.defaultAccountWorkspacePath = isNonBlank(defaultWorkspacePath) ? defaultWorkspacePath : null;
  host.recentSessions = focus.recentSessions
    .filter(({ id }) => host.sessions.has(id))
    .map((row) => withIsoTime(host, row));
  // The folder comparison further down works on the path, so entries without a text there are
  // taken out first, and a shorter list is reported as refused.
  const projects = focus.recentProjects.filter(({ path }) => typeof path === "string");
  if (projects.length < focus.recentProjects.length) records.refuse("recentProjects");
  host.recentProjects = withUse(host, projects);

  host.ambientActiveProject = focus.activeProject;
  host.ambientWorkspaceContext = focus.workspaceContext;
  host.ambientExecutionOutline = focus.executionOutline;
  host.ambientExecutionHistory = focus.executionHistory;
  host.ambientRuntimeSummary = focus.runtimeSummary;
  host.ambientRuntimeSteps = focus.runtimeSteps;
  // Only these four panels are replaced; the others keep what the host already had.
  host.ambientPanels = { ...host.ambientPanels, commitHelper, planPhases, signals, activity };
  // Without an approval the owner is empty, and without a session id it becomes the text
  // "undefined". The approval survives only if its owner was restored and it is valid for that
  // owner.
  const owner = isRecord(pendingApproval) ? String(pendingApproval.sessionId) : "";
  const isPending = host.sessions.has(owner) && isApprovalRequest(pendingApproval, owner);
  host.ambientPendingApproval = isPending ? pendingApproval : null;
  // Has to follow the filtering of the recent list, because it adds only what that list doesn't
  // have.
  addMissingRows(host);
}

/** A crash could leave a thread with prompts that is in no list. */
function addMissingRows(host: CorvantaBackendHost): void {
  const listed = new Set(host.recentSessions.map(({ id }) => id));
  for (const session of host.sessions.values()) {
    if (listed.has(session.id)) continue;
    const lastPrompt = host.sessionInboxSnapshots.get(session.id)?.items.at(-1);
    // An entry in the queue is enough, whatever its status. A thread with neither an entry nor a
    // user message stays unlisted.
    const isUsed = lastPrompt || session.messages.some(({ role }) => role === "user");
    if (isUsed) host.upsertRecentSession(session, lastPrompt?.updatedAt ?? session.runtimeSummary.updatedAt);
  }
}

function withIsoTime(host: CorvantaBackendHost, row: RecentSessionSummary): RecentSessionSummary {
  return { ...row, updatedAt: normalizeRecentSessionUpdatedAt(row.updatedAt, host.sessions.get(row.id)) };
}

/** Older documents don't say which of the folders were worked in. */
function withUse(host: CorvantaBackendHost, projects: readonly RecentProject[]): RecentProject[] {
  const used = [...host.sessions.values()].filter(({ messages }) => messages.some(({ role }) => role === "user"));
  const usedFolders = new Set(used.map(({ workspacePath }) => commandWorkspaceKey(workspacePath)));
  // A stored true or false is kept, and only a missing mark is worked out. The empty path is
  // excluded because a thread without a folder has an empty path too and would match it.
  return projects.map((project) => ({
    ...project,
    hasSession: project.hasSession ?? (project.path !== "" && usedFolders.has(commandWorkspaceKey(project.path))),
  }));
}
