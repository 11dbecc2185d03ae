import type { DramaWorkspace } from "../studio/workspace.ts";

/** Plays a film of this machine over the studio. */
export function previewFilm(_workspace: DramaWorkspace, _path: string, _label: string): void {
  throw new Error("The film preview isn't built yet");
}
