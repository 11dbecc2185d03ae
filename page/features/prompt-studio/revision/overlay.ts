import { render, type TemplateResult } from "lit-html";

export interface OverlayOptions {
  role: "menu" | "group";
  label(): string;
  /** The control that opens it, which is drawn anew and again. */
  anchor(): HTMLElement | null;
  content(): TemplateResult;
  position(anchor: HTMLElement, overlay: HTMLElement): void;
}

/** Something that floats above the page beside its control, and is drawn along with it. */
export interface Overlay {
  readonly element: HTMLElement;
  readonly isOpen: boolean;
  open(): void;
  close(): void;
  /** Closes it and gives the focus back to its control. */
  leave(): void;
  /** Does nothing while it is closed. */
  draw(): void;
  place(): void;
}

export function createOverlay({ role, label, anchor, content, position }: OverlayOptions): Overlay {
  const element = Object.assign(document.createElement("div"), {
    className: "menu assistant-overlay",
    popover: "manual",
  });
  element.role = role;
  const overlay: Overlay = {
    element,
    get isOpen() {
      return element.isConnected;
    },
    open() {
      document.body.append(element);
      overlay.draw();
      element.showPopover();
      overlay.place();
    },
    close: () => element.remove(),
    leave() {
      element.remove();
      anchor()?.focus();
    },
    draw() {
      if (!element.isConnected) return;
      element.ariaLabel = label();
      render(content(), element);
    },
    place() {
      const control = anchor();
      if (element.isConnected && control) position(control, element);
    },
  };
  return overlay;
}

const MARGIN = 8;

function moveTo(overlay: HTMLElement, left: number, top: number): void {
  overlay.style.left = `${left}px`;
  overlay.style.top = `${top}px`;
}

/** Below the end of its control, or above it where there is no room. */
export function positionPopover(anchor: HTMLElement, popover: HTMLElement): void {
  const gap = 4;
  const { right, bottom, top } = anchor.getBoundingClientRect();
  const width = popover.offsetWidth || 280;
  const height = popover.offsetHeight || 230;
  const fitsBelow = bottom + gap + height <= innerHeight - MARGIN;
  moveTo(
    popover,
    Math.max(MARGIN, Math.min(right - width, innerWidth - width - MARGIN)),
    fitsBelow ? bottom + gap : Math.max(MARGIN, top - gap - height),
  );
}

/** On the side of its control that has more room, and never higher than that. */
export function positionAnchoredMenu(
  anchor: HTMLElement,
  menu: HTMLElement,
  fallbackWidth: number,
  fallbackHeight: number,
): void {
  const gap = 6;
  const { left, top, bottom } = anchor.getBoundingClientRect();
  // An earlier limit would hide how high the menu wants to be.
  menu.style.maxHeight = "";
  const width = menu.offsetWidth || fallbackWidth;
  const preferred = menu.offsetHeight || fallbackHeight;
  const below = Math.max(0, innerHeight - bottom - gap - MARGIN);
  const above = Math.max(0, top - gap - MARGIN);
  const opensAbove = below < Math.min(preferred, 240) && above > below;
  const available = opensAbove ? above : below;
  const height = Math.min(preferred, available);
  menu.style.maxHeight = `${available}px`;
  menu.dataset.placement = opensAbove ? "top" : "bottom";
  moveTo(
    menu,
    Math.max(MARGIN, Math.min(left, Math.max(MARGIN, innerWidth - width - MARGIN))),
    opensAbove
      ? Math.max(MARGIN, top - gap - height)
      : Math.min(bottom + gap, Math.max(MARGIN, innerHeight - height - MARGIN)),
  );
}
