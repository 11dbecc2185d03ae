/*
 * Handles a click that has reached the document: the conversation gets the first say, then an open
 * project picker closes, and after that either the lightbox closes or the view changes.
 */
import { render, renderPlace } from "../../render.ts";
import type { MainView } from "../../state/chrome.ts";
import { state } from "../../state.ts";
import { neighbours } from "../neighbours.ts";
import { setActiveView } from "../views.ts";

/** Closes what a press beside it closes, and follows the ways to other views. */
export function handlePageClick({ target }: MouseEvent): void {
  if (!(target instanceof Element) || neighbours.handleFeedInteraction(target)) return;
  // This step doesn't return, so one click can both close the picker and switch the view.
  if (state.welcomeProjectPickerOpen && !target.closest("#welcome-project-picker")) {
    state.welcomeProjectPickerOpen = false;
    renderPlace("composer");
  }
  if (target.classList.contains("image-lightbox-backdrop")) {
    state.imageLightbox = null;
    render();
    return;
  }
  const way = target.closest<HTMLElement>("[data-view], [data-view-jump]");
  if (way) {
    setActiveView((way.dataset.view ?? way.dataset.viewJump) as MainView);
    render();
  }
}
