import { html, type TemplateResult } from "lit-html";
import type { DramaEpisodePlanningProposal } from "../../../../../shared/drama/authoring-records.ts";
import { shotSeconds } from "../board/episode-shots.ts";
import { authoringControl, errorLine } from "./controls.ts";
import { reviewEpisode } from "./requests.ts";
import type { AuthoringState } from "./state.ts";
import { t } from "./texts.ts";

export const planStatistics = ({ structure, shots }: DramaEpisodePlanningProposal): string =>
  t("planStatistics", { scenes: structure.scenes.length, shots: shots.length, seconds: shotSeconds(shots) });

export function planView(state: AuthoringState): TemplateResult {
  const { canvas } = state;
  const plan = canvas.episode()?.planningProposal;
  if (!plan) return html``;
  const shots = new Map(plan.shots.map((shot) => [shot.id, shot]));
  const isAdopted = plan.status === "applied";
  return html`<section class="drama-pro-plan" data-professional-plan-preview>
    <p>${plan.summary}</p>
    <p class="drama-pro-hint">${planStatistics(plan)}</p>
    ${plan.structure.scenes.map(
      ({ sceneNumber, title, storyBeat, shotIds }) =>
        html`<details class="disclosure">
          <summary>${t("scene", { number: sceneNumber, title, shots: shotIds.length })}</summary>
          <p>${storyBeat}</p>
          <ol>
            ${shotIds.flatMap((id) => {
              const shot = shots.get(id);
              return shot ? html`<li>${shot.durationMs / 1000}s · ${shot.prompt}</li>` : [];
            })}
          </ol>
        </details>`,
    )}
    <div class="drama-pro-actions">
      ${authoringControl(state, {
        kind: "plan",
        label: t("planAgain"),
        icon: "refresh",
        name: "data-professional-plan",
        run: () => reviewEpisode(state, "plan", canvas.rooms.authoring.showPlan),
      })}
      <button
        type="button"
        class="button small primary"
        data-professional-apply-plan
        ?disabled=${isAdopted || canvas.isBusy || !canvas.options.onApplyPlan}
        @click=${() => canvas.action(() => adopt(state, plan.id))}
      >
        ${t(isAdopted ? "planAdopted" : "adoptPlan")}
      </button>
    </div>
    ${errorLine(state, "plan")}
  </section>`;
}

async function adopt({ canvas }: AuthoringState, planId: string): Promise<void> {
  const { onApplyPlan } = canvas.options;
  if (!onApplyPlan) return;
  if (!(await canvas.replaceDraft((saved, episodeId) => onApplyPlan(saved, episodeId, planId)))) return;
  canvas.selection = undefined;
  canvas.hideInspector();
  canvas.status(t("planTaken"));
  canvas.guide.dismiss();
  canvas.guide.show("refineEpisode");
}
