interface Size {
  width: number;
  height: number;
}

export interface AddMenuPosition {
  left: number;
  top: number;
  /** From the menu's corner; absent without a child panel, or when it fits on neither side. */
  child?: { left: number; top: number };
}

const MARGIN = 8;
const CHILD_GAP = 6;

/** Above the trigger where there is room, and always inside the window. */
export function addMenuPosition(
  trigger: { left: number; top: number; bottom: number },
  menu: Size,
  child: Size | null,
  window: Size,
): AddMenuPosition {
  const left = Math.max(MARGIN, Math.min(trigger.left, window.width - menu.width - MARGIN));
  const fitsAbove = trigger.top >= menu.height + 2 * MARGIN;
  const below = Math.min(trigger.bottom + MARGIN, window.height - menu.height - MARGIN);
  const top = Math.max(MARGIN, fitsAbove ? trigger.top - menu.height - MARGIN : below);
  if (!child) return { left, top };

  const fitsRight = left + menu.width + child.width + CHILD_GAP <= window.width - MARGIN;
  const fitsLeft = left - child.width - CHILD_GAP >= MARGIN;
  if (!fitsRight && !fitsLeft) return { left, top };
  const childTop = Math.max(MARGIN, Math.min(top, window.height - child.height - MARGIN));
  const childLeft = fitsRight ? menu.width + CHILD_GAP : -child.width - CHILD_GAP;
  return { left, top, child: { left: childLeft, top: childTop - top } };
}
