// A sheet holds 16 frames in 4 rows of 4, read row by row.

export const FRAME_COUNT = 16;
const PER_ROW = 4;

export type Background = "checker" | "transparent" | "light";

/** What lies behind an exported frame on the light background. A checkerboard stands for nothing at all. */
export const PAPER = "#f8fafc";

interface Size {
  width: number;
  height: number;
}

/** An image element that isn't in the page has its own size. */
type Sheet = HTMLImageElement | ImageBitmap;

export const frameSize = ({ width, height }: Sheet): Size => ({ width: width / PER_ROW, height: height / PER_ROW });

/** Draws one frame of the sheet, with its pixels as they are. */
export function drawFrame(
  context: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D,
  sheet: Sheet,
  frame: number,
  at: Size & { x: number; y: number },
): void {
  const { width, height } = frameSize(sheet);
  const [x, y] = [(frame % PER_ROW) * width, Math.floor(frame / PER_ROW) * height];
  context.imageSmoothingEnabled = false;
  context.drawImage(sheet, x, y, width, height, at.x, at.y, at.width, at.height);
}

/** One frame for a file, in whole pixels: a fraction would blur the frames that follow it in a strip. */
export function frameCanvas(sheet: Sheet, frame: number, background: Background) {
  const whole = frameSize(sheet);
  const size = { width: Math.max(1, Math.floor(whole.width)), height: Math.max(1, Math.floor(whole.height)) };
  const surface = new OffscreenCanvas(size.width, size.height);
  const context = surface.getContext("2d", { willReadFrequently: true })!;
  if (background === "light") {
    context.fillStyle = PAPER;
    context.fillRect(0, 0, size.width, size.height);
  }
  drawFrame(context, sheet, frame, { x: 0, y: 0, ...size });
  return { surface, context };
}

/** The next frame that is on; after the last one the first. */
export function nextActiveFrame(activeFrames: readonly boolean[], frame: number): number {
  for (let step = 1; step <= activeFrames.length; step++) {
    const next = (frame + step) % activeFrames.length;
    if (activeFrames[next]) return next;
  }
  return frame;
}

/** A loop without frames shows nothing, so the frame that was switched off last stays on. */
export const ensureOneActiveFrame = (activeFrames: readonly boolean[], last: number): boolean[] =>
  activeFrames.some(Boolean) ? [...activeFrames] : activeFrames.map((_, frame) => frame === last);

export const activeFrameNumbers = (activeFrames: readonly boolean[]): number[] =>
  activeFrames.flatMap((isActive, frame) => (isActive ? frame : []));
