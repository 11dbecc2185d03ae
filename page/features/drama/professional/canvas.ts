/*
 * Builds one canvas for the given options and hands back a controller that holds no state of its
 * own: each method passes its call on to that canvas or to one of its parts.
 */
import type { ProfessionalController } from "../studio/screens.ts";
import { openContinuation } from "./continuation.ts";
import { InnerCanvas } from "./inner-canvas.ts";
import { takeProject, takeProjects } from "./newer-projects.ts";
import type { DramaProfessionalOptions } from "./options.ts";

/** Opens the screen of professional mode inside `options.container`. */
export function openDramaProfessionalCanvas(options: DramaProfessionalOptions): ProfessionalController {
  const canvas = new InnerCanvas(options);
  return {
    dispose: () => canvas.dispose(),
    save: () => canvas.saveAll(),
    updateProjects: (projects) => takeProjects(canvas, projects),
    updateProject: (project) => takeProject(canvas, project),
    dismissHints: () => canvas.guide.dismiss(),
    openPlan: () => canvas.rooms.authoring.showPlan(),
    openContinuation: (intent) => openContinuation(canvas, intent),
    editShot(shotId, fromOverview = false) {
      // Set on every call, so an edit opened without the flag clears what an earlier call from the
      // overview left behind.
      canvas.returnsToOverview = fromOverview;
      canvas.select(shotId);
    },
    getDraft: () => canvas.current.copy(),
  };
}
