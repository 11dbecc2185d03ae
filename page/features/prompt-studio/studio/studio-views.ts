/*
 * Moves the image studio back to its library or to a step of its creator, storing the new panel
 * state before the render that reads it.
 */
import { type ImageStudio, updateCreator } from "./image-studio.ts";
import type { CreatorSlice, ImagePanelState } from "./panel-state.ts";

/** The library as the user left it. */
export function promptCorvantaReturnToLibrary(state: ImagePanelState): ImagePanelState {
  const { library, creator } = state;
  const { inspiration } = creator;
  return {
    ...state,
    activeView: "library",
    library: { ...library, filters: { ...library.filters } },
    creator: {
      ...creator,
      inspiration: inspiration && { ...inspiration, recommendedModels: [...inspiration.recommendedModels] },
    },
  };
}

export function showLibrary(studio: ImageStudio): void {
  studio.panelState = promptCorvantaReturnToLibrary(studio.panelState);
  studio.render();
}

/**
 * Renders with `false`, so a mere change of step opens no tab; `showLibrary` leaves the argument
 * out and does open one.
 */
export function setPromptCorvantaCreatorStep(studio: ImageStudio, activeStep: CreatorSlice["activeStep"]): void {
  updateCreator(studio, { activeStep });
  studio.render(false);
}
