import { el } from "../elements.ts";
import { generations } from "../guards.ts";
import type { SecondarySurface } from "../state/chrome.ts";
import { state } from "../state.ts";

export function setSecondarySurface(surface: SecondarySurface): void {
  if (surface !== state.activeSecondarySurface) generations.mediaContinuationNavigationRevision++;
  state.activeSecondarySurface = surface;
  el.secondaryBackdrop.classList.toggle("hidden", surface === "none" || surface === "skills");
  const surfaces = {
    settings: el.settingsSurface,
    skills: el.skillsSurface,
    automation: el.automationSurface,
    help: el.helpSurface,
  };
  for (const [name, element] of Object.entries(surfaces)) {
    element.classList.toggle("hidden", name !== surface);
    element.ariaHidden = String(name !== surface);
  }
}
