// Turns a picture into a small JPEG before it is sent as a reference. It runs in a worker: a page encodes pictures only
// when it has nothing else to do, which can take seconds.

const INITIAL_MAX_EDGE = 2048;
const MIN_MAX_EDGE = 1024;
const DOWNSCALE_FACTOR = 0.75;
const QUALITY_STEPS = [0.88, 0.75, 0.65];
const PROMPT_CORVANTA_REFERENCE_PER_IMAGE_BYTE_CAP = 2 * 1024 * 1024;
const PROMPT_CORVANTA_REFERENCE_JPEG_MATTE_COLOR = "#ffffff";

export interface CompressionAttempt {
  maxEdge: number;
  quality: number;
}

interface Size {
  width: number;
  height: number;
}

export interface CompressedImage extends Size {
  blob: Blob;
  quality: number;
}

/** The page can't decode or draw pictures at all, which says nothing about the one that was given. */
export class PromptCorvantaCompressionEnvironmentUnavailableError extends Error {
  override name = "PromptCorvantaCompressionEnvironmentUnavailableError";
}

export const isPromptCorvantaCompressionEnvironmentUnavailable = (error: unknown): boolean =>
  error instanceof PromptCorvantaCompressionEnvironmentUnavailableError;

export async function compressPicture(picture: Blob): Promise<CompressedImage> {
  const bitmap = await loadPromptCorvantaImageBitmap(picture);
  try {
    return await compressPromptCorvantaReferenceImageSource(bitmap, bitmap.width, bitmap.height);
  } finally {
    bitmap.close();
  }
}

/** Returns the first attempt that fits the cap, or the smallest one if none does. */
export async function compressPromptCorvantaReferenceImageSource(
  source: CanvasImageSource,
  naturalWidth: number,
  naturalHeight: number,
  {
    perImageCap = PROMPT_CORVANTA_REFERENCE_PER_IMAGE_BYTE_CAP,
    attempts = promptCorvantaCompressionAttempts(),
  }: { perImageCap?: number; attempts?: readonly CompressionAttempt[] } = {},
): Promise<CompressedImage> {
  let latest: CompressedImage | undefined;
  let canvas: OffscreenCanvas | undefined;
  for (const { maxEdge, quality } of attempts) {
    const size = computePromptCorvantaResizeDimensions(naturalWidth, naturalHeight, maxEdge);
    // Scaling a large picture down takes longer than encoding the small one.
    if (canvas?.width !== size.width || canvas.height !== size.height) canvas = draw(source, size);
    const blob = await canvas.convertToBlob({ type: "image/jpeg", quality }).catch(() => null);
    if (!blob) continue;
    latest = { blob, ...size, quality };
    if (blob.size <= perImageCap) break;
  }
  if (!latest) throw new Error("Prompt Corvanta reference compression failed to encode any candidate.");
  return latest;
}

export function promptCorvantaCompressionAttempts(
  initialMaxEdge = INITIAL_MAX_EDGE,
  minMaxEdge = MIN_MAX_EDGE,
): CompressionAttempt[] {
  const attempts: CompressionAttempt[] = [];
  for (let edge = initialMaxEdge; ; edge = Math.max(minMaxEdge, edge * DOWNSCALE_FACTOR)) {
    attempts.push(...QUALITY_STEPS.map((quality) => ({ maxEdge: Math.round(edge), quality })));
    if (edge <= minMaxEdge) return attempts;
  }
}

/** Never enlarges, and leaves no side without a pixel. */
export function computePromptCorvantaResizeDimensions(width: number, height: number, maxEdge: number): Size {
  const longer = Math.max(width, height);
  const scale = width > 0 && height > 0 && longer > maxEdge ? maxEdge / longer : 1;
  const sideOf = (length: number) => Math.max(1, Math.round(length * scale));
  return { width: sideOf(width), height: sideOf(height) };
}

/** The picture is turned upright, as its camera data says. */
export async function loadPromptCorvantaImageBitmap(file: Blob): Promise<ImageBitmap> {
  if (typeof createImageBitmap !== "function")
    throw new PromptCorvantaCompressionEnvironmentUnavailableError("Pictures can't be decoded here.");
  return createImageBitmap(file);
}

function draw(source: CanvasImageSource, { width, height }: Size): OffscreenCanvas {
  const canvas = typeof OffscreenCanvas === "function" ? new OffscreenCanvas(width, height) : undefined;
  const context = canvas?.getContext("2d");
  if (!canvas || !context)
    throw new PromptCorvantaCompressionEnvironmentUnavailableError("Pictures can't be drawn here.");
  context.imageSmoothingQuality = "high";
  context.fillStyle = PROMPT_CORVANTA_REFERENCE_JPEG_MATTE_COLOR;
  context.fillRect(0, 0, width, height);
  context.drawImage(source, 0, 0, width, height);
  return canvas;
}
