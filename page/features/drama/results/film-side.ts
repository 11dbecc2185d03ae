/*
 * Draws the column beside the shots: the episode's film if there is one, the count of finished
 * shots, the export with the reason why it is off, and the project's name, brief and ratio. It
 * keeps no state: each draw derives everything from the workspace and the project. The three
 * fields carry marks that `planOf` in the project editor searches for when it saves, so a mark
 * renamed here must be renamed there too.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { DRAMA_RATIOS } from "../../../../shared/drama/asset-records.ts";
import type { DramaDelivery } from "../../../../shared/drama/delivery-records.ts";
import { isDramaGenerationUnderWay } from "../../../../shared/drama/generation-records.ts";
import type { DramaProjectDocument, DramaShot } from "../../../../shared/drama/project-records.ts";
import { dramaRatio, latestAttempt } from "../../../../shared/drama/reading-rules.ts";
import { resultFrameStyle } from "../../prompt-studio/look/result-frame.ts";
import { factRows } from "../../prompt-studio/look/rows.ts";
import { dramaAction } from "../look/action.ts";
import { dramaField } from "../look/canvas.ts";
import { dramaNote } from "../look/screen.ts";
import { shotFrame } from "../look/shot-frame.ts";
import type { DramaWorkspace } from "../studio/workspace.ts";
import { clip } from "./clip.ts";
import { exportEpisode, exportFeedback } from "./export-episode.ts";
import { options, shownValue } from "./fields.ts";
import { usableTakes } from "./shot-row.ts";
import { t } from "./texts.ts";

/** Beside the shots: the episode's film, the project, and the export. */
export function filmSide(
  workspace: DramaWorkspace,
  project: DramaProjectDocument,
  shots: readonly DramaShot[],
): TemplateResult {
  // Counts shots, not takes: three shots with 2, 1 and 0 usable takes give `2 / 3`, and the last
  // one keeps the export off.
  const ready = shots.filter(({ id }) => usableTakes(project, id).length > 0).length;
  const isRunning = shots.some(({ id }) => isDramaGenerationUnderWay(latestAttempt(project, id)?.status));
  // Added up in milliseconds and divided once: three shots of 5000 give 15. An episode without
  // shots gives 0.
  const seconds = shots.reduce((sum, { durationMs }) => sum + durationMs, 0) / 1000;
  // Work under way is named first, and it holds the export back even if each shot already has a
  // usable take. Without shots this is undefined, since 0 < 0 is false, so the button tests the
  // length as well.
  const missing = isRunning ? t("stillGenerating") : ready < shots.length ? t("takesMissing") : undefined;
  // The button's label, its busy state and the note below it all follow from this one value, so
  // they can't contradict each other.
  const feedback = exportFeedback(workspace, project);
  return html`<aside>
    ${film(workspace, project)}
    ${factRows([
      [t("shots"), `${ready} / ${shots.length}`],
      [t("total"), t("seconds", { count: seconds })],
    ])}
    ${dramaAction({
      label: t(feedback?.state === "running" ? "exporting" : feedback?.state === "failed" ? "exportAgain" : "export"),
      icon: "movie",
      kind: "primary",
      large: true,
      busy: feedback?.state === "running",
      disabled: missing !== undefined || shots.length === 0,
      run: () => void exportEpisode(workspace),
    })}
    ${missing ? dramaNote(missing) : nothing}
    ${
      feedback
        ? html`<p
            class="drama-note"
            role=${feedback.state === "failed" ? "alert" : "status"}
            data-state=${feedback.state}
            data-tone=${feedback.state === "failed" ? "danger" : "progress"}
          >
            ${feedback.text}
          </p>`
        : nothing
    }
    ${dramaField(
      t("name"),
      html`<input
        class="input"
        maxlength="120"
        data-drama-project-title
        .value=${live(shownValue(workspace, "[data-drama-project-title]", project.title))}
      />`,
    )}
    ${dramaField(
      t("brief"),
      html`<textarea
        class="input"
        rows="3"
        data-drama-project-brief
        .value=${live(shownValue(workspace, "[data-drama-project-brief]", project.brief))}
      ></textarea>`,
    )}
    ${dramaField(
      t("ratio"),
      html`<select class="input" data-drama-project-ratio>
        ${options(
          DRAMA_RATIOS.map((value) => ({ value, label: value })),
          shownValue(workspace, "[data-drama-project-ratio]", dramaRatio(project)),
        )}
      </select>`,
    )}
  </aside>`;
}

/** The newest film of the selected episode. */
function deliveryOf(workspace: DramaWorkspace, project: DramaProjectDocument): DramaDelivery | undefined {
  const { delivery, deliveryHistory = [], episodes } = project;
  // Until an episode is selected, the first one stands in.
  const episodeId = workspace.episodeId ?? episodes[0]?.id;
  // The last match wins, which relies on the history being in order from old to new. Entries
  // without an output are passed over, so they don't hide an older film.
  const kept = deliveryHistory.findLast((entry) => entry.episodeId === episodeId && entry.delivery.outputUri);
  // The project has one current delivery for all its episodes, so it counts here only if it is the
  // one that the history keeps for this episode. Say episode 1 kept `a` and episode 2 was exported
  // later as `b`: the current one is `b`, so episode 1 still gets `a`. Without a kept entry it is
  // taken only if the project has a single episode, as it can't be another's then.
  const isCurrent = delivery.outputUri && (kept ? kept.delivery.id === delivery.id : episodes.length === 1);
  return isCurrent ? delivery : kept?.delivery;
}

/**
 * A film whose delivery is a draft stays playable and gets a caption that calls it outdated,
 * rather than disappearing.
 */
function film(workspace: DramaWorkspace, project: DramaProjectDocument): TemplateResult | typeof nothing {
  const delivery = deliveryOf(workspace, project);
  const path = delivery?.outputUri;
  if (!path) return nothing;
  const { page, screens } = workspace;
  return html`<div
      class="drama-frame"
      style=${resultFrameStyle(dramaRatio(project))}
      data-drama-delivered=${delivery.status}
    >
      ${shotFrame({
        media: clip(page.filmAddress, path),
        caption: delivery.status === "draft" ? t("outdated") : undefined,
      })}
    </div>
    <div class="drama-buttons">
      ${dramaAction({
        label: t("playFilm"),
        icon: "player-play",
        run: () => screens.previewFilm(workspace, path, project.title),
      })}
      ${dramaAction({ label: t("folder"), icon: "folder", kind: "quiet", run: () => page.reveal(path) })}
    </div>`;
}
