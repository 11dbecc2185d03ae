// The two ways to leave a draft from within the studio. Each saves it first.
import { normalizeVideoState } from "../draft/normalize-draft.ts";
import { setPromptEditorExpanded } from "../prompt-expansion.ts";
import { refreshCredits } from "../results/credits.ts";
import { beginNavigation, videoDraftNavigationBlocked } from "../saved-drafts/draft-navigation.ts";
import { createInitialState } from "../saved-drafts/initial-state.ts";
import { flushVideoDraft } from "../saved-drafts/save-draft.ts";
import { markUntouched } from "../saved-drafts/untouched-result.ts";
import type { VideoStudio } from "../studio.ts";

/** True if there is something to leave. */
export function canStartNewVideoTask({ referenceUpload, state }: VideoStudio): boolean {
  const { prompt, references, inspiration, result } = state;
  return !referenceUpload && (prompt !== "" || references.length > 0 || inspiration !== null || result !== null);
}

/** Begins another draft with the same settings; a job that is running goes on. The case of the library stays open. */
export async function startNewVideoTask(studio: VideoStudio): Promise<void> {
  if (!canStartNewVideoTask(studio) || !(await mayLeaveDraft(studio))) return;
  studio.selectedJobCleanup?.();
  studio.promptCorvantaVideoExactOpenSequence++;

  const { providerId, model, requiresModelSelection, mode, resolution, durationSeconds, ratio } = studio.state;
  const { generateAudio, history, credit, inspiration, prompt, references } = studio.state;
  const settings = {
    providerId,
    model,
    requiresModelSelection,
    mode,
    resolution,
    durationSeconds,
    ratio,
    generateAudio,
  };
  const next = {
    ...createInitialState(),
    ...settings,
    ...(inspiration && { inspiration, prompt, references }),
    history: { ...history, view: "current" as const },
    credit,
    activeStep: "prompt" as const,
  };
  studio.state = normalizeVideoState(studio, {}, next);
  markUntouched(studio);
  studio.promptCorvantaVideoReferenceEpoch++;
  studio.promptCorvantaVideoAiCollaboration = null;
  studio.videoDraftFingerprint = "";
  setPromptEditorExpanded(studio, false);
  studio.render();
  studio.elements.prompt.focus();
  void refreshCredits(studio);
}

export async function returnToLibrary(studio: VideoStudio): Promise<void> {
  if (await mayLeaveDraft(studio)) studio.options.onBackToLibrary?.();
}

/** Resolves to false if the draft can't be left or saved, or the user has gone elsewhere meanwhile. */
async function mayLeaveDraft(studio: VideoStudio): Promise<boolean> {
  if (videoDraftNavigationBlocked(studio)) return false;
  const isCurrent = beginNavigation(studio);
  return (await flushVideoDraft(studio)) && isCurrent() && !videoDraftNavigationBlocked(studio);
}
