export interface Point {
  x: number;
  y: number;
}

const MARGIN_PX = 12;

/** Puts a floating element's corner at a point, moved as far as it takes to stay inside the window. */
export function placeWithinWindow(floating: HTMLElement, { x, y }: Point): void {
  const within = (wanted: number, room: number) => Math.max(MARGIN_PX, Math.min(wanted, room - MARGIN_PX));
  floating.style.left = `${within(x, innerWidth - floating.offsetWidth)}px`;
  floating.style.top = `${within(y, innerHeight - floating.offsetHeight)}px`;
}
