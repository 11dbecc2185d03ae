// Where the picker and the floating preview stand. All rectangles are in the window's coordinates.

const GAP = 8;
const PICKER_SIZE = 420;
const PREVIEW_WIDTH = 560;

const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(value, most));

export function intersection(first: DOMRect, second: DOMRect): DOMRect {
  const left = Math.max(first.left, second.left);
  const top = Math.max(first.top, second.top);
  const width = Math.min(first.right, second.right) - left;
  const height = Math.min(first.bottom, second.bottom) - top;
  return new DOMRect(left, top, Math.max(0, width), Math.max(0, height));
}

/** Allows for the fraction of a pixel that client sizes round away. */
export const liesInside = (inner: DOMRect, outer: DOMRect): boolean =>
  inner.left > outer.left - 1 &&
  inner.top > outer.top - 1 &&
  inner.right < outer.right + 1 &&
  inner.bottom < outer.bottom + 1;

/** The visible part of the conversation's panel around an element, less a margin. */
export function availableBounds(element: Element): DOMRect {
  const whole = new DOMRect(0, 0, innerWidth, innerHeight);
  const { x, y, width, height } = intersection(element.closest(".view")?.getBoundingClientRect() ?? whole, whole);
  return new DOMRect(x + GAP, y + GAP, width - 2 * GAP, height - 2 * GAP);
}

/** Above the row or below it, and no higher than the room there. Offsets are relative to the row. */
export function roomierSide(row: DOMRect, bounds: DOMRect) {
  const above = Math.max(0, row.top - bounds.top - GAP);
  const below = Math.max(0, bounds.bottom - row.bottom - GAP);
  return {
    maxHeight: Math.min(Math.max(above, below), PICKER_SIZE),
    [above > below ? "bottom" : "top"]: row.height + GAP,
  };
}

export function pickerPlacement(row: DOMRect, bounds: DOMRect) {
  const width = Math.min(bounds.width, PICKER_SIZE);
  return { ...roomierSide(row, bounds), width, left: clamp(row.left, bounds.left, bounds.right - width) - row.left };
}

export const previewSize = (bounds: DOMRect) => ({
  width: Math.min(bounds.width, PREVIEW_WIDTH),
  maxHeight: bounds.height,
});

export function previewPosition(source: DOMRect, { width, height }: DOMRect, bounds: DOMRect) {
  const below = source.bottom + GAP;
  const above = source.top - GAP - height;
  const goesAbove = below + height > bounds.bottom && above >= bounds.top;
  return {
    left: clamp(source.left, bounds.left, bounds.right - width),
    top: goesAbove ? above : clamp(below, bounds.top, bounds.bottom - height),
  };
}

export const inPixels = (lengths: Record<string, number>): Record<string, string> =>
  Object.fromEntries(Object.entries(lengths).map(([name, length]) => [name, `${length}px`]));
