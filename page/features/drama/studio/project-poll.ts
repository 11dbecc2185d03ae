import { isDramaDeleteOpen } from "./delete-confirmation.ts";
import { isStudioCovered } from "./layers.ts";
import { status } from "./status.ts";
import { active, type DramaWorkspace } from "./workspace.ts";

const PAUSE_MS = 750;

/**
 * Follows the host's work for as long as there is any. Call it after every change of the selection and whenever a layer
 * closes.
 */
export function scheduleRefresh(workspace: DramaWorkspace): void {
  // The head offers no way past an open layer.
  workspace.updateTaskNotice();
  clearTimeout(workspace.pollTimer);
  workspace.pollTimer = undefined;
  const isWorking = workspace.authoringRequests > 0 || workspace.isOutdated || workspace.projects.some(active);
  if (!isWorking || !isStudioInSight(workspace)) return;
  workspace.pollTimer = setTimeout(async () => {
    try {
      await refreshProjects(workspace);
    } catch (error) {
      status(workspace, error);
    }
    scheduleRefresh(workspace);
  }, PAUSE_MS);
}

/** Reads the projects, if the host has changed any, and shows them. */
export async function refreshProjects(workspace: DramaWorkspace): Promise<void> {
  const { api, projectMutationVersion, acceptedProjects, listVersion, deletedProjectIds } = workspace;
  const version = await api.getPromptCorvantaDramaVersion();
  const listed = version === listVersion ? undefined : await api.listPromptCorvantaDramaProjects();
  if (listed) workspace.isOutdated = true;
  const isNewest =
    projectMutationVersion === workspace.projectMutationVersion && acceptedProjects === workspace.acceptedProjects;
  // Nobody may lose what they are deciding. What was typed stays in its field.
  if (!isNewest || workspace.busy || isDramaDeleteOpen() || !isStudioInSight(workspace)) return;

  if (listed) {
    workspace.projects = listed.projects.filter(({ id }) => !deletedProjectIds.has(id));
    workspace.listVersion = version;
  }
  showNewestProjects(workspace);
  workspace.updateTaskNotice();
}

/** The canvas takes every answer. The other screens are drawn when something changed, but not behind an open layer. */
function showNewestProjects(workspace: DramaWorkspace): void {
  const { professionalController, projects, screens, screen, tutorial, taskDispose } = workspace;
  if (professionalController) professionalController.updateProjects(projects);
  else if (!workspace.isOutdated || tutorial || taskDispose) return;
  else if (screen.name === "results") screens.showEpisodeResults(workspace);
  else if (screen.name === "quick") screens.renderQuick(workspace, screen.body);
  workspace.isOutdated = false;
}

/** A layer that fills the studio reads by itself what it needs. */
const isStudioInSight = (workspace: DramaWorkspace): boolean =>
  !workspace.page.whileShown().aborted && !workspace.panel.hidden && !isStudioCovered(workspace);
