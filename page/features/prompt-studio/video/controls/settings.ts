/*
 * Applies the choices made in the settings controls to the draft. Ratio, duration, resolution and
 * sound go through `change`, which takes an empty object as a refusal. A model goes through the
 * switch that may ask the user first, because it can cost the draft references.
 */
import { switchPromptCorvantaVideoModel } from "../draft/change-settings.ts";
import { keepsSourceDuration } from "../draft/normalize-draft.ts";
import { VIDEO_RATIOS } from "../draft/provider-catalogue.ts";
import { providerProfile } from "../draft/provider-profile.ts";
import type { PromptCorvantaVideoState, VideoStudio } from "../studio.ts";

// Each draws also what it refuses, so that the control shows the draft's value again.

export async function chooseModel(studio: VideoStudio, model: string): Promise<void> {
  // A model that isn't offered skips the switch and its question. A successful switch has drawn
  // already, so the drawing here serves refusals.
  const isOffered = studio.options.videoBilling.models().some(({ id }) => id === model);
  if (!isOffered || !(await switchPromptCorvantaVideoModel(studio, model))) studio.render();
}

export function chooseRatio(studio: VideoStudio, ratio: string): void {
  change(studio, hasFixedRatio(studio.state) || !VIDEO_RATIOS.includes(ratio) ? {} : { ratio });
}

/** The mode or the provider decides on it, also where a frame could have a ratio of its own. */
export const hasFixedRatio = ({ mode, providerId }: PromptCorvantaVideoState): boolean =>
  providerId === "tokenhub" || (mode !== "text" && mode !== "reference");

/**
 * A listed length is still refused while the draft has to keep the duration of its source video.
 */
export function chooseDuration(studio: VideoStudio, durationSeconds: number): void {
  const isOffered = providerProfile(studio).durations.includes(durationSeconds);
  change(studio, isOffered && !keepsSourceDuration(studio.state) ? { durationSeconds } : {});
}

export function chooseResolution(studio: VideoStudio, resolution: string): void {
  change(studio, providerProfile(studio).resolutions.includes(resolution) ? { resolution } : {});
}

export function chooseSound(studio: VideoStudio, generateAudio: boolean): void {
  change(studio, { generateAudio });
}

/**
 * A refusal leaves the state object and its status text as they were; an accepted change replaces
 * the object and clears the text.
 */
function change(studio: VideoStudio, changes: Partial<PromptCorvantaVideoState>): void {
  if (Object.keys(changes).length > 0) studio.state = { ...studio.state, ...changes, statusText: "" };
  studio.render();
}
