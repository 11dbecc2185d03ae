import { el } from "../../elements.ts";
import type { AppMenu } from "../../state/chrome.ts";
import { state } from "../../state.ts";
import { syncShellChrome } from "../shell-chrome.ts";
import { openAppChromeMenu } from "./app-menu.ts";
import { closeAppChromeMenu } from "./small-menus.ts";

/** Lets the window bar's menus be opened, and walked through while one is open. */
export function listenToMenuBar(): void {
  for (const button of barButtons()) {
    button.addEventListener("click", () => (isOpen(button) ? close() : open(button)));
    button.addEventListener("pointerenter", () => {
      if (state.appChromeMenu.open && !isOpen(button)) open(button);
    });
  }
  for (const part of [el.appMenuBar, el.appChromeMenu]) {
    // The focus and the selection stay with what the menu's commands are about.
    part.addEventListener("mousedown", (event) => event.preventDefault());
    part.addEventListener("keydown", walkBar);
  }
}

const barButtons = (): HTMLElement[] => [...el.appMenuBar.querySelectorAll<HTMLElement>("[data-app-menu]")];

const isOpen = (button: HTMLElement): boolean =>
  state.appChromeMenu.open && state.appChromeMenu.kind === button.dataset.appMenu;

function open(button: HTMLElement): void {
  openAppChromeMenu(button.dataset.appMenu as AppMenu, button);
  syncShellChrome();
  el.appChromeMenu.focus();
}

function close(): void {
  closeAppChromeMenu();
  syncShellChrome();
}

function walkBar(event: KeyboardEvent): void {
  const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
  if (!step || event.isComposing) return;
  event.preventDefault();
  const buttons = barButtons();
  const current = buttons.findIndex((button) => isOpen(button) || button === document.activeElement);
  const next = buttons.at((current + step) % buttons.length)!;
  if (state.appChromeMenu.open) open(next);
  else next.focus();
}
