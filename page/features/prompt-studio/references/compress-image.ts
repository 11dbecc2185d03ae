// Turns a picture into a small JPEG before it is sent as a reference.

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

export interface LoadedImage extends Size {
  source: CanvasImageSource;
  /** Only a decoded bitmap has to be released. */
  close?(): void;
}

/** The page can't decode or draw pictures at all, which says nothing about the one that was given. */
export class PromptCorvantaCompressionEnvironmentUnavailableError extends Error {
  override name = "PromptCorvantaCompressionEnvironmentUnavailableError";
}

export const isPromptCorvantaCompressionEnvironmentUnavailable = (error: unknown): boolean =>
  error instanceof PromptCorvantaCompressionEnvironmentUnavailableError;

export async function compressPromptCorvantaReferenceFile(file: Blob): Promise<CompressedImage> {
  const { source, width, height, close } = await loadPromptCorvantaImageBitmap(file);
  try {
    return await compressPromptCorvantaReferenceImageSource(source, width, height);
  } finally {
    close?.();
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
  let canvas: HTMLCanvasElement | undefined;
  for (const { maxEdge, quality } of attempts) {
    const size = computePromptCorvantaResizeDimensions(naturalWidth, naturalHeight, maxEdge);
    // Scaling a large picture down takes longer than encoding the small one.
    if (canvas?.width !== size.width || canvas.height !== size.height) canvas = draw(source, size);
    const blob = await encode(canvas, quality);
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
export async function loadPromptCorvantaImageBitmap(file: Blob): Promise<LoadedImage> {
  if (typeof createImageBitmap === "function") {
    const bitmap = await createImageBitmap(file);
    return { source: bitmap, width: bitmap.width, height: bitmap.height, close: () => bitmap.close() };
  }
  if (typeof Image !== "function" || typeof URL.createObjectURL !== "function")
    throw new PromptCorvantaCompressionEnvironmentUnavailableError("This page can't decode pictures.");
  const address = URL.createObjectURL(file);
  try {
    const image = await loadImage(address);
    return { source: image, width: image.naturalWidth, height: image.naturalHeight };
  } finally {
    URL.revokeObjectURL(address);
  }
}

/** Rejects if the address holds no picture. Decoding it here keeps that off the page's own thread. */
export async function loadImage(address: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.src = address;
  await image.decode().catch((cause: unknown) => {
    throw new Error("Failed to load reference image.", { cause });
  });
  return image;
}

function draw(source: CanvasImageSource, { width, height }: Size): HTMLCanvasElement {
  const canvas = Object.assign(document.createElement("canvas"), { width, height });
  const context = canvas.getContext("2d");
  if (!context) throw new PromptCorvantaCompressionEnvironmentUnavailableError("This page can't draw pictures.");
  context.imageSmoothingQuality = "high";
  context.fillStyle = PROMPT_CORVANTA_REFERENCE_JPEG_MATTE_COLOR;
  context.fillRect(0, 0, width, height);
  context.drawImage(source, 0, 0, width, height);
  return canvas;
}

const encode = (canvas: HTMLCanvasElement, quality: number): Promise<Blob | null> =>
  new Promise((resolve) => canvas.toBlob(resolve, "image/jpeg", quality));
