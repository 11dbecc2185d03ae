import { endLayers, pauseFilms } from "./layers.ts";
import { rememberWorkspace } from "./remembered-place.ts";
import type { DramaWorkspace } from "./workspace.ts";

/** Before the user goes elsewhere: to another mode, another episode, another tab. Rejects if the work can't be saved. */
export async function saveBeforeLeaving(workspace: DramaWorkspace): Promise<void> {
  const { professionalController, dirty, currentProjectId, screens } = workspace;
  if (professionalController) await professionalController.save();
  else if (dirty && currentProjectId) await screens.savePlan(workspace);
}

/** Ends everything in the studio and leaves it. */
export function closePromptCorvantaDramaProject(workspace: DramaWorkspace): void {
  rememberWorkspace(workspace);
  pauseFilms(workspace.panel);
  endLayers(workspace);
  workspace.tutorial?.close();
  workspace.taskDispose?.();
  workspace.taskDispose = undefined;
  clearTimeout(workspace.pollTimer);
  workspace.isOpen = false;
  workspace.onRestoreView();
}
