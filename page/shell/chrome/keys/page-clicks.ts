import { render, renderPlace } from "../../render.ts";
import type { MainView } from "../../state/chrome.ts";
import { state } from "../../state.ts";
import * as smallMenus from "../menus/small-menus.ts";
import { neighbours } from "../neighbours.ts";
import { syncShellChrome } from "../shell-chrome.ts";
import { setActiveView } from "../views.ts";

/** Closes what a press beside it closes, and follows the ways to other views. */
export function handlePageClick({ target }: MouseEvent): void {
  if (!(target instanceof Element) || neighbours.handleFeedInteraction(target)) return;
  if (state.welcomeProjectPickerOpen && !target.closest("#welcome-project-picker")) {
    state.welcomeProjectPickerOpen = false;
    renderPlace("composer");
  }
  if (target.classList.contains("image-lightbox-backdrop")) {
    state.imageLightbox = null;
    render();
    return;
  }
  const way = target.closest<HTMLElement>("[data-view], [data-view-jump]");
  if (way) {
    setActiveView((way.dataset.view ?? way.dataset.viewJump) as MainView);
    render();
  }
  const left = menus.filter(({ isOpen, own }) => isOpen() && !target.closest(own));
  for (const { close } of left) close();
  if (left.length > 0) syncShellChrome();
}

/** Each with the elements on which a press leaves it open: itself and what opens it. */
const menus: readonly { isOpen(): boolean; own: string; close(): void }[] = [
  {
    isOpen: () => state.accountMenuOpen,
    own: "#account-menu, #account-menu-button",
    close: smallMenus.closeAccountMenu,
  },
  { isOpen: () => state.topbarMenuOpen, own: "#topbar-menu, #topbar-menu-button", close: smallMenus.closeTopbarMenu },
  {
    isOpen: () => state.threadContextMenu.open,
    own: "#thread-context-menu, [data-thread-menu-trigger]",
    close: smallMenus.closeThreadContextMenu,
  },
  {
    isOpen: () => state.projectContextMenu.open,
    own: "#project-context-menu",
    close: smallMenus.closeProjectContextMenu,
  },
  {
    isOpen: () => state.fileTreeContextMenu.open,
    own: "#file-tree-context-menu",
    close: smallMenus.closeFileTreeContextMenu,
  },
  {
    isOpen: () => state.appChromeMenu.open,
    own: "#app-chrome-menu, [data-app-menu]",
    close: smallMenus.closeAppChromeMenu,
  },
];
