// The prompt's editor grows while the user works in it.
import type { VideoStudio } from "./studio.ts";

const PROMPT_EDITOR_EXPAND_DELAY_MS = 400;

export function setPromptEditorExpanded(studio: VideoStudio, expanded: boolean): void {
  const { promptColumn, minimizePrompt } = studio.elements;
  studio.promptEditorExpanded = expanded;
  promptColumn.classList.toggle("is-expanded", expanded);
  promptColumn.ariaExpanded = String(expanded);
  minimizePrompt.disabled = !expanded;
}

/** Expands the editor in a moment, unless the user has collapsed it or a film is being generated. */
export function schedulePromptEditorExpansion(studio: VideoStudio): void {
  if (studio.promptEditorExpanded || !mayExpand(studio)) return;
  clearPromptEditorExpandTimer(studio);
  studio.promptEditorExpandTimer = setTimeout(() => {
    if (mayExpand(studio)) setPromptEditorExpanded(studio, true);
  }, PROMPT_EDITOR_EXPAND_DELAY_MS);
}

export function clearPromptEditorExpandTimer(studio: VideoStudio): void {
  clearTimeout(studio.promptEditorExpandTimer);
}

const mayExpand = ({ state, promptEditorExpandSuppressed }: VideoStudio) =>
  !state.isGenerating && !promptEditorExpandSuppressed;
