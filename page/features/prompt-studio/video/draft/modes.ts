/*
 * Puts a video mode into words: its translated label, and the sentence that tells which provider
 * lacks it.
 */
import type { VideoMode } from "../../../../../shared/account/media-models.ts";
import type { VideoStudio } from "../studio.ts";
import { providerProfile } from "./provider-profile.ts";
import { t } from "./texts.ts";

export const modeLabel = (mode: VideoMode): string => t(`mode.${mode}`);

const SHORT_NAMES: Record<string, string> = {
  tokenhub: "H3高速",
  "seedance-official": "Seedance 2.5",
  qianfan: "H3",
  "minimax-official": "H3",
};

export function modeUnavailableReason(studio: VideoStudio, providerId: string, mode: VideoMode): string {
  // An id without a short name, such as velmora, takes its label from the profile, which depends
  // on the draft's model.
  const provider = SHORT_NAMES[providerId] ?? providerProfile(studio, { ...studio.state, providerId }).label;
  return t("modeMissing", { provider, mode: modeLabel(mode) });
}
