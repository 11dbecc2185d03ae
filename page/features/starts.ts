import { startAgenda } from "./agenda/glue.ts";
import { startDrama } from "./drama/glue.ts";
import { startImageToUi } from "./image-to-ui/glue.ts";
import type { PageServices } from "./panel.ts";
import { startPromptStudio } from "./prompt-studio/glue.ts";
import { startStudioHandoffs } from "./prompt-studio/handoff/glue.ts";
import { startPublishing } from "./publishing/cloudflare/glue.ts";
import { startHtmlStudio } from "./publishing/html-studio/glue.ts";
import { startVideo } from "./video/glue.ts";

export type FeatureStart = (page: PageServices) => void;

/**
 * The one list of the features that act before their panel opens: one function of each `glue.ts`, called once when the
 * page loads, before the workbench has been read. Whatever these files import is part of every start, so they leave the
 * work to their panel.
 */
export const starts: readonly FeatureStart[] = [
  startAgenda,
  startDrama,
  startHtmlStudio,
  startImageToUi,
  startPromptStudio,
  startPublishing,
  startStudioHandoffs,
  startVideo,
];
