/*
 * Shows the scenes and shots the AI proposes for an episode, and takes them over when the user
 * agrees. The proposal is read from the open episode each time the view is drawn, and it is
 * compared with the present shots to warn of finished ones that would be lost. Taking it over goes
 * through the host's handler and replaces the draft; only after that succeeds does the canvas move
 * on to the next step.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { DramaEpisodePlanningProposal } from "../../../../../shared/drama/authoring-records.ts";
import type { DramaShot } from "../../../../../shared/drama/project-records.ts";
import { latestAttempt } from "../../../../../shared/drama/reading-rules.ts";
import type { DramaScene } from "../../../../../shared/drama/structure-records.ts";
import { icon } from "../../../../controls/icon.ts";
import { dramaAction } from "../../look/action.ts";
import { dramaNote } from "../../look/screen.ts";
import { shotSeconds } from "../board/episode-shots.ts";
import { authoringControl, errorLine } from "./controls.ts";
import { askForPlanAgain, rememberContinuation } from "./requests.ts";
import { type AuthoringState, isPlanOutdated } from "./state.ts";
import { t } from "./texts.ts";

export const planStatistics = ({ structure, shots }: DramaEpisodePlanningProposal): string =>
  t("planStatistics", { scenes: structure.scenes.length, shots: shots.length, seconds: shotSeconds(shots) });

export function planView(state: AuthoringState): TemplateResult {
  const { canvas } = state;
  const plan = canvas.episode()?.planningProposal;
  if (!plan) return html``;
  // Serves both to find a scene's shots by id and to tell which of the episode's shots the plan
  // keeps.
  const shots = new Map(plan.shots.map((shot) => [shot.id, shot]));
  const isAdopted = plan.status === "applied";
  // A plan already taken over is never called outdated, whatever has been edited since.
  const isOutdated = !isAdopted && isPlanOutdated(state, plan);
  // Only a shot whose latest attempt succeeded counts; one that was never made, or whose last
  // attempt failed, is dropped without a warning. With shots 1 to 3 in the episode, 1 and 2
  // finished and a plan that keeps 2, the count is 1.
  const isLeaving = (id: string) => !shots.has(id) && latestAttempt(canvas.draft!, id)?.status === "succeeded";
  const leaving = isAdopted ? 0 : canvas.episode()!.shotIds.filter(isLeaving).length;
  return html`<section class="drama-group" data-professional-plan-preview>
    <p>${plan.summary}</p>
    <p class="muted">${planStatistics(plan)}</p>
    ${isOutdated ? dramaNote(t("planOutdated"), "warning") : nothing}
    ${leaving > 0 ? dramaNote(t("planDrops", { count: leaving }), "warning") : nothing}
    <div class="drama-buttons">
      ${dramaAction({
        label: t(isAdopted ? "planAdopted" : "adoptPlan"),
        icon: "check",
        kind: isOutdated ? "plain" : "primary",
        disabled: isAdopted || !canvas.options.onApplyPlan,
        marks: { "data-professional-apply-plan": "" },
        run: () => canvas.action(() => adopt(state, plan.id)),
      })}
      ${authoringControl(state, {
        kind: "plan",
        label: t("planAgain"),
        icon: "refresh",
        name: "data-professional-plan",
        look: isOutdated ? "primary" : "plain",
        run: () => askForPlanAgain(state, canvas.rooms.authoring.showPlan),
      })}
    </div>
    ${errorLine(state, "plan")}
    <div class="drama-entries">${plan.structure.scenes.map((scene) => sceneView(scene, shots))}</div>
  </section>`;
}

function sceneView(
  { sceneNumber, title, storyBeat, shotIds }: DramaScene,
  shots: ReadonlyMap<string, DramaShot>,
): TemplateResult {
  // The heading counts the scene's ids, while the list leaves out ids the plan has no shot for, so
  // the two can differ. Lengths are shown in seconds: 3500 ms becomes 3.5s.
  return html`<details class="disclosure" open>
    <summary>${icon("chevron-right")}<b>${t("scene", { number: sceneNumber, title, shots: shotIds.length })}</b></summary>
    <p>${storyBeat}</p>
    <ol>
      ${shotIds.flatMap((id) => {
        const shot = shots.get(id);
        return shot ? html`<li><b>${shot.durationMs / 1000}s</b> ${shot.prompt}</li>` : [];
      })}
    </ol>
  </details>`;
}

async function adopt(state: AuthoringState, planId: string): Promise<void> {
  const { canvas } = state;
  const { onApplyPlan } = canvas.options;
  if (!onApplyPlan) return;
  // If the draft wasn't replaced, everything stops here: the plan stays open, and the selection
  // and the guide stay as they are.
  if (!(await canvas.replaceDraft((saved, episodeId) => onApplyPlan(saved, episodeId, planId)))) return;
  rememberContinuation(state);
  // The selected shot may not exist in the new draft, so the selection is dropped along with the
  // inspector.
  canvas.selection = undefined;
  canvas.hideInspector();
  canvas.status(t("planTaken"));
  // The current hint has to go before the one for the next step is shown.
  canvas.guide.dismiss();
  canvas.guide.show("refineEpisode");
}
