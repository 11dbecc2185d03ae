/*
 * Fills the board with a single card when there is nothing to lay out, offering the step that
 * comes next. A draft without an episode asks for one, a pending plan asks to be previewed, and in
 * the remaining cases the card leads to the script. While authoring is at work the card is marked
 * busy.
 */
import { html, type TemplateResult } from "lit-html";
import { boardStart } from "../../look/canvas.ts";
import { planStatistics } from "../authoring/plan-view.ts";
import type { ProfessionalCanvas } from "../rooms.ts";
import { t } from "./texts.ts";

/** What the board shows while there are no shots to lay out: the next thing to do. */
export function startCard(canvas: ProfessionalCanvas): TemplateResult {
  const { authoring } = canvas.rooms;
  const episode = canvas.episode();
  // Called without an id, unlike on a shot's node, so it does not ask about one particular shot.
  const isWorking = authoring.isWorking();
  return html`<div class="drama-canvas-extent" style="height: 100%">
    <div class="drama-canvas-stage is-empty">
      <div class="drama-pro-start ${isWorking ? "is-processing" : ""}" aria-busy=${isWorking}>
        ${canvas.draft && !episode ? noEpisode(canvas) : firstStep(canvas)}
      </div>
    </div>
  </div>`;
}

const noEpisode = (canvas: ProfessionalCanvas) =>
  boardStart({
    icon: "movie",
    title: t("noEpisodeTitle"),
    text: t("noEpisodeText"),
    action: {
      label: t("newEpisode"),
      marks: { "data-professional-new-episode-empty": "" },
      run: () => canvas.action(() => canvas.newEpisode()),
    },
  });

/** One accent at a time: the open view of the inspector has its own. */
const isNext = ({ element }: ProfessionalCanvas) =>
  !element.querySelector("[data-professional-script-editor], [data-professional-plan-preview]");

function firstStep(canvas: ProfessionalCanvas): TemplateResult {
  // Taken off the object and passed on as bare callbacks, so both must work without their this.
  const { showPlan, showScript } = canvas.rooms.authoring;
  // Read from the page during rendering, so the card must be rendered again when the editor or
  // preview opens or closes.
  const kind = isNext(canvas) ? "primary" : "plain";
  const plan = canvas.episode()?.planningProposal;
  // A plan with another status falls through to the script card.
  if (plan?.status === "pending") {
    return boardStart({
      icon: "list-details",
      title: t("planTitle"),
      text: html`${plan.summary}<br /><small>${planStatistics(plan)}</small>`,
      action: { label: t("previewPlan"), kind, marks: { "data-professional-open-plan": "" }, run: showPlan },
    });
  }
  return boardStart({
    icon: "file-text",
    title: t("startTitle"),
    text: t("startText"),
    action: { label: t("openScript"), kind, marks: { "data-professional-open-script": "" }, run: showScript },
  });
}
