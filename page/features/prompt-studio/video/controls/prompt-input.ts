import { promptCorvantaVideoPromptLimitError } from "../prompt-length.ts";
import { scheduleVideoDraftSave } from "../saved-drafts/save-draft.ts";
import { renderVideoControls } from "../screen/render-panel.ts";
import type { VideoStudio } from "../studio.ts";

/**
 * Takes each letter into the state, also those of a text composition: a drawing in between then finds the field in line
 * with the state and leaves it alone.
 */
export function takeTypedPrompt(studio: VideoStudio): void {
  const { value: prompt } = studio.elements.prompt;
  const statusText = promptCorvantaVideoPromptLimitError(prompt, studio.state.providerId) ?? "";
  studio.state = { ...studio.state, prompt, statusText };
  renderVideoControls(studio);
  scheduleVideoDraftSave(studio);
}
