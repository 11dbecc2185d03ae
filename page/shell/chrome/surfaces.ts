/*
 * Switches the surface that lies over the main view. A request first marks the navigation, then
 * records the choice in the shared state, then changes what is visible and what can take focus,
 * and last tells listeners the new and the previous surface. Listeners of surfaceShown therefore
 * find state and page already switched, while those of placeLeft still find the old surface in the
 * state.
 */
import { el } from "../elements.ts";
import { generations } from "../guards.ts";
import { placeLeft, surfaceShown } from "../signals.ts";
import type { SecondarySurface } from "../state/chrome.ts";
import { state } from "../state.ts";
import { showWhile } from "./floating.ts";

/** Shows one surface over the main view, or none. */
export function setSecondarySurface(surface: SecondarySurface): void {
  const previous = state.activeSecondarySurface;
  // Asking again for the shown surface is no navigation, so waiting work keeps its revision. The
  // drawing and surfaceShown still run.
  if (surface !== previous) {
    generations.mediaContinuationNavigationRevision++;
    placeLeft.emit();
  }
  state.activeSecondarySurface = surface;
  // Both flags belong to the skills surface and would otherwise still be set when it is shown
  // next.
  if (surface !== "skills") {
    state.skillDetailOpen = false;
    state.skillManagementOpen = false;
  }
  showSurface(surface);
  surfaceShown.emit({ surface, previous });
}

function showSurface(surface: SecondarySurface): void {
  const surfaces = {
    settings: el.settingsSurface,
    skills: el.skillsSurface,
    automation: el.automationSurface,
    help: el.helpSurface,
  };
  const isDialog = surface !== "none" && surface !== "skills";
  el.secondaryBackdrop.classList.toggle("hidden", !isDialog);
  // What lies beneath takes no focus, but has to be able to before it gets it back.
  el.sidebar.inert = false;
  el.layout.inert = false;
  for (const [name, element] of Object.entries(surfaces)) if (name !== surface) showWhile(element, false);
  if (surface !== "none") showWhile(surfaces[surface], true);
  // Settings, automation and help make sidebar and layout inert. Skills blocks the layout alone,
  // so the sidebar stays usable beside it, and "none" frees both.
  el.sidebar.inert = isDialog;
  el.layout.inert = surface !== "none";
}
