import type { VideoMode } from "../../../../../shared/account/media-models.ts";
import { askInDialog } from "../../../../controls/floating/dialog.ts";
import type { PromptCorvantaVideoState, VideoStudio } from "../studio.ts";
import { normalizeVideoState, referencesWereDiscarded } from "./normalize-draft.ts";
import { providerProfile } from "./provider-profile.ts";
import { t } from "./texts.ts";

/** Resolves to true once the draft has the mode. */
export async function switchPromptCorvantaVideoMode(studio: VideoStudio, mode: VideoMode): Promise<boolean> {
  if (studio.state.isGenerating) return false;
  if (!providerProfile(studio).modes.includes(mode)) {
    studio.state = { ...studio.state, statusText: t("unsupportedMode") };
    studio.render();
    return false;
  }
  return changeSettings(studio, { mode }, t("modeDiscards"));
}

export const switchPromptCorvantaVideoModel = (studio: VideoStudio, model: string): Promise<boolean> =>
  changeSettings(studio, { providerId: "velmora", model, requiresModelSelection: false }, t("modelDiscards"));

/** Asks first if the change costs the draft any references. Resolves to false if the user keeps them. */
async function changeSettings(
  studio: VideoStudio,
  changes: Partial<PromptCorvantaVideoState>,
  question: string,
): Promise<boolean> {
  const { revisionJobId, references } = studio.state;
  const changed = () => normalizeVideoState(studio, {}, { ...studio.state, ...changes });
  if (referencesWereDiscarded(references, changed().references)) {
    const answer = await askInDialog({
      title: t("discards"),
      text: question,
      actions: [
        { answer: "keep", label: t("keep") },
        { answer: "continue", label: t("continue") },
      ],
    });
    const { state } = studio;
    // The user agreed to lose these references, not those of another draft.
    const isSame = state.revisionJobId === revisionJobId && state.references === references && !state.isGenerating;
    if (answer !== "continue" || !isSame) return false;
  }
  studio.state = changed();
  studio.promptCorvantaVideoReferenceEpoch++;
  studio.render();
  return true;
}
