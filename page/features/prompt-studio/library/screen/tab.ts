/*
 * Mounts the library screen as a panel and ties its drawing to whether the tab is shown. Draws
 * asked for while it is hidden are dropped; showing it sets the state first and then starts
 * loading, without waiting for the result.
 */
import type { Panel } from "../../../panel.ts";
import type { ImageStudio } from "../../studio/image-studio.ts";
import { beginExploreSession } from "../../studio/open-studio.ts";
import { readFavoritesOfVisit } from "../favourites.ts";
import { ensurePromptCorvantaLibraryLoaded } from "./library-state.ts";
import { createLibraryScreen } from "./library-view.ts";

/** A tab of its own, whose state belongs to the image studio. */
export function mountLibrary(root: HTMLElement, studio: ImageStudio): Panel {
  const screen = createLibraryScreen(studio);
  const { visits } = studio.page.studios;
  let isShown = false;
  let lastVisit = 0;
  root.append(studio.elements.libraryView);
  studio.library.renderScreen = () => {
    if (isShown) screen.render();
  };
  return {
    render: studio.library.renderScreen,
    show() {
      isShown = true;
      // Compared before the visit is remembered; the same answer later decides whether loading is
      // told of a new visit.
      const isNewVisit = lastVisit !== visits();
      lastVisit = visits();
      // Whoever leads to a case has already said so.
      if (isNewVisit && studio.panelState.library.expandedSlug === null) beginExploreSession(studio);
      studio.panelState = { ...studio.panelState, activeView: "library" };
      readFavoritesOfVisit(studio);
      void ensurePromptCorvantaLibraryLoaded(studio, isNewVisit);
    },
    hide() {
      isShown = false;
      screen.hide();
    },
  };
}
