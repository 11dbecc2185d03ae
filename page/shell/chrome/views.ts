import { el } from "../elements.ts";
import { generations } from "../guards.ts";
import type { MainView } from "../state/chrome.ts";
import { state } from "../state.ts";

export function setActiveView(view: MainView): void {
  if (view !== state.activeView) generations.mediaContinuationNavigationRevision++;
  state.activeView = view;
  const sections = { workbench: el.viewWorkbench, repository: el.viewRepository, editor: el.viewEditor };
  for (const [name, section] of Object.entries(sections)) section.classList.toggle("active", name === view);
}
