import type { DramaWorkspace } from "../studio/workspace.ts";

/** Shows the selected episode's shots with their takes, and its export. */
export function showEpisodeResults(_workspace: DramaWorkspace): void {
  throw new Error("The results of an episode aren't built yet");
}
