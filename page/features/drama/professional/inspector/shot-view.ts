/*
 * Draws the form of the selected shot and carries out its actions. The shot is an object within
 * the canvas's draft: text and length are written into it in place, followed by
 * `canvas.changed()`, while the model and the references go through `changeShot`, which can
 * refuse. Actions that wait for the user or can be undone later look the shot or its episode up
 * again, because the draft may be another object by then. Leaving for another screen goes through
 * `canvas.handOff`, which supplies the saved project.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import type { DramaShot, DramaVideoTier } from "../../../../../shared/drama/project-records.ts";
import { latestAttempt, shotTier } from "../../../../../shared/drama/reading-rules.ts";
import { selectControl } from "../../../../controls/choice.ts";
import { showToast } from "../../../../controls/floating/toasts.ts";
import { dramaAuthoringErrorMessage } from "../../error-text.ts";
import { hostSentence } from "../../host-sentences.ts";
import { dramaAction } from "../../look/action.ts";
import { dramaField } from "../../look/canvas.ts";
import { dramaNote } from "../../look/screen.ts";
import { recountDuration, removeShot, restoreShot, shotNumber } from "../board/episode-shots.ts";
import type { ProfessionalCanvas } from "../rooms.ts";
import { changeShot, type ReferencePanel } from "./change-references.ts";
import { referencesView } from "./references.ts";
import { t } from "./texts.ts";

/**
 * In milliseconds, so 5, 10 and 15 seconds.
 */
const DURATIONS = [5000, 10_000, 15_000];

export function shotView(panel: ReferencePanel, shotId: string, returnToOverview: () => void): TemplateResult {
  const { canvas } = panel;
  const shot = canvas.draft?.shots.find(({ id }) => id === shotId);
  // A redraw may come after the shot has left the draft; it then draws nothing.
  if (!shot) return html``;
  const textOf = (event: Event) => (event.target as HTMLTextAreaElement).value;
  function write(change: Partial<DramaShot>): void {
    Object.assign(shot!, change);
    canvas.changed();
  }
  // `live` compares with the text that is in the field, so a redraw while typing doesn't set an
  // equal value again, and a prompt replaced from the library does show.
  const prompt = html`<textarea
    class="input"
    rows="5"
    data-professional-prompt
    placeholder=${t("promptHint")}
    .value=${live(shot.prompt)}
    @input=${(event: Event) => write({ prompt: textOf(event) })}
  ></textarea>`;
  const subtitle = html`<textarea
    class="input"
    rows="2"
    data-professional-subtitle
    placeholder=${t("subtitleHint")}
    .value=${live(shot.subtitle ?? "")}
    @input=${(event: Event) => write({ subtitle: textOf(event) })}
  ></textarea>`;
  // Only the latest attempt counts, so an old error disappears once a later attempt succeeds. The
  // draft is certain here, as the shot was found in it.
  const attempt = latestAttempt(canvas.draft!, shotId);
  // Also what keeps a video from being fetched, such as another account.
  const trouble = attempt?.status !== "succeeded" ? attempt?.errorMessage : undefined;
  // With a model of the user's own the select has a single entry, which bears that model's name
  // but keeps the shot's tier as its value, so the stored mode stays as it is.
  const ownModel = canvas.options.ownVideoModel?.();
  return html`${shot.reviewReason ? reviewReason(canvas, shot) : nothing}
    ${trouble ? dramaNote(dramaAuthoringErrorMessage(trouble), "danger") : nothing} ${dramaField(t("prompt"), prompt)}
    <div class="drama-pair">
      ${dramaField(t("duration"), durationSelect(canvas, shot))}
      ${dramaField(
        t("model"),
        selectControl({
          label: t("videoModel"),
          value: shotTier(shot),
          options: ownModel
            ? [{ value: shotTier(shot), label: ownModel }]
            : [
                { value: "H3", label: "H3" },
                { value: "SD2.5", label: "Seedance 2.5" },
              ],
          choose: (mode) => changeShot(panel, shot, { mode: mode as DramaVideoTier }),
        }),
      )}
    </div>
    ${dramaField(t("subtitle"), subtitle)}
    ${
      canvas.options.onChooseInspiration
        ? dramaAction({
            label: t("inspiration"),
            icon: "bulb",
            marks: { "data-shot-inspiration": "" },
            run: () => chooseInspiration(canvas, shotId),
          })
        : nothing
    }
    ${canvas.rooms.authoring.revision(shotId)} ${referencesView(panel, shot)}
    ${canvas.returnsToOverview ? overviewButton(returnToOverview) : nothing} ${directorButton(canvas, shot)}
    ${dramaAction({
      label: t("remove"),
      icon: "trash",
      kind: "quiet",
      marks: { "data-professional-remove-shot": "" },
      run: () => remove(canvas, shotId),
    })}`;
}

function reviewReason(canvas: ProfessionalCanvas, shot: DramaShot): TemplateResult {
  // An empty reason is what hides this box at the next drawing. It is saved at once, without
  // waiting for another edit.
  const confirm = () => {
    shot.reviewReason = "";
    canvas.changed();
    return canvas.save();
  };
  return html`<div class="drama-asks" data-professional-review-reason>
    <p>${hostSentence(shot.reviewReason ?? "")}</p>
    ${dramaAction({
      label: t("reviewed"),
      icon: "check",
      marks: { "data-professional-confirm-review": "" },
      run: () => canvas.action(confirm),
    })}
  </div>`;
}

function durationSelect(canvas: ProfessionalCanvas, shot: DramaShot): TemplateResult {
  // A planned shot may have another length than those that are offered.
  const durations = DURATIONS.includes(shot.durationMs) ? DURATIONS : [shot.durationMs, ...DURATIONS];
  return selectControl({
    label: t("shotDuration"),
    value: String(shot.durationMs),
    options: durations.map((ms) => ({ value: String(ms), label: t("seconds", { seconds: ms / 1000 }) })),
    choose(value) {
      shot.durationMs = Number(value);
      const episode = canvas.episode();
      // The new length has to be in the shot before the episode is counted again, and both come
      // before `changed`, so that the canvas learns of them together.
      if (canvas.draft && episode) recountDuration(canvas.draft, episode);
      canvas.changed();
    },
  });
}

async function chooseInspiration(canvas: ProfessionalCanvas, shotId: string): Promise<void> {
  const { draft, options } = canvas;
  const episode = canvas.episode();
  if (!draft || !episode) return;
  // Kept from before the wait, to tell afterwards whether the canvas still accepts results for
  // this project.
  const { id: projectId } = draft;
  const label = t("shot", { number: shotNumber(episode, shotId) });
  try {
    const prompt = await options.onChooseInspiration?.({
      projectId,
      episodeId: episode.id,
      shotId,
      category: "video",
      label,
    });
    // The draft may have been replaced meanwhile.
    const shot = canvas.draft?.shots.find(({ id }) => id === shotId);
    // Nothing is written without a text, for example when no choice was made, nor when the project
    // is no longer accepted or the shot is gone. An empty text does count as a choice.
    if (typeof prompt !== "string" || !canvas.accepts(projectId) || !shot) return;
    shot.prompt = prompt;
    canvas.changed();
  } catch (error) {
    // Once the canvas is closed, there is nowhere left to report the error.
    if (!canvas.closed) canvas.status(error);
  }
}

const overviewButton = (run: () => void) =>
  dramaAction({
    label: t("toOverview"),
    icon: "arrow-left",
    marks: { "data-professional-return-summary": "" },
    run,
  });

function directorButton(canvas: ProfessionalCanvas, shot: DramaShot): TemplateResult | typeof nothing {
  const { onDirector, directorAvailable } = canvas.options;
  if (!onDirector) return nothing;
  // Only an explicit `false` disables the button; an unknown state leaves it usable.
  const isMissing = directorAvailable === false;
  return dramaAction({
    label: t(shot.directorDocumentUri ? "directorSaved" : "director"),
    icon: "cube",
    disabled: isMissing,
    tooltip: isMissing ? t("noDirector") : undefined,
    marks: { "data-professional-director": "" },
    run: () => canvas.handOff((saved, episodeId) => saved && episodeId && onDirector(saved, shot.id, episodeId)),
  });
}

function remove(canvas: ProfessionalCanvas, shotId: string): void {
  const { draft } = canvas;
  const episode = canvas.episode();
  const shot = draft?.shots.find(({ id }) => id === shotId);
  if (!draft || !episode || !shot) return;
  // Place and clips are read before `removeShot`, since the undo needs them and the episode no
  // longer lists the shot afterwards. For the second of three shots the place is 1.
  const place = episode.shotIds.indexOf(shotId);
  const clips = draft.timeline.clips?.filter((clip) => clip.shotId === shotId) ?? [];
  const text = t("removed", { number: shotNumber(episode, shotId) });
  canvas.guide.dismiss();
  removeShot(draft, episode, shotId);
  canvas.changed();
  canvas.select(undefined);
  // The removal is only marked as a change here, while the undo below saves by itself.
  showToast(text, "neutral", {
    label: t("undo"),
    run() {
      // The draft may have been replaced meanwhile, or its project left.
      const now = canvas.draft?.episodes.find(({ id }) => id === episode.id);
      // The undo may come after the user has moved on to another project or the episode was
      // deleted; then it only says so.
      if (!now || !canvas.accepts(draft.id, episode.id)) return showToast(t("undoTooLate"));
      // Goes into the present draft and its episode `now`, because the objects captured at the
      // removal may no longer belong to the canvas.
      restoreShot(canvas.draft!, now, shot, place, clips);
      canvas.changed();
      canvas.select(shotId);
      canvas.save().catch((error) => canvas.status(error));
    },
  });
}
