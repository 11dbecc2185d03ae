/*
 * Carries out the commands that the window handles itself, each under a fixed target name. The
 * keys of the table form the type of the targets, so a command that names an unknown one doesn't
 * compile.
 */
import { render } from "../../render.ts";
import { draftWorkspacePath } from "../../selectors.ts";
import { state } from "../../state.ts";
import { openNewThreadModal } from "../../threads/new-thread.ts";
import { handleOpenWorkspace } from "../../threads/workspaces.ts";
import { toggleAgentOffice } from "../menus/app-actions.ts";
import { openSecondarySurface, showNotAvailable } from "../navigation.ts";
import { setActiveView } from "../views.ts";

/**
 * `satisfies` checks the values but keeps the literal keys, which an annotation as a Record would
 * widen to string.
 */
const targets = {
  "new-thread": () => openNewThreadModal(draftWorkspacePath()),
  "open-workspace": () => handleOpenWorkspace(),
  "view-workbench": () => setActiveView("workbench"),
  "view-repository": () => setActiveView("repository"),
  "view-editor": () => setActiveView("editor"),
  "surface-settings": () => openSecondarySurface("settings"),
  "surface-skills": () => openSecondarySurface("skills"),
  "surface-automation": showNotAvailable,
  "surface-model-account"() {
    state.settingsSection = "models";
    openSecondarySurface("settings");
  },
  "surface-help": () => openSecondarySurface("help"),
  "toggle-details": toggleAgentOffice,
} satisfies Record<string, () => unknown>;

export type LocalCommandTarget = keyof typeof targets;

export async function runLocalCommandTarget(target: LocalCommandTarget): Promise<void> {
  // Actions may return a promise or not, and await takes both. If one fails, the render is skipped
  // and the caller gets the rejection.
  await targets[target]();
  render();
}
