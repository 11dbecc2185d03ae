// A result fills the editor with its prompt and settings. Until the user changes something it isn't a draft of theirs:
// otherwise each look at the history would store one.
import type { VideoStudio } from "../studio.ts";

export function markUntouched(studio: VideoStudio): void {
  studio.videoDraftOpenedKey = contentOf(studio);
}

export const isUntouched = (studio: VideoStudio): boolean => studio.videoDraftOpenedKey === contentOf(studio);

/** For changes that are not the user's. */
export function keepUntouched(studio: VideoStudio, change: () => void): void {
  const wasUntouched = isUntouched(studio);
  change();
  if (wasUntouched) markUntouched(studio);
}

function contentOf({ state }: VideoStudio): string {
  const { revisionJobId, prompt, references } = state;
  const { providerId, model, mode, resolution, ratio, durationSeconds, generateAudio } = state;
  return JSON.stringify([
    ...[revisionJobId, prompt, references],
    ...[providerId, model, mode, resolution, ratio, durationSeconds, generateAudio],
  ]);
}
