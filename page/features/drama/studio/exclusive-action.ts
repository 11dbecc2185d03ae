import { showFailure, status } from "./status.ts";
import type { DramaWorkspace } from "./workspace.ts";

/**
 * Runs one action of the user; a second one is ignored meanwhile. All controls of the studio are off, those of a dialog that
 * the action opens are not. Shows the action's failure and never rejects.
 */
export async function act(workspace: DramaWorkspace, action: () => unknown): Promise<void> {
  if (workspace.busy) return;
  const { panel, shell } = workspace;
  const focused = document.activeElement;
  workspace.busy = true;
  status(workspace, "");
  panel.ariaBusy = "true";
  // Every control keeps the state that it has, whatever the action draws.
  shell.inert = true;
  try {
    await action();
  } catch (error) {
    showFailure(workspace, error);
  } finally {
    workspace.busy = false;
    panel.ariaBusy = "false";
    shell.inert = false;
    if (document.activeElement === document.body && focused instanceof HTMLElement) focused.focus();
  }
}
