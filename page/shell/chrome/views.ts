/*
 * Switches between the main views and supplies their titles. A switch raises the navigation
 * revision and emits placeLeft while the state still names the old view, then stores the new one
 * and sets the "active" class on sections and entries.
 */
import { el } from "../elements.ts";
import { generations } from "../guards.ts";
import { placeLeft } from "../signals.ts";
import type { MainView } from "../state/chrome.ts";
import { state } from "../state.ts";
import { t } from "./texts.ts";

/**
 * Holds text keys, not texts, so that viewMeta looks them up at each call. "as const" keeps them
 * literal for t, and "satisfies" makes a view without an entry a compile error.
 */
const titles = {
  workbench: { title: "viewWorkbenchTitle", subtitle: "viewWorkbenchSubtitle" },
  repository: { title: "viewRepositoryTitle", subtitle: "viewRepositorySubtitle" },
  editor: { title: "viewEditorTitle", subtitle: "viewEditorSubtitle" },
} as const satisfies Record<MainView, unknown>;

export function viewMeta(view: MainView): { title: string; subtitle: string } {
  const { title, subtitle } = titles[view];
  return { title: t(title), subtitle: t(subtitle) };
}

/** Shows one of the main views and marks the ways that lead to it. */
export function setActiveView(view: MainView): void {
  // Choosing the active view again leaves the revision alone, but the classes are still set anew.
  if (view !== state.activeView) {
    generations.mediaContinuationNavigationRevision++;
    placeLeft.emit();
  }
  state.activeView = view;
  const sections = { workbench: el.viewWorkbench, repository: el.viewRepository, editor: el.viewEditor };
  for (const [name, section] of Object.entries(sections)) section.classList.toggle("active", name === view);
  for (const entry of document.querySelectorAll<HTMLElement>("[data-view], [data-view-jump]")) {
    // An entry's data-view decides, and data-view-jump counts where data-view is absent.
    entry.classList.toggle("active", (entry.dataset.view ?? entry.dataset.viewJump) === view);
  }
}
