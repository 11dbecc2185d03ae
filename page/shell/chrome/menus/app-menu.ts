import { render as draw, html } from "lit-html";
import type { MenuAction } from "../../../../shared/window/menu-action.ts";
import { el } from "../../elements.ts";
import type { AppMenu } from "../../state/chrome.ts";
import { state } from "../../state.ts";
import { showWhile } from "../floating.ts";
import { t } from "../texts.ts";
import { closeSmallMenus } from "./small-menus.ts";

export type AppMenuAction =
  | Exclude<MenuAction, "open-recovery" | "open-about">
  | "undo"
  | "redo"
  | "cut"
  | "copy"
  | "paste"
  | "select-all"
  | "toggle-file-tree"
  | "toggle-output"
  | "reload"
  | "window-minimize"
  | "window-maximize"
  | "window-close"
  | "open-documentation-faq"
  | "sign-out";

export interface AppMenuItem {
  action: AppMenuAction;
  /** The key that does the same together with Control or Command. */
  key?: string;
  /** What the action comes to, in a word or two. */
  detail?: string;
  danger?: true;
}

/** What belongs together stands together. */
const menus: Record<AppMenu, readonly (readonly AppMenuItem[])[]> = {
  file: [
    [
      { action: "new-thread", key: "N" },
      { action: "open-folder", key: "O" },
    ],
    [{ action: "open-settings", key: "," }],
  ],
  edit: [
    [
      { action: "undo", key: "Z" },
      { action: "redo", key: "Shift+Z" },
    ],
    [
      { action: "cut", key: "X" },
      { action: "copy", key: "C" },
      { action: "paste", key: "V" },
      { action: "select-all", key: "A" },
    ],
  ],
  view: [
    [
      { action: "toggle-left-rail", key: "B" },
      { action: "toggle-harness-rail", key: "\\" },
      { action: "toggle-file-tree" },
      { action: "toggle-output" },
    ],
    [{ action: "reload", key: "R" }],
  ],
  window: [[{ action: "window-minimize" }, { action: "window-maximize" }], [{ action: "window-close", danger: true }]],
  help: [
    [{ action: "open-documentation-faq" }, { action: "open-help" }, { action: "show-shortcuts" }],
    [{ action: "open-logs" }],
  ],
};

export const appChromeMenuItems = (kind: AppMenu): readonly AppMenuItem[] => menus[kind].flat();

/** Opens a menu of the window bar below its button. The caller draws. */
export function openAppChromeMenu(kind: AppMenu, anchor: Element): void {
  closeSmallMenus();
  const { left, bottom } = anchor.getBoundingClientRect();
  state.appChromeMenu = { open: true, kind, x: left, y: bottom + 4 };
}

export function renderAppChromeMenu(): void {
  const { open, kind, x, y } = state.appChromeMenu;
  for (const button of el.appMenuBar.querySelectorAll<HTMLElement>("[data-app-menu]")) {
    const isOpen = open && button.dataset.appMenu === kind;
    button.classList.toggle("active", isOpen);
    button.ariaExpanded = String(isOpen);
  }
  // The focus leaves the entries while they are still there.
  if (!open) showWhile(el.appChromeMenu, false);
  const groups = open && kind ? menus[kind] : [];
  draw(
    groups.map((items, index) => [index > 0 ? html`<div role="separator"></div>` : null, items.map(menuItem)]),
    el.appChromeMenu,
  );
  el.appChromeMenu.style.left = `${Math.min(x, innerWidth - 230)}px`;
  el.appChromeMenu.style.top = `${y}px`;
  if (open) showWhile(el.appChromeMenu, true);
}

/** Also for other menus whose presses run `handleAppChromeAction`. */
export function menuItem({ action, key, detail, danger }: AppMenuItem) {
  return html`<button
    type="button"
    role="menuitem"
    class="app-chrome-menu-item ${danger ? "danger" : ""}"
    data-app-chrome-action=${action}
  >
    ${t(`menu.${action}`)}${key ? html`<kbd>${shortcutLabel(key)}</kbd>` : null}${detail ? html`<small>${detail}</small>` : null}
  </button>`;
}

/** "Shift+Z" as this system's users know it. */
export function shortcutLabel(key: string): string {
  const isMac = navigator.platform.startsWith("Mac");
  return isMac ? `${key.includes("Shift+") ? "⇧" : ""}⌘${key.replace("Shift+", "")}` : `Ctrl+${key}`;
}
