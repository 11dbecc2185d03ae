import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { ShotTarget } from "../image-canvas/image-canvas.ts";
import type { DramaWorkspace } from "../studio/workspace.ts";

/** Shows the creative overview of the selected episode over the studio. */
export function openDeliveryBoard(_workspace: DramaWorkspace, _project: DramaProjectDocument): void {
  throw new Error("The creative overview isn't built yet");
}

/** Shows the image canvas over the studio; with a target, its pictures can be used in that shot. */
export function openCanvas(_workspace: DramaWorkspace, _project: DramaProjectDocument, _target?: ShotTarget): void {
  throw new Error("The image canvas isn't built yet");
}

export function showTutorial(_workspace: DramaWorkspace): void {
  throw new Error("The tutorial isn't built yet");
}
