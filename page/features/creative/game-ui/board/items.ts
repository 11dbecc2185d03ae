import { isPointInside, type Point, type Rectangle } from "../raster/rectangle.ts";

/** One picture on the board. */
export interface WorkbenchItem {
  id: string;
  /** Also the stem of its file's name. */
  name: string;
  source: "slice" | "transparent" | "svg" | "crop";
  /** Its top left corner, in units of the board. */
  x: number;
  y: number;
  /** Of the picture, in pixels: they never change. */
  width: number;
  height: number;
  scaleX: number;
  scaleY: number;
  dataUrl?: string;
  svgData?: string;
  downloadExtension: "png" | "svg";
  /** Items with a larger number lie above the others. */
  z: number;
}

export const createWorkbenchItemId = (): string => `board-${crypto.randomUUID()}`;

export const itemRect = ({ x, y, width, height, scaleX, scaleY }: WorkbenchItem): Rectangle => ({
  x,
  y,
  width: width * scaleX,
  height: height * scaleY,
});

export const sortItems = (items: readonly WorkbenchItem[]): WorkbenchItem[] => items.toSorted((a, b) => a.z - b.z);

export const nextZ = (items: readonly WorkbenchItem[]): number =>
  items.reduce((most, { z }) => Math.max(most, z), 0) + 1;

export const hitItem = (items: readonly WorkbenchItem[], point: Point): WorkbenchItem | undefined =>
  items.findLast((item) => isPointInside(point, itemRect(item)));

/** The address of an item's picture; an SVG text becomes one of its own. */
export function getItemSrc({ dataUrl, svgData }: WorkbenchItem): string | undefined {
  return svgData ? `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svgData)}` : dataUrl;
}

type IsChosen = (item: WorkbenchItem) => boolean;

export const sendToTop = (items: readonly WorkbenchItem[], isChosen: IsChosen): WorkbenchItem[] =>
  numbered([...items.filter((item) => !isChosen(item)), ...items.filter(isChosen)]);

export const sendToBottom = (items: readonly WorkbenchItem[], isChosen: IsChosen): WorkbenchItem[] =>
  numbered([...items.filter(isChosen), ...items.filter((item) => !isChosen(item))]);

const numbered = (items: readonly WorkbenchItem[]) => items.map((item, index) => ({ ...item, z: index + 1 }));

export function duplicated(items: readonly WorkbenchItem[], isChosen: IsChosen): WorkbenchItem[] {
  const z = nextZ(items);
  return items.filter(isChosen).map((item, index) => ({
    ...item,
    id: createWorkbenchItemId(),
    name: `${item.name}-copy`,
    x: item.x + 24 + 8 * index,
    y: item.y + 24 + 8 * index,
    z: z + index,
  }));
}
