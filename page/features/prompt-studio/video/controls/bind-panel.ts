/*
 * Connects the fixed elements of the video page to the studio and mounts the field editor on the
 * prompt. Typing goes into the state, focus schedules an expansion, and the minimize button or a
 * click on the background collapses the prompt again. A second call would add the listeners twice.
 */
import { mountPromptCorvantaPromptEditor, type PromptFieldEditor } from "../../prompt-fields/field-editor.ts";
import {
  clearPromptEditorExpandTimer,
  schedulePromptEditorExpansion,
  setPromptEditorExpanded,
} from "../prompt-expansion.ts";
import type { VideoStudio } from "../studio.ts";
import { focusPromptCorvantaVideoCustomizationControl } from "./focus-setting.ts";
import { bindMaterialArea } from "./material-area.ts";
import { takeTypedPrompt } from "./prompt-input.ts";

/** What lies between the controls and around the results. */
const BACKGROUND = [
  ".studio-column, .studio-controls, .studio-prompt, .studio-setup, .studio-section, .studio-foot",
  ".studio-stage, .stage-head, .stage-body, .result-grid, .studio-place",
].join();

/** Listens to the places that no template draws. Call it once, when they are in the page. */
export function bindPromptCorvantaVideoPanel(studio: VideoStudio): PromptFieldEditor {
  const { view, prompt, minimizePrompt } = studio.elements;
  prompt.addEventListener("input", () => takeTypedPrompt(studio));
  prompt.addEventListener("focus", () => schedulePromptEditorExpansion(studio));
  minimizePrompt.addEventListener("click", () => collapsePromptEditor(studio));
  view.addEventListener("click", ({ target }) => {
    // `matches` tests the clicked element itself and not its ancestors, so a click on a button
    // inside a column doesn't collapse the prompt.
    if (studio.promptEditorExpanded && (target as Element).matches(BACKGROUND)) collapsePromptEditor(studio);
  });
  bindMaterialArea(studio);

  // References and settings share one handler, which tells them apart by the key.
  const focusControl = (key: string) => void focusPromptCorvantaVideoCustomizationControl(studio, key);
  return mountPromptCorvantaPromptEditor({
    textarea: prompt,
    notify: studio.options.notify,
    onReference: focusControl,
    onSetting: focusControl,
  });
}

/** It stays small until something else expands it. */
function collapsePromptEditor(studio: VideoStudio): void {
  // An expansion scheduled by an earlier focus would otherwise still be due after the collapse.
  clearPromptEditorExpandTimer(studio);
  studio.promptEditorExpandSuppressed = true;
  setPromptEditorExpanded(studio, false);
}
