/*
 * Holds the zoom and pan of the board and converts points between screen and board. zoomAt and
 * show replace both values together, since a new zoom with the old pan would make the view jump.
 */
import { type Point, type Rectangle, within } from "../raster/rectangle.ts";

const LEAST_ZOOM = 0.15;
const MOST_ZOOM = 6;
const MARGIN = 40;

/** A point of the screen is the board's point × zoom + pan. */
export class Viewport {
  zoom = 1;
  pan: Point = { x: 0, y: 0 };

  screenToCanvas({ x, y }: Point): Point {
    return { x: (x - this.pan.x) / this.zoom, y: (y - this.pan.y) / this.zoom };
  }

  canvasToScreen({ x, y }: Point): Point {
    return { x: x * this.zoom + this.pan.x, y: y * this.zoom + this.pan.y };
  }

  /** Whatever lies under `screen` stays there. */
  zoomAt(screen: Point, factor: number): void {
    // Must be read before the zoom changes. From zoom 1 and pan 0, doubling at x = 100 gives pan
    // -100, and board point 100 still falls on 100.
    const { x, y } = this.screenToCanvas(screen);
    this.zoom = within(this.zoom * factor, LEAST_ZOOM, MOST_ZOOM);
    this.pan = { x: screen.x - x * this.zoom, y: screen.y - y * this.zoom };
  }

  /** Brings everything into view, and nothing larger than it is. */
  show(rects: readonly Rectangle[], room: { width: number; height: number }): void {
    // Without rectangles the minimum would be Infinity and spoil the pan.
    if (rects.length === 0) return;
    const left = Math.min(...rects.map(({ x }) => x));
    const top = Math.min(...rects.map(({ y }) => y));
    const width = Math.max(...rects.map((rect) => rect.x + rect.width)) - left;
    const height = Math.max(...rects.map((rect) => rect.y + rect.height)) - top;
    const fit = Math.min((room.width - 2 * MARGIN) / width, (room.height - 2 * MARGIN) / height);
    // Content 1000 wide in a room of 580 gets (580 - 80) / 1000 = 0.5, if the height allows it.
    this.zoom = within(fit, LEAST_ZOOM, 1);
    this.pan = {
      x: (room.width - width * this.zoom) / 2 - left * this.zoom,
      y: (room.height - height * this.zoom) / 2 - top * this.zoom,
    };
  }
}
