import { html, nothing, render, type TemplateResult } from "lit-html";
import { holdSecondClicks } from "./double-click.ts";

export type MenuEntry =
  | "separator"
  | {
      label: string;
      icon?: string;
      shortcut?: string;
      /** A word or number at the entry's end. */
      detail?: string;
      /** Makes the entry one of several choices. */
      checked?: boolean;
      danger?: boolean;
      disabled?: boolean;
      choose(): void;
    };

export type MenuPlace = Element | { x: number; y: number };

let open:
  | { menu: HTMLElement; anchor: Element | undefined; returnTo: Element | null; listening: AbortController }
  | undefined;

/**
 * Opens a menu below an element or at a point, in place of any other and above everything else. Escape, Tab, a choice or a
 * press elsewhere closes it. A choice runs when the focus is back where it came from.
 */
export function openMenu(at: MenuPlace, entries: readonly MenuEntry[], label?: string): HTMLElement {
  closeMenu();
  holdSecondClicks();
  // An "auto" popover would close when the button that opened a context menu is released.
  const menu = Object.assign(document.createElement("div"), { className: "menu", role: "menu", popover: "manual" });
  menu.ariaLabel = label ?? null;
  render(entries.map(menuEntry), menu);
  const anchor = at instanceof Element ? at : undefined;
  // Everything outside a modal dialog is inert.
  ((anchor ?? document.activeElement)?.closest("dialog") ?? document.body).append(menu);
  open = { menu, anchor, returnTo: document.activeElement, listening: new AbortController() };
  anchor?.setAttribute("aria-expanded", "true");

  // The selection stays with what the entries act on.
  menu.addEventListener("mousedown", (event) => event.preventDefault());
  menu.addEventListener("keydown", walkMenu);
  menu.showPopover();
  place(menu, at);
  (menu.querySelector<HTMLElement>("[aria-checked=true]") ?? items(menu)[0])?.focus();

  const closeFromOutside = ({ target }: Event) => {
    if (![menu, anchor].some((own) => own?.contains(target as Node))) closeMenu();
  };
  const options = { capture: true, signal: open.listening.signal };
  for (const type of ["pointerdown", "focusin"]) document.addEventListener(type, closeFromOutside, options);
  document.addEventListener("keydown", closeByKey, options);
  // A press into a frame reaches this page only as the loss of its focus.
  addEventListener("blur", () => document.activeElement instanceof HTMLIFrameElement && closeMenu(), {
    signal: open.listening.signal,
  });
  return menu;
}

/** For the click of a menu's button, which also closes the menu. */
export function toggleMenu(button: Element, entries: readonly MenuEntry[], label?: string): void {
  if (open?.anchor === button) closeMenu();
  else openMenu(button, entries, label);
}

export function closeMenu(): void {
  if (!open) return;
  const { menu, anchor, returnTo, listening } = open;
  open = undefined;
  listening.abort();
  anchor?.setAttribute("aria-expanded", "false");
  const heldFocus = menu.contains(document.activeElement) || document.activeElement === document.body;
  if (heldFocus && returnTo instanceof HTMLElement) returnTo.focus({ preventScroll: true });
  menu.remove();
}

export const isMenuOpen = (): boolean => open !== undefined;

function closeByKey(event: KeyboardEvent): void {
  if (event.isComposing || (event.key !== "Escape" && event.key !== "Tab")) return;
  closeMenu();
  if (event.key === "Tab") return;
  // The dialog or surface beneath stays open.
  event.preventDefault();
  event.stopPropagation();
}

function menuEntry(entry: MenuEntry): TemplateResult {
  if (entry === "separator") return html`<div role="separator"></div>`;
  const choose = () => {
    closeMenu();
    entry.choose();
  };
  return html`<button
    type="button"
    role=${entry.checked === undefined ? "menuitem" : "menuitemradio"}
    aria-checked=${entry.checked ?? nothing}
    class=${entry.danger ? "danger" : ""}
    ?disabled=${entry.disabled}
    @click=${choose}
  >
    ${entry.icon ? html`<i class=${entry.icon} aria-hidden="true"></i>` : null}${entry.label}
    ${entry.shortcut ? html`<kbd>${entry.shortcut}</kbd>` : null}
    ${entry.detail ? html`<small>${entry.detail}</small>` : null}
    ${entry.checked === undefined ? null : html`<i class="ti ti-check menu-check" aria-hidden="true"></i>`}
  </button>`;
}

function items(menu: Element): HTMLElement[] {
  return [...menu.querySelectorAll<HTMLElement>("[role^=menuitem]:not(:disabled)")];
}

/** Arrows, Home and End walk through the entries of the menu that listens. */
export function walkMenu(event: KeyboardEvent): void {
  const all = items(event.currentTarget as Element);
  const current = all.indexOf(document.activeElement as HTMLElement);
  const target = { ArrowDown: current + 1, ArrowUp: Math.max(current, 0) - 1, Home: 0, End: -1 }[event.key];
  if (target === undefined || event.isComposing) return;
  event.preventDefault();
  all.at(target % all.length)?.focus();
}

/** Puts a floating element where it was asked for, moved as far as it takes to stay inside the window. */
export function place(floating: HTMLElement, at: MenuPlace): void {
  const anchor = at instanceof Element ? at.getBoundingClientRect() : new DOMRect(at.x, at.y, 0, 0);
  const { width, height } = floating.getBoundingClientRect();
  const gap = 4;
  const below = anchor.bottom + gap;
  const fitsBelow = below + height <= innerHeight - gap;
  const top = fitsBelow ? below : Math.max(gap, anchor.top - gap - height);
  const left = Math.max(gap, Math.min(anchor.left, innerWidth - width - gap));
  floating.style.translate = "none";
  floating.style.left = `${left}px`;
  floating.style.top = `${top}px`;
}
