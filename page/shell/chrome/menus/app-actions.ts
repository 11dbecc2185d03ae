// What the window's own menus and the system's application menu do.

import type { MenuAction } from "../../../../shared/window/menu-action.ts";
import { isWorkbenchCovered } from "../../modals.ts";
import { render } from "../../render.ts";
import { workspaceTreeOutdated } from "../../signals.ts";
import { type PageState, state } from "../../state.ts";
import { openNewThreadModal } from "../../threads/new-thread.ts";
import { handleOpenWorkspace } from "../../threads/workspaces.ts";
import { reloadWorkbenchPreservingComposerDraft } from "../keys/reload.ts";
import { openSecondarySurface, showNotAvailable } from "../navigation.ts";
import { neighbours } from "../neighbours.ts";
import { openPage } from "../panels/documentation.ts";
import { nextAgentOfficeRailState, toggledRail } from "../rail/right-rail.ts";
import type { AppMenuAction } from "./app-menu.ts";
import { runEditingCommand } from "./editing-commands.ts";

/**
 * This and `openHelp` must stand above `menuActions`, which reads them while the module loads. The
 * toggles further down are hoisted function declarations and may follow it.
 */
const openSettings = () => openSecondarySurface("settings");
const openHelp = () => openSecondarySurface("help");

/**
 * Writes the place before it opens the surface, so the section, tab or topic is already in the
 * state when the surface is set.
 */
function openAt(surface: "settings" | "help", place: Partial<PageState>): void {
  Object.assign(state, place);
  openSecondarySurface(surface);
}

/**
 * The `Record` type makes the compiler ask for an entry here as soon as `MenuAction` gains a
 * member.
 */
const menuActions: Record<MenuAction, () => unknown> = {
  "new-thread": () => openNewThreadModal(),
  "open-folder": () => handleOpenWorkspace(),
  "open-settings": openSettings,
  "open-recovery": () => openAt("settings", { settingsSection: "logs" }),
  "open-help": openHelp,
  "open-about": () => openAt("help", { helpTab: "diagnostics" }),
  "show-shortcuts": () => openAt("help", { helpTab: "solve", helpTopicId: "shortcuts" }),
  "open-logs": () => openAt("help", { helpTab: "diagnostics" }),
  "toggle-left-rail": toggleSidebar,
  "toggle-harness-rail": toggleAgentOffice,
  reload: () => reloadWorkbenchPreservingComposerDraft(),
};

/**
 * Takes over the shared actions, so an entry changed in `menuActions` changes for both kinds of
 * menu.
 */
const appActions: Record<AppMenuAction, () => unknown> = {
  ...menuActions,
  "toggle-file-tree": toggleFileTree,
  "toggle-output": toggleCommandOutput,
  undo: () => runEditingCommand("undo"),
  redo: () => runEditingCommand("redo"),
  cut: () => runEditingCommand("cut"),
  copy: () => runEditingCommand("copy"),
  paste: () => runEditingCommand("paste"),
  "select-all": () => runEditingCommand("selectAll"),
  "window-minimize": showNotAvailable,
  "window-maximize": showNotAvailable,
  "window-close": showNotAvailable,
  "open-documentation-faq": () => openPage("faq", document.body),
  "sign-out": () => neighbours.signOut(),
};

/** Runs an action of the system's application menu. */
export function handleMenuAction(action: MenuAction): void {
  // While something covers the workbench, only the reload gets through; it asks by itself when
  // unsaved edits would be lost.
  if (isWorkbenchCovered() && action !== "reload") return;
  // A name without an entry runs nothing instead of throwing. A returned promise isn't awaited, so
  // the render below shows what the action changed synchronously; later changes need a render of
  // their own.
  menuActions[action]?.();
  render();
}

/** Runs an item of the window's own menus, once they are gone and the focus is back where it was. */
export function handleAppChromeAction(action: AppMenuAction): void {
  appActions[action]?.();
  render();
}

// The callers of these render.

export function toggleSidebar(): void {
  // Only the flag changes here; the sidebar's width follows in the "chrome" render step that
  // `startChrome` joins.
  state.sidebarCollapsed = !state.sidebarCollapsed;
}

export function toggleAgentOffice(): void {
  Object.assign(state, nextAgentOfficeRailState(state));
}

export function toggleFileTree(): void {
  Object.assign(state, toggledRail("file-tree", state));
  // Read after the assignment, so this is the rail's new state: the signal goes out when the rail
  // is open after the toggle, and closing it emits nothing.
  if (!state.harnessCollapsed) workspaceTreeOutdated.emit();
}

export function toggleCommandOutput(): void {
  state.terminalVisible = !state.terminalVisible;
}
