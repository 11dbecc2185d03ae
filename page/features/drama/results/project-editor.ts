import type { DramaWorkspace } from "../studio/workspace.ts";

/** Saves the editor of the results screen, or the draft of the professional canvas. */
export async function savePlan(_workspace: DramaWorkspace): Promise<void> {
  throw new Error("The results of an episode aren't built yet");
}
