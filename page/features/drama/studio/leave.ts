import { pauseFilms } from "./layers.ts";
import { scheduleRefresh } from "./project-poll.ts";
import { rememberWorkspace } from "./remembered-place.ts";
import type { DramaWorkspace } from "./workspace.ts";

/** Before the user goes elsewhere: to another mode, another episode, another tab. Rejects if the work can't be saved. */
export async function saveBeforeLeaving(workspace: DramaWorkspace): Promise<void> {
  const { professionalController, dirty, currentProjectId, screens } = workspace;
  if (professionalController) await professionalController.save();
  else if (dirty && currentProjectId) await screens.savePlan(workspace);
}

/** The studio goes out of sight. It stays as it is, but nothing plays and nothing is polled. */
export function closePromptCorvantaDramaProject(workspace: DramaWorkspace): void {
  rememberWorkspace(workspace);
  pauseFilms(workspace.panel);
  scheduleRefresh(workspace);
}
