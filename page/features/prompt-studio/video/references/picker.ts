/*
 * Serves the places of the draft with one shared file input. Its data attribute records the role
 * for which it was opened, and its filter and its multiple flag are set anew before each click,
 * since they still hold the values of the last place.
 */
import type { VideoStudio } from "../studio.ts";
import {
  PROMPT_CORVANTA_VIDEO_EDIT_REFERENCE_ACCEPT,
  PROMPT_CORVANTA_VIDEO_REFERENCE_ACCEPT,
  PROMPT_CORVANTA_VIDEO_SOURCE_ACCEPT,
} from "./file-kinds.ts";
import type { PickerRole } from "./picker-roles.ts";

/** Opens the system's file dialog for one place of the draft. */
export function openPromptCorvantaVideoPicker(studio: VideoStudio, role: PickerRole, target: HTMLElement): void {
  const { referenceInput } = studio.elements;
  if (studio.referenceUpload || studio.state.isGenerating) return;
  referenceInput.dataset.promptCorvantaVideoPickRole = role;
  referenceInput.multiple = role === "reference";
  referenceInput.accept = acceptedBy(studio, role);
  focusVideoPickerTarget(target);
  referenceInput.click();
}

/** The control of a place that takes files, if the mode has it. */
export function videoPickerTarget({ elements }: VideoStudio, role: PickerRole): HTMLElement | null {
  return elements.materialSlots.querySelector(`[data-prompt-corvanta-video-pick-role="${role}"]`);
}

export function focusVideoPickerTarget(target: HTMLElement): void {
  target.scrollIntoView({ block: "nearest" });
  // The line above has already scrolled as little as needed; without preventScroll the focus could
  // move the page again.
  target.focus({ preventScroll: true });
}

function acceptedBy({ state: { mode } }: VideoStudio, role: PickerRole): string {
  if (role === "reference_video") return PROMPT_CORVANTA_VIDEO_SOURCE_ACCEPT;
  // In the mode "edit" the video has a place of its own, "reference_video", so further material is
  // pictures and sounds.
  return role === "reference" && mode === "edit"
    ? PROMPT_CORVANTA_VIDEO_EDIT_REFERENCE_ACCEPT
    : PROMPT_CORVANTA_VIDEO_REFERENCE_ACCEPT;
}
