import type { DramaWorkspace } from "./workspace.ts";

/** Ends the canvas and all that lies over it, except the task centre and the tutorial: the user closes those. */
export function endLayers(workspace: DramaWorkspace): void {
  workspace.professionalController?.dispose();
  workspace.professionalController = undefined;
  for (const layer of ["canvasDispose", "settlementDispose", "directorDispose", "deleteDispose"] as const) {
    workspace[layer]?.();
    workspace[layer] = undefined;
  }
}

/** Whether a layer fills the studio. It may hold work that only its own way back saves. */
export const isStudioCovered = ({ canvasDispose, settlementDispose, directorDispose }: DramaWorkspace): boolean =>
  [canvasDispose, settlementDispose, directorDispose].some((dispose) => dispose !== undefined);

export function pauseFilms(place: HTMLElement): void {
  for (const film of place.querySelectorAll("video")) film.pause();
}
