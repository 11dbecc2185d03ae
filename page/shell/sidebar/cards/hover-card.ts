import { render as draw, type TemplateResult } from "lit-html";

const showDelay = 350;
const hideDelay = 240;

/** A card beside a row of the sidebar, which stays while the pointer rests on the row or on the card. */
export interface HoverCard {
  show(row: HTMLElement): void;
  showSoon(row: HTMLElement): void;
  hide(): void;
  hideSoon(): void;
  /** Draws what changed while it was open. */
  update(): void;
}

/** `content` returns null for a row that has nothing to tell. */
export function createHoverCard(element: HTMLElement, content: (row: HTMLElement) => TemplateResult | null): HoverCard {
  let shownRow: HTMLElement | undefined;
  /** At most one showing or hiding is on its way. */
  let timer: ReturnType<typeof setTimeout> | undefined;

  function drawFor(row: HTMLElement): void {
    const card = row.isConnected ? content(row) : null;
    if (!card) {
      hide();
      return;
    }
    shownRow = row;
    draw(card, element);
    element.classList.remove("hidden");
    placeBeside(element, row);
  }
  function show(row: HTMLElement): void {
    clearTimeout(timer);
    drawFor(row);
  }
  function hide(): void {
    clearTimeout(timer);
    shownRow = undefined;
    element.classList.add("hidden");
  }
  function hideSoon(): void {
    clearTimeout(timer);
    timer = setTimeout(hide, hideDelay);
  }

  element.addEventListener("pointerenter", () => clearTimeout(timer));
  element.addEventListener("pointerleave", hideSoon);
  return {
    show,
    showSoon(row) {
      clearTimeout(timer);
      timer = setTimeout(() => show(row), showDelay);
    },
    hide,
    hideSoon,
    update: () => shownRow && drawFor(shownRow),
  };
}

function placeBeside(card: HTMLElement, row: HTMLElement): void {
  const gap = 8;
  const { right, top } = row.getBoundingClientRect();
  const { width, height } = card.getBoundingClientRect();
  card.style.left = `${Math.max(gap, Math.min(right + gap, innerWidth - width - gap))}px`;
  card.style.top = `${Math.max(gap, Math.min(top, innerHeight - height - gap))}px`;
}
