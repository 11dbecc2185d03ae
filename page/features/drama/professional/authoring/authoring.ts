import { html } from "lit-html";
import type { AuthoringRoom, ProfessionalCanvas } from "../rooms.ts";

export function openAuthoring(_canvas: ProfessionalCanvas): AuthoringRoom {
  const notBuilt = () => {
    throw new Error("The AI's work is not built yet.");
  };
  return {
    update() {},
    control: () => html``,
    errorLine: () => html``,
    showScript: notBuilt,
    showPlan: notBuilt,
    showContinuity: notBuilt,
    showRefinement: notBuilt,
    reviewEpisode: notBuilt,
    runningTasks: () => 0,
    isAsking: () => false,
    takeNewer() {},
    markPreserved() {},
    forget() {},
  };
}
