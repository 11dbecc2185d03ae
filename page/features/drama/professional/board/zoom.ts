const LEAST = 0.4;
const MOST = 2;
const STEP = 0.1;

const within = (zoom: number) => Math.min(MOST, Math.max(LEAST, zoom));

/** The next step in or out. Steps are even, whatever a fit or the wheel has left. */
export const zoomStep = (zoom: number, direction: 1 | -1): number =>
  within((Math.round(zoom / STEP) + direction) / (1 / STEP));

export const zoomedBy = (zoom: number, factor: number): number => within(zoom * factor);

/** Shows the whole width, and nothing larger than it is. */
export const fittingZoom = (viewportWidth: number, stageWidth: number): number =>
  Math.min(1, Math.max(LEAST, (viewportWidth - 24) / stageWidth));
