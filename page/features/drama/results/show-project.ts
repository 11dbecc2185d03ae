import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { DramaWorkspace } from "../studio/workspace.ts";

/** Shows what the host returned without taking the user from where they are. */
export function showProject(workspace: DramaWorkspace, project: DramaProjectDocument): void {
  const { professionalController, screen, screens } = workspace;
  if (professionalController) professionalController.updateProject(project);
  else if (screen.name === "results") screens.showEpisodeResults(workspace);
  else workspace.render();
}
