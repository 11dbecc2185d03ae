/** A drawing surface of its own, which never enters the page. */
export function createSurface(width: number, height: number, settings?: CanvasRenderingContext2DSettings) {
  const surface = Object.assign(document.createElement("canvas"), { width, height });
  const context = surface.getContext("2d", settings);
  if (!context) throw new Error("canvas context unavailable");
  return { surface, context };
}
