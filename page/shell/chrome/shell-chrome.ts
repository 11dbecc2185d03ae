/*
 * Copies the flags of the shared state onto the classes and pressed states of the page's panes and
 * buttons. The right rail comes first, and the approval prompt is brought up to date last. It only
 * reads the state itself, but syncRightRail may open the rail by changing it.
 */
import { render as draw } from "lit-html";
import { hideModal } from "../../controls/floating/modal.ts";
import { el } from "../elements.ts";
import { state } from "../state.ts";
import { neighbours } from "./neighbours.ts";
import { latestCommandOutput } from "./rail/command-output.ts";
import { markSwitch, syncRightRail } from "./rail/right-rail.ts";

/** Brings panes and switches up to date with their flags. Builds no lists, so that every render can afford it. */
export function syncShellChrome(): void {
  const { sidebarCollapsed, terminalVisible, activeSecondarySurface } = state;
  // May change `harnessCollapsed` and `rightRailMode`, so neither may be read ahead of this call.
  syncRightRail();

  el.sidebar.classList.toggle("collapsed", sidebarCollapsed);
  el.shell.classList.toggle("sidebar-collapsed", sidebarCollapsed);
  el.shell.classList.toggle("terminal-open", terminalVisible);
  el.shell.classList.toggle("skills-surface-open", activeSecondarySurface === "skills");
  el.shell.classList.toggle("settings-surface-open", activeSecondarySurface === "settings");
  el.sidebarSkillsAppsButton.classList.toggle("active", activeSecondarySurface === "skills");
  // Lit only while no secondary surface is open, so it never competes with the skills button.
  el.sidebarNewThreadButton.classList.toggle("active", activeSecondarySurface === "none" && state.welcomeThreadPending);
  el.appChromeSidebarToggle.classList.toggle("active", !sidebarCollapsed);
  el.appChromeSidebarToggle.ariaPressed = String(!sidebarCollapsed);
  markSwitch(el.topbarTerminalToggle, terminalVisible);
  el.terminalPanel.classList.toggle("hidden", !terminalVisible);
  // A hidden terminal is not redrawn. Its output is brought up to date in the same call that shows
  // it again.
  if (terminalVisible) draw(latestCommandOutput(), el.commandOutput);

  // This only closes the palette; a set flag does not open it here.
  if (!state.commandPaletteOpen) hideModal(el.commandPalette);
  neighbours.renderApprovalPromptVisibility();
}
