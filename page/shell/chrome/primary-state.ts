/*
 * Brings the existing elements of the title line up to date with the shared state, changing them
 * in place.
 */
import { el } from "../elements.ts";
import { projectName } from "../sidebar/arrange/projects.ts";
import { state } from "../state.ts";
import { activeThreadDisplayName, viewedWorkspacePath } from "./names.ts";
import { drawThreadState } from "./rail/thread-state.ts";
import { t } from "./texts.ts";
import { viewMeta } from "./views.ts";

/** The title line with the thread and its folder, the name of the view, and the thread's state. */
export function renderPrimaryState(): void {
  el.titleLine.classList.toggle("hidden", state.welcomeThreadPending && state.activeView === "workbench");
  el.topbarMenuButton.hidden = state.activeSessionId === null;
  const folder = viewedWorkspacePath();
  // An empty path means that there is no folder to reveal, so the subtitle loses its link style
  // and tooltip and is disabled.
  const hasWorkspace = folder !== "";
  el.viewTitle.textContent = activeThreadDisplayName();
  el.viewSubtitle.textContent = projectName(folder) || t("noWorkspace");
  el.viewSubtitle.classList.toggle("workspace-link", hasWorkspace);
  el.viewSubtitle.disabled = !hasWorkspace;
  if (hasWorkspace) el.viewSubtitle.dataset.tooltip = t("revealWorkspace");
  else delete el.viewSubtitle.dataset.tooltip;
  // Needs a view that already carries the class "active", so the view has to be switched before
  // this runs.
  document.querySelector(".view.active")!.ariaLabel = viewMeta(state.activeView).title;
  drawThreadState();
}
