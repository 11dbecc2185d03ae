/*
 * Moves a draft into the mode "reference", so that the user can add a picture there. Frames that
 * the model takes as reference pictures are converted at once; in the other cases
 * switchPromptCorvantaVideoMode decides, and a refusal there ends the attempt with null. The
 * control is looked up in the page last, after the mode has changed.
 */
import { isFrameRole } from "../../../../../shared/media/reference-limits.ts";
import { switchPromptCorvantaVideoMode } from "../draft/change-settings.ts";
import { normalizeVideoState } from "../draft/normalize-draft.ts";
import { providerProfile } from "../draft/provider-profile.ts";
import type { VideoStudio } from "../studio.ts";
import type { PromptCorvantaVideoReference } from "../video-records.ts";
import { videoPickerTarget } from "./picker.ts";
import { t } from "./texts.ts";

/** Brings the draft into the mode "reference" and resolves to the control that adds one, or to null if the user declines. */
export async function preparePromptCorvantaVideoSemanticPicker(studio: VideoStudio): Promise<HTMLElement | null> {
  const { state } = studio;
  if (state.mode !== "reference") {
    const references = state.isGenerating ? null : convertFrameReferencesToSemanticReferences(studio);
    if (references) {
      const converted = normalizeVideoState(studio, { mode: "reference" }, { ...state, references });
      studio.state = { ...converted, statusText: t("becameSemantic") };
      studio.render();
    } else if (!(await switchPromptCorvantaVideoMode(studio, "reference"))) return null;
  }
  // This is null too if the page holds no such control.
  return videoPickerTarget(studio, "reference");
}

/** The draft's frames as reference pictures, if the model takes all of them. */
export function convertFrameReferencesToSemanticReferences(studio: VideoStudio): PromptCorvantaVideoReference[] | null {
  const { mode, references } = studio.state;
  const { modes, referenceLimits } = providerProfile(studio);
  // All or nothing: two frames with a limit of one picture give null, so that none gets lost. An
  // empty draft gives null as well.
  const converts =
    (mode === "first-frame" || mode === "first-last-frame") &&
    modes.includes("reference") &&
    references.length > 0 &&
    references.every(({ kind, role }) => kind === "image" && isFrameRole(role)) &&
    references.length <= Math.min(referenceLimits.image, referenceLimits.total);
  return converts ? references.map(asReferenceImage) : null;
}

/**
 * Returns a copy in which only the role differs, so the id still identifies the picture.
 */
export const asReferenceImage = (reference: PromptCorvantaVideoReference): PromptCorvantaVideoReference => ({
  ...reference,
  role: "reference_image",
});
