import { html, nothing, render, type TemplateResult } from "lit-html";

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

/** Opens a menu below an element or at a point; Escape, a choice or a press elsewhere closes it. */
export function openMenu(
  at: Element | { x: number; y: number },
  entries: readonly MenuEntry[],
  label?: string,
): () => void {
  const menu = document.createElement("div");
  menu.className = "menu";
  menu.role = "menu";
  menu.ariaLabel = label ?? null;
  menu.popover = "auto";
  render(entries.map(menuEntry), menu);
  // Whatever stands outside a modal dialog is inert.
  ((at instanceof Element && at.closest("dialog")) || document.body).append(menu);

  const returnTo = document.activeElement;
  const anchor = at instanceof Element ? at : undefined;
  anchor?.setAttribute("aria-expanded", "true");
  menu.addEventListener("click", () => menu.hidePopover());
  menu.addEventListener("keydown", walkMenu);
  menu.addEventListener("keydown", ({ key }) => key === "Tab" && menu.hidePopover());
  menu.addEventListener("toggle", (event) => {
    if ((event as ToggleEvent).newState !== "closed") return;
    anchor?.setAttribute("aria-expanded", "false");
    const heldFocus = menu.contains(document.activeElement) || document.activeElement === document.body;
    menu.remove();
    if (heldFocus && returnTo instanceof HTMLElement) returnTo.focus();
  });
  menu.showPopover();
  place(menu, at);
  (menu.querySelector<HTMLElement>("[aria-checked=true]") ?? items(menu)[0])?.focus();
  return () => menu.isConnected && menu.hidePopover();
}

/** For the click of a menu's button: the press that closes an open menu doesn't open it again. */
export function toggleMenu(button: Element, entries: readonly MenuEntry[], label?: string): void {
  if (button.ariaExpanded !== "true") openMenu(button, entries, label);
}

function menuEntry(entry: MenuEntry): TemplateResult {
  if (entry === "separator") return html`<div role="separator"></div>`;
  return html`<button
    type="button"
    role=${entry.checked === undefined ? "menuitem" : "menuitemradio"}
    aria-checked=${entry.checked ?? nothing}
    class=${entry.danger ? "danger" : ""}
    ?disabled=${entry.disabled}
    @click=${entry.choose}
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
export function place(floating: HTMLElement, at: Element | { x: number; y: number }): void {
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
