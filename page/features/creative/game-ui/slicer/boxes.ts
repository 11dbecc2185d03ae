import type { Rectangle } from "../raster/rectangle.ts";

/** One part of the picture that is to be cut out. A later box lies above an earlier one. */
export interface SlicerBox extends Rectangle {
  id: string;
  name: string;
  selected: boolean;
}

const newId = () => `slice-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 7).padEnd(5, "0")}`;

/** A box can get lost when it has no size, so it has at least a pixel. */
export const visibleSize = ({ x, y, width, height }: Rectangle): Rectangle => ({
  x,
  y,
  width: Math.max(1, width),
  height: Math.max(1, height),
});

/** A new box is the one that is selected. */
export const newBox = (name: string, rect: Rectangle): SlicerBox => ({ ...rect, id: newId(), name, selected: true });
