import { realpathSync } from "node:fs";
import { sameWorkspacePath } from "../../../shared/paths.ts";
import type { ProjectSummary } from "../../../shared/workspace/workspace-context.ts";
import { createEmptyWorkspaceContext } from "../../context/workspace/workspace-context.ts";
import { buildProjectSummary } from "../../core/records/project-summary.ts";
import { createRuntimeSummary, type RuntimeSummaryOverrides } from "../../core/records/runtime-summary.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { createEmptyAmbientTurn, createEmptyPanels } from "../state/session-state.ts";
import { forgetAllSessions } from "./forget-session.ts";

export interface WorkspaceSelection {
  cancelled: false;
  project: ProjectSummary;
}

const nothingBegun: RuntimeSummaryOverrides = {
  currentPhase: "Ready",
  nextStep: "Describe the first task.",
  blockingReason: null,
  verificationStatus: "idle",
};

/**
 * The folder's own path in the disk's spelling, without symbolic links on the way: what the tools answer about files is
 * compared with it. A folder that can't be found keeps the path that was given.
 */
export function chosenFolder(workspacePath: string): string {
  const path = workspacePath.trim();
  try {
    if (!path) return "";
    const [folder, spelled] = [realpathSync(path), realpathSync.native(path)];
    const fold = (text: string) => text.normalize().toLowerCase();
    // On Windows the native call also turns the letter of a network drive into an address that cmd.exe can't enter.
    return fold(folder) === fold(spelled) ? spelled : folder;
  } catch {
    return path;
  }
}

const firstObjective = "Inspect the selected workspace and prepare the next task.";

export async function selectWorkspace(host: CorvantaBackendHost, workspacePath: string): Promise<WorkspaceSelection> {
  const selection = focusWorkspace(host, workspacePath);
  // A folder opens also on a full disk, and the save is tried again.
  const save = host.saved().catch(() => {});
  await Promise.all([save, host.refreshWorkspaceContext(firstObjective)]);
  return selection;
}

/** Makes the folder the active project, as yet without a look at what it holds. */
function focusWorkspace(host: CorvantaBackendHost, workspacePath: string): WorkspaceSelection {
  const project = buildProjectSummary(chosenFolder(workspacePath));
  const isSelected = ({ path }: ProjectSummary) => sameWorkspacePath(path, project.path);
  const hasSession = host.recentProjects.find(isSelected)?.hasSession ?? false;
  host.activeProject = project;
  host.recentProjects = [{ ...project, hasSession }, ...host.recentProjects.filter((known) => !isSelected(known))];

  const workspaceContext = createEmptyWorkspaceContext();
  host.workspaceContext = workspaceContext;
  host.executionOutline = host.deriveExecutionOutline(project, workspaceContext, firstObjective);
  host.setRuntimeSummary("planning", {
    currentPhase: "Planning",
    nextStep: host.nextStepFromOutline(firstObjective),
    blockingReason: null,
    verificationStatus: "idle",
  });
  host.commitHelper = host.buildCommitSuggestion(project, workspaceContext, "Inspect the selected workspace");
  host.refreshSkillRegistry();
  host.signals = host.buildSignals("workspace selected");
  host.schedulePersist();
  return { cancelled: false, project };
}

/** Takes over the account's folder. A workbench that the user has not used yet starts afresh in it. */
export async function initializeAccountWorkspace(
  host: CorvantaBackendHost,
  workspacePath: string,
): Promise<WorkspaceSelection> {
  const accountPath = chosenFolder(workspacePath);
  if (accountPath) host.defaultAccountWorkspacePath = accountPath;
  const { activeProject } = host;
  const used = [...host.sessions.values()].find(({ id }) => id !== "session-v1-shell" && id !== "session-feasibility");
  if (used) {
    if (activeProject.path) return { cancelled: false, project: activeProject };
    if (used.workspacePath) return selectWorkspace(host, used.workspacePath);
    return { cancelled: false, project: buildProjectSummary(accountPath) };
  }

  const selection = focusWorkspace(host, accountPath);
  forgetAllSessions(host);
  host.runtimeSteps = [];
  host.executionHistory = [];
  host.pendingApproval = null;
  host.setRuntimeSummary("draft", nothingBegun);
  host.commitHelper = host.buildCommitSuggestion(selection.project, host.workspaceContext, "");
  host.signals = host.buildSignals("workspace ready");
  host.persist();
  await host.refreshWorkspaceContext(firstObjective);
  return selection;
}

/** The workbench goes back to the default folder when the last thread of the folder that it shows is deleted. */
export function resetToDefaultWorkspaceAfterDeletion(host: CorvantaBackendHost): void {
  const path =
    host.defaultAccountWorkspacePath ||
    host.recentSessions.find(({ id, workspacePath }) => id.startsWith("account-initial-") && workspacePath)
      ?.workspacePath ||
    host.recentProjects.find(({ name, path }) => name === "corvanta_workspace" && path)?.path;
  if (!path) return;
  const objective = "Inspect the default workspace and prepare the first task.";
  const project = buildProjectSummary(path);
  const workspaceContext = createEmptyWorkspaceContext();
  host.ambientActiveProject = project;
  host.ambientWorkspaceContext = workspaceContext;
  host.ambientExecutionOutline = host.deriveExecutionOutline(project, workspaceContext, objective);
  host.ambientExecutionHistory = [];
  host.ambientRuntimeSummary = createRuntimeSummary("draft", nothingBegun);
  host.ambientRuntimeSteps = [];
  host.ambientPendingApproval = null;
  host.ambientPanels = {
    ...createEmptyPanels(),
    commitHelper: host.buildCommitSuggestion(project, workspaceContext, ""),
  };
  host.ambientTurn = createEmptyAmbientTurn();
  host.signals = host.buildSignals("default workspace restored");
  void host.refreshWorkspaceContext(objective);
}
