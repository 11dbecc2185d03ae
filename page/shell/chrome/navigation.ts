import { closeMenu } from "../../controls/floating/menu.ts";
import { showToast } from "../notices.ts";
import type { SecondarySurface } from "../state/chrome.ts";
import { state } from "../state.ts";
import { afterLeavingPanel } from "./panels/plugin-panels.ts";
import { syncShellChrome } from "./shell-chrome.ts";
import { setSecondarySurface } from "./surfaces.ts";
import { t } from "./texts.ts";

/** Opens a surface out of a menu or a command. The caller renders. */
export function openSecondarySurface(surface: SecondarySurface): void {
  closeMenu();
  // A panel is shown on the skills surface, so that one doesn't leave it.
  if (surface === "skills") setSecondarySurface(surface);
  else afterLeavingPanel(() => setSecondarySurface(surface));
  syncShellChrome();
}

/** What Escape comes to when nothing in particular is open. The caller renders. */
export function closeMenusAndSurfaces(): void {
  closeMenu();
  state.approvalModalOpen = false;
  state.threadWorkspaceModalOpen = false;
  state.threadDeleteTargetId = null;
  state.projectRemoveTargetPath = null;
  state.threadRenameTargetId = null;
  state.commandPaletteOpen = false;
  afterLeavingPanel(() => setSecondarySurface("none"));
  syncShellChrome();
}

export const showNotAvailable = (): void => showToast(t("notAvailableHere"));
export const showComingSoon = (): void => showToast(t("comingSoon"));
