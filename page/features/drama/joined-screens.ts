import { renderProfessional, saveProfessional } from "./professional/professional-screen.ts";
import { applyQuickMaterialAsset, renderQuick } from "./quick/render-quick.ts";
import { previewFilm } from "./results/film-preview.ts";
import { generate } from "./results/generate-shots.ts";
import { openCanvas, openDeliveryBoard, showTutorial } from "./results/open-overlays.ts";
import { savePlan } from "./results/project-editor.ts";
import { showEpisodeResults } from "./results/results-screen.ts";
import type { DramaScreens } from "./studio/screens.ts";
import { openAuthoringLog } from "./tasks/open-log.ts";
import { showTasks } from "./tasks/task-centre.ts";

/** The rooms of the studio, as they call each other. */
export const screens: DramaScreens = {
  renderQuick,
  applyQuickMaterialAsset,
  renderProfessional,
  saveProfessional,
  showTasks,
  openAuthoringLog,
  showEpisodeResults,
  savePlan,
  generate,
  openDeliveryBoard,
  openCanvas,
  previewFilm,
  showTutorial,
};
