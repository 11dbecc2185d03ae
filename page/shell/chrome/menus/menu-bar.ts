/*
 * Opens the window bar's menus and the account menu, and sends what is chosen in them to
 * `handleAppChromeAction`. Which bar menu is open isn't kept in the page's state: `isOpen` reads
 * it from `ariaExpanded` on the button. Click, pointer and arrow keys all rely on that one mark.
 */
import { closeMenu, openMenu, toggleMenu } from "../../../controls/floating/menu.ts";
import { el } from "../../elements.ts";
import { handleAppChromeAction } from "./app-actions.ts";
import { type AppMenu, accountMenu, appMenuEntries, appMenus } from "./app-menu.ts";

/** Lets the window bar's menus be opened, and walked through while one is open. */
export function listenToMenuBar(): void {
  for (const button of barButtons()) {
    button.ariaExpanded = "false";
    button.addEventListener("click", () => (isOpen(button) ? closeMenu() : openAppChromeMenu(button)));
    button.addEventListener("pointerenter", () => {
      if (barButtons().some(isOpen) && !isOpen(button)) openAppChromeMenu(button);
    });
  }
  // The focus and the selection stay with what the menu's commands are about.
  el.appMenuBar.addEventListener("mousedown", (event) => event.preventDefault());
  el.appMenuBar.addEventListener("keydown", walkBar);
}

export function toggleAccountMenu(): void {
  toggleMenu(el.accountMenuButton, appMenuEntries(accountMenu(), handleAppChromeAction));
}

const barButtons = (): HTMLElement[] => [...el.appMenuBar.querySelectorAll<HTMLElement>("[data-app-menu]")];

const isOpen = (button: HTMLElement): boolean => button.ariaExpanded === "true";

function openAppChromeMenu(button: HTMLElement): void {
  const entries = appMenuEntries(appMenus[button.dataset.appMenu as AppMenu], handleAppChromeAction);
  const menu = openMenu(button, entries, button.textContent);
  menu.id = "app-chrome-menu";
  // The arrow keys must also work while the focus is inside the opened menu.
  menu.addEventListener("keydown", walkBar);
}

function walkBar(event: KeyboardEvent): void {
  const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
  if (!step || event.isComposing) return;
  event.preventDefault();
  const buttons = barButtons();
  const opened = buttons.find(isOpen);
  // Wraps at both ends. With five buttons, a step right from index 4 gives 5 % 5 = 0, the first; a
  // step left from 0 gives -1, which `at` takes as the last. With no menu open, the walk starts
  // from the focused button.
  const next = buttons.at((buttons.indexOf(opened ?? (event.target as HTMLElement)) + step) % buttons.length)!;
  if (opened) openAppChromeMenu(next);
  else next.focus();
}
