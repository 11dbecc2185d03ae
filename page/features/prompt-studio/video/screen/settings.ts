/*
 * Draws the output section of the setup step: model, resolution, duration, ratio and sound. The
 * provider profile of the current draft decides which choices exist, and the state decides which
 * are selected or locked. Each control hands its new value to a function of the controls folder
 * and changes no state here. The duration label is shared with the result card, so a setting and a
 * finished film are worded alike.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { SMART_DURATION } from "../../../../../shared/media/video-providers.ts";
import { selectControl, switchControl } from "../../../../controls/choice.ts";
import { settingField, settingGrid, studioSection } from "../../look/studio-layout.ts";
import {
  chooseDuration,
  chooseModel,
  chooseRatio,
  chooseResolution,
  chooseSound,
  hasFixedRatio,
} from "../controls/settings.ts";
import { canonicalRatio, followsMaterial, keepsSourceDuration } from "../draft/normalize-draft.ts";
import { VIDEO_RATIOS } from "../draft/provider-catalogue.ts";
import { providerProfile } from "../draft/provider-profile.ts";
import { isTakingReferences } from "../references/library-import.ts";
import type { VideoStudio } from "../studio.ts";
import { settingId } from "./setting-id.ts";
import { t } from "./texts.ts";

export function renderVideoSettings(studio: VideoStudio): TemplateResult {
  const { state } = studio;
  const { mode, isGenerating } = state;
  // Read anew at each drawing, so the choices follow a change of model. A single resolution leaves
  // nothing to choose and locks its control, and a null generateAudio removes the sound switch
  // altogether.
  const { resolutions, durations, generateAudio } = providerProfile(studio);
  // Only decides whether the ratio carries the hint that it comes from the source; whether the
  // control is locked is settled in ratioSelect.
  const isEdited = mode === "edit" || mode === "extend";
  return studioSection(
    t("output"),
    settingGrid(html`${settingField(t("model"), modelSelect(studio))}
      ${settingField(
        t("resolution"),
        selectControl({
          id: settingId("resolution"),
          label: t("resolution"),
          value: state.resolution,
          options: resolutions.map((value) => ({ value, label: value })),
          disabled: isGenerating || resolutions.length === 1,
          choose: (value) => chooseResolution(studio, value),
        }),
      )}
      ${settingField(
        t("duration"),
        selectControl({
          id: settingId("duration"),
          label: t("duration"),
          value: String(state.durationSeconds),
          options: durations.map((seconds) => ({ value: String(seconds), label: resultDurationLabel(seconds) })),
          disabled: isGenerating || keepsSourceDuration(state),
          choose: (value) => chooseDuration(studio, Number(value)),
        }),
        keepsSourceDuration(state) ? t("durationOfSource") : undefined,
      )}
      ${
        state.providerId === "tokenhub"
          ? nothing
          : settingField(t("ratio"), ratioSelect(studio), isEdited ? t("ratioOfSource") : undefined)
      }
      ${
        generateAudio === null
          ? nothing
          : html`<div class="setting-line wide">
              ${t("sound")}
              ${switchControl(t("sound"), state.generateAudio === true, (on) => chooseSound(studio, on), isGenerating)}
            </div>`
      }`),
  );
}

/**
 * SMART_DURATION is a marker and not a length, so it gets a word of its own; 8 gives the seconds
 * text with a count of 8.
 */
export const resultDurationLabel = (seconds: number): string =>
  seconds === SMART_DURATION ? t("smart") : t("seconds", { count: seconds });

function modelSelect(studio: VideoStudio): TemplateResult {
  const { model } = studio.state;
  const models = studio.options.videoBilling.models().map(({ id, label }) => ({ value: id, label }));
  // The draft may have no model, or one that the billing port doesn't list. An empty choice is
  // then put first and selected, so that the select doesn't seem to have settled on a model.
  const isOffered = models.some(({ value }) => value === model);
  return selectControl({
    id: settingId("model"),
    label: t("model"),
    value: isOffered ? model : "",
    options: isOffered ? models : [{ value: "", label: t("chooseModel") }, ...models],
    disabled: !isTakingReferences(studio),
    // The choice may wait for the user's consent to lose references, so the handler doesn't wait
    // for its promise.
    choose: (value) => void chooseModel(studio, value),
  });
}

function ratioSelect(studio: VideoStudio): TemplateResult {
  const { state } = studio;
  const profile = providerProfile(studio);
  const isFixed = followsMaterial(state, profile);
  // Where the material sets the proportion, "adaptive" is the sole option. Otherwise the profile's
  // own list counts, and VIDEO_RATIOS stands in when it has none.
  const ratios = isFixed ? ["adaptive"] : (profile.ratios ?? VIDEO_RATIOS);
  return selectControl({
    id: settingId("ratio"),
    label: t("ratio"),
    value: canonicalRatio(studio),
    options: ratios.map((value) => ({ value, label: value === "adaptive" ? t("adaptive") : value })),
    disabled: state.isGenerating || hasFixedRatio(state),
    choose: (value) => chooseRatio(studio, value),
  });
}
