/** A drawing surface of its own, which never enters the page. */
export function createSurface(width: number, height: number, settings?: CanvasRenderingContext2DSettings) {
  const surface = Object.assign(document.createElement("canvas"), { width, height });
  const context = surface.getContext("2d", settings);
  if (!context) throw new Error("canvas context unavailable");
  return { surface, context };
}

/** Twice as large as it is shown. */
const PREVIEW_EDGE = 144;

/** A small copy for a list, which would otherwise decode every large picture that it shows. */
export function previewOf(picture: HTMLCanvasElement): string {
  const scale = Math.min(1, PREVIEW_EDGE / Math.max(picture.width, picture.height));
  const [width, height] = [picture.width, picture.height].map((side) => Math.max(1, Math.round(side * scale)));
  const { surface, context } = createSurface(width!, height!);
  context.imageSmoothingQuality = "medium";
  context.drawImage(picture, 0, 0, surface.width, surface.height);
  return surface.toDataURL("image/png");
}
