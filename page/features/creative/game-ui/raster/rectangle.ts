/** In the pixels of a picture, from its top left corner. Nothing here rounds it. */
export interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface Point {
  x: number;
  y: number;
}

export const within = (value: number, least: number, most: number): number => Math.min(Math.max(value, least), most);

/** The part of a rectangle that lies on the picture; an empty one at the nearest edge if it lies beside it. */
export function cropRectToNatural(rect: Rectangle, naturalWidth: number, naturalHeight: number): Rectangle {
  const x = within(rect.x, 0, naturalWidth);
  const y = within(rect.y, 0, naturalHeight);
  const right = Math.max(x, Math.min(rect.x + rect.width, naturalWidth));
  const bottom = Math.max(y, Math.min(rect.y + rect.height, naturalHeight));
  return { x, y, width: right - x, height: bottom - y };
}

/** The rectangle between two opposite corners, whichever they are. */
export const spannedBy = (from: Point, to: Point): Rectangle => ({
  x: Math.min(from.x, to.x),
  y: Math.min(from.y, to.y),
  width: Math.abs(to.x - from.x),
  height: Math.abs(to.y - from.y),
});

export const centreOf = ({ x, y, width, height }: Rectangle): Point => ({ x: x + width / 2, y: y + height / 2 });

export const isPointInside = ({ x, y }: Point, rect: Rectangle): boolean =>
  x >= rect.x && x <= rect.x + rect.width && y >= rect.y && y <= rect.y + rect.height;
