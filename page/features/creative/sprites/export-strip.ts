import { createSurface } from "../pictures/surface.ts";
import { activeFrameNumbers, frameCanvas, frameSize } from "./frames.ts";
import type { PreviewState } from "./sheet-preview.ts";

/** The frames that are on, side by side. */
export function exportFrameStrip({ image, activeFrames, background }: PreviewState): string {
  const frames = activeFrameNumbers(activeFrames);
  const size = frameSize(image);
  const { surface, context } = createSurface(size.width * frames.length, size.height);
  frames.forEach((frame, place) => {
    context.drawImage(frameCanvas(image, frame, size, background).surface, place * size.width, 0);
  });
  return surface.toDataURL("image/png");
}
