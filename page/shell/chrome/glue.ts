import { el } from "../elements.ts";
import { joinRender, render } from "../render.ts";
import { state } from "../state.ts";
import { revealFolder } from "../system.ts";
import { handlePageClick } from "./keys/page-clicks.ts";
import { handlePageKey } from "./keys/page-keys.ts";
import {
  handleMenuAction,
  toggleAgentOffice,
  toggleCommandOutput,
  toggleFileTree,
  toggleSidebar,
} from "./menus/app-actions.ts";
import { listenToMenuBar, toggleAccountMenu } from "./menus/menu-bar.ts";
import { viewedWorkspacePath } from "./names.ts";
import { openSecondarySurface } from "./navigation.ts";
import { listenToCommandPalette, renderCommandPalette } from "./palette/command-palette.ts";
import { afterLeavingPanel, hidePluginPanels } from "./panels/plugin-panels.ts";
import { renderPrimaryState } from "./primary-state.ts";
import { renderTaskTodoDock } from "./rail/task-dock.ts";
import { syncShellChrome } from "./shell-chrome.ts";
import { mountRightRailResize } from "./sizing/rail-resize.ts";
import { initializeSidebarWidth } from "./sizing/sidebar-width.ts";
import { setSecondarySurface } from "./surfaces.ts";
import { setActiveView } from "./views.ts";

const minimumWorkbenchWidth = 640;

/** Window bar, views, surfaces, menus, right rail and command palette: joins the page once, when it loads. */
export function startChrome(): void {
  // What the thread is doing is shown above the agents that do it.
  el.harnessRail.prepend(el.threadControls);
  const railResize = mountRightRailResize(el.harnessRail);
  const sidebarWidth = initializeSidebarWidth(
    el.sidebarResizer,
    () => state.sidebarCollapsed,
    () => minimumWorkbenchWidth,
  );
  joinRender("views", () => setActiveView(state.activeView));
  joinRender("chrome", () => {
    syncShellChrome();
    sidebarWidth.sync();
    railResize.sync(state.harnessCollapsed);
  });
  joinRender("primaryState", renderPrimaryState);
  joinRender("taskDock", renderTaskTodoDock);
  joinRender("commandPalette", renderCommandPalette);

  document.addEventListener("click", handlePageClick);
  // Behind all that listen on the document: what is under way there takes the key first.
  addEventListener("keydown", handlePageKey);
  listenToMenuBar();
  el.accountMenuButton.addEventListener("click", toggleAccountMenu);
  listenToButtons();
  listenToCommandPalette();
  // A page that is opened outside the application has no bridge, or a part of one.
  globalThis.corvantaApi?.onMenuAction?.(handleMenuAction);
}

function listenToButtons(): void {
  const buttons: [HTMLElement, () => unknown][] = [
    [el.appChromeSidebarToggle, toggleSidebar],
    [el.topbarTerminalToggle, toggleCommandOutput],
    [el.topbarFileTreeToggle, toggleFileTree],
    [el.topbarSidebarToggle, toggleAgentOffice],
    [el.sidebarSkillsAppsButton, openCatalog],
    [el.secondaryBackdrop, () => setSecondarySurface("none")],
    [el.viewSubtitle, () => revealFolder(viewedWorkspacePath())],
  ];
  for (const [button, act] of buttons) {
    button.addEventListener("click", () => {
      act();
      render();
    });
  }
}

/** Also leads from a plugin's panel back to the catalog. */
function openCatalog(): void {
  afterLeavingPanel(() => {
    hidePluginPanels();
    openSecondarySurface("skills");
  });
}
