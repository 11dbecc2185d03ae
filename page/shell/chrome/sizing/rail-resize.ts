/*
 * Lets the user drag or key the width of the right rail and stores it as a share of the layout.
 * Pointer, keyboard and ResizeObserver all go through `apply`, which clamps the width, sets the
 * CSS property and updates the separator's ARIA values. Only a call with a wanted width changes
 * `ratio`; a call without one fits the present share into the layout. Saving is left to the end of
 * a drag and to each handled key.
 */
import { readStoredValue, writeStoredValue } from "../../../controls/stored-value.ts";
import { t } from "../texts.ts";

const storageKey = "corvanta.right-rail-ratio";
const defaultRatio = 0.38;
const keyStep = 24;

export interface RailResize {
  sync(collapsed: boolean): void;
}

/**
 * Puts a handle beside the right rail. The rail keeps its share of the layout, which only the user changes: neither the
 * size of the window nor what fits into it does.
 */
export function mountRightRailResize(rail: HTMLElement): RailResize {
  const layout = rail.parentElement as HTMLElement;
  const handle = document.createElement("div");
  handle.className = "right-rail-resizer";
  handle.tabIndex = 0;
  handle.role = "separator";
  handle.ariaOrientation = "vertical";
  handle.setAttribute("aria-controls", rail.id);
  layout.append(handle);
  layout.classList.add("has-resizable-rail");

  let ratio = readRatio();

  function bounds(): { available: number; least: number; most: number } {
    const available = layout.clientWidth;
    const least = Math.min(320, available * 0.45);
    // The outer `max` keeps the limits in order on narrow layouts: at 600 pixels, min(390, 200)
    // would fall below the least width of 270, so both limits become 270.
    return { available, least, most: Math.max(least, Math.min(available * 0.65, available - 400)) };
  }

  function apply(wanted?: number): void {
    const { available, least, most } = bounds();
    // A layout without width would make the share and the percentages divisions by zero. The
    // observer calls again once it has a size.
    if (available === 0) return;
    const width = Math.min(most, Math.max(least, wanted ?? available * ratio));
    // The share is taken from the clamped width, so dragging past a limit stores the limit and not
    // the pointer's position.
    if (wanted !== undefined) ratio = width / available;
    layout.style.setProperty("--right-rail-width", `${width}px`);
    const percent = (size: number) => String(Math.round((size / available) * 100));
    handle.ariaValueMin = percent(least);
    handle.ariaValueMax = percent(most);
    handle.ariaValueNow = percent(width);
  }

  const save = () => writeStoredValue(storageKey, String(ratio));

  handle.addEventListener("pointerdown", (press) => {
    if (press.button !== 0) return;
    press.preventDefault();
    document.body.classList.add("resizing-right-rail");
    // One signal removes the move listener and all three end listeners, whichever of them ends the
    // drag.
    const dragging = new AbortController();
    const options = { signal: dragging.signal };
    const end = () => {
      dragging.abort();
      document.body.classList.remove("resizing-right-rail");
      save();
    };
    // The width runs from the pointer to the layout's right edge: with the edge at 1200 and the
    // pointer at 700, 500 pixels are wanted.
    const follow = ({ clientX }: PointerEvent) => apply(layout.getBoundingClientRect().right - clientX);
    window.addEventListener("pointermove", follow, options);
    for (const kind of ["pointerup", "pointercancel", "blur"]) window.addEventListener(kind, end, options);
  });

  handle.addEventListener("keydown", (event) => {
    const { available, least, most } = bounds();
    const width = Number.parseFloat(layout.style.getPropertyValue("--right-rail-width")) || available * ratio;
    // The handle is on the rail's left, so the left arrow widens it. Keys not listed give
    // undefined and keep their normal effect.
    const wanted = { ArrowLeft: width + keyStep, ArrowRight: width - keyStep, Home: least, End: most }[event.key];
    if (wanted === undefined || event.isComposing) return;
    event.preventDefault();
    apply(wanted);
    save();
  });

  new ResizeObserver(() => apply()).observe(layout);
  apply();

  return {
    sync(collapsed) {
      handle.ariaLabel = t("resizeRightRail");
      handle.hidden = collapsed;
    },
  };
}

function readRatio(): number {
  const stored = Number(readStoredValue(storageKey));
  // A missing value becomes 0 and unreadable text NaN; both fail the comparison and give the
  // default.
  return stored >= 0.2 && stored <= 0.7 ? stored : defaultRatio;
}
