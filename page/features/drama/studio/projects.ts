import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { scheduleRefresh } from "./project-poll.ts";
import { rememberWorkspace } from "./remembered-place.ts";
import { accept, type DramaWorkspace } from "./workspace.ts";

export function selectProject(workspace: DramaWorkspace, project: DramaProjectDocument | undefined): void {
  workspace.currentProjectId = project?.id;
  workspace.episodeId = project?.episodes[0]?.id;
}

/** Deletes a project for good. The caller has asked the user, and draws the studio afterwards. */
export async function deleteProject(workspace: DramaWorkspace, projectId: string): Promise<void> {
  await workspace.api.deletePromptCorvantaDramaProject({ projectId, confirmed: true });
  workspace.projectMutationVersion++;
  workspace.deletedProjectIds.add(projectId);
  workspace.projects = workspace.projects.filter(({ id }) => id !== projectId);
  if (workspace.currentProjectId === projectId) {
    selectProject(workspace, workspace.projects.at(-1));
    workspace.dirty = false;
  }
  rememberWorkspace(workspace);
  workspace.updateTaskNotice();
}

/** Waits for one piece of writing by the AI, while the studio shows that it is under way. */
export async function authoring(
  workspace: DramaWorkspace,
  run: () => Promise<DramaProjectDocument>,
): Promise<DramaProjectDocument> {
  const version = workspace.projectMutationVersion;
  workspace.authoringRequests++;
  scheduleRefresh(workspace);
  try {
    const project = await run();
    // After a deletion the answer may hold an episode that is gone.
    if (workspace.projectMutationVersion === version) {
      accept(workspace, project);
      workspace.professionalController?.updateProjects(workspace.projects);
    }
    return project;
  } finally {
    workspace.authoringRequests--;
    // Whoever asked may have left the screen that showed the work; one more poll draws the one that does so now.
    workspace.isOutdated = true;
    workspace.updateTaskNotice();
    scheduleRefresh(workspace);
  }
}
