import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import type { DramaScene } from "../../../../../shared/drama/structure-records.ts";
import { dramaAction } from "../../look/action.ts";
import type { ProfessionalCanvas } from "../rooms.ts";
import { t } from "./texts.ts";

/** The scenes of the open episode, with those of their shots that it still has. Until scenes are planned, one without shots is stored. */
export function episodeScenes(canvas: ProfessionalCanvas): DramaScene[] {
  const episode = canvas.episode();
  if (!episode) return [];
  const ofProject = () => canvas.draft?.structure?.scenes.filter(({ episodeId }) => episodeId === episode.id);
  const scenes = episode.structure?.scenes ?? ofProject() ?? [];
  return scenes
    .map((scene) => ({ ...scene, shotIds: scene.shotIds.filter((id) => episode.shotIds.includes(id)) }))
    .filter(({ shotIds }) => shotIds.length > 0);
}

/** Undefined while the shots of all scenes are shown. */
export const chosenScene = (canvas: ProfessionalCanvas): DramaScene | undefined =>
  canvas.sceneFilter ? episodeScenes(canvas).find(({ id }) => id === canvas.sceneFilter) : undefined;

/** The choice of a scene, and the generation of the chosen one. Undefined without scenes. */
export function sceneFilter(canvas: ProfessionalCanvas): TemplateResult | undefined {
  const { onGenerateScene } = canvas.options;
  const scenes = episodeScenes(canvas);
  const chosen = chosenScene(canvas);
  if (scenes.length === 0) return undefined;
  return html`<select
      aria-label=${t("scenes")}
      data-professional-scene
      @change=${(event: Event) => {
        canvas.sceneFilter = (event.target as HTMLSelectElement).value;
        canvas.update();
      }}
    >
      <option value="" .selected=${live(!chosen)}>${t("allScenes")}</option>
      ${scenes.map(
        ({ id, sceneNumber, title, shotIds }) =>
          html`<option value=${id} .selected=${live(id === chosen?.id)}>
            ${t("sceneOption", { number: sceneNumber, title, shots: shotIds.length })}
          </option>`,
      )}
    </select>
    ${
      chosen && onGenerateScene
        ? dramaAction({
            label: t("generateScene"),
            icon: "player-play",
            kind: "quiet",
            tooltip: t("generateScene"),
            disabled: chosen.shotIds.length === 0,
            marks: { "data-professional-generate-scene": "" },
            run: () => canvas.handOff((saved, id) => saved && id && onGenerateScene(saved, id, chosen.shotIds)),
          })
        : nothing
    }`;
}
