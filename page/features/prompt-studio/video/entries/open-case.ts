import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import { safePromptSourceUrl } from "../../library/case-addresses.ts";
import { normalizeVideoState } from "../draft/normalize-draft.ts";
import { refreshStudio } from "../results/refresh-studio.ts";
import { deferVideoDraftNavigation } from "../saved-drafts/draft-navigation.ts";
import { createInitialState } from "../saved-drafts/initial-state.ts";
import { markUntouched } from "../saved-drafts/untouched-result.ts";
import type { VideoStudio } from "../studio.ts";
import { recommendedProviderForVideoCase } from "./recommended-provider.ts";

/**
 * Takes a film of the library into the studio. Returns false if it can't be; true also while the current draft is saved
 * first, or if it can't be left.
 */
export function openPromptCorvantaVideoCase(studio: VideoStudio, item: PromptLibraryCase): boolean {
  const sourceUrl = safePromptSourceUrl(item.sourceUrl);
  if (item.category !== "video" || sourceUrl === undefined) return false;
  const { inspiration, currentJobId, result } = studio.state;
  const isOpen = inspiration?.slug === item.slug && !currentJobId && !result;
  if (studio.referenceUpload || !isOpen) {
    if (deferVideoDraftNavigation(studio, () => void openPromptCorvantaVideoCase(studio, item))) return true;
  }
  studio.selectedJobCleanup?.();
  studio.promptCorvantaVideoExactOpenSequence++;

  const { slug, title, posterUrl, mediaUrl, recommendedModels, promptFull: prompt } = item;
  const { history, credit } = studio.state;
  const draft = isOpen
    ? studio.state
    : { ...createInitialState(), ...recommendedProviderForVideoCase(studio, item), prompt };
  studio.state = normalizeVideoState(
    studio,
    {},
    {
      ...draft,
      inspiration: {
        ...{ slug, title, sourceUrl },
        previewUrl: posterUrl || mediaUrl || null,
        recommendedModels: [...recommendedModels],
      },
      activeStep: "prompt",
      history: { ...history, view: "current" },
      credit,
    },
  );
  // The library keeps the prompt: it becomes a draft with the user's first change.
  if (!isOpen) markUntouched(studio);
  studio.promptCorvantaVideoReferenceEpoch++;
  studio.showView();
  studio.render();
  refreshStudio(studio);
  return true;
}
