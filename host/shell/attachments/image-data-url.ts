import { readFile, stat } from "node:fs/promises";
import { extname } from "node:path";
import { loadImageLibrary } from "../../core/image-library.ts";
import { imageDataUrl, imageTypeOf } from "../../providers/structured/image-types.ts";
import { IMAGE_EXTENSIONS } from "../file-types.ts";

const MAX_IMAGE_BYTES = 50 * 1024 * 1024;

const THUMBNAIL_EDGE = 192;
/** Fills a large window. */
const LARGEST_EDGE = 2048;

/** A picture as a data URL. Name and content must both be a picture's, so that the page can read nothing else this way. */
export async function readImageDataUrl(path: string): Promise<string> {
  const { bytes, mimeType } = await readImage(path);
  return imageDataUrl(bytes, mimeType);
}

/** The same, but small: a generated picture has up to 20 MB. Without `edge` it fits a list's row. */
export async function readImageThumbnail(path: string, edge = THUMBNAIL_EDGE): Promise<string> {
  const { bytes, mimeType, isPhoto } = await readImage(path);
  if (!isPhoto) return imageDataUrl(bytes, mimeType);
  const openImage = await loadImageLibrary();
  const longest = Math.max(1, Math.min(Math.round(edge), LARGEST_EDGE));
  const size = { width: longest, height: longest, fit: "inside", withoutEnlargement: true } as const;
  return imageDataUrl(await openImage(bytes).rotate().resize(size).webp().toBuffer(), "image/webp");
}

async function readImage(path: string): Promise<{ bytes: Buffer; mimeType: string; isPhoto: boolean }> {
  if (!IMAGE_EXTENSIONS.has(extname(path).toLowerCase())) throw new Error("The file is not an image.");
  const status = await stat(path);
  if (!status.isFile()) throw new Error("The file is not an image.");
  if (status.size > MAX_IMAGE_BYTES) throw new Error("The image is larger than 50 MiB.");
  const bytes = await readFile(path);
  const photoType = imageTypeOf(bytes);
  const mimeType = photoType ?? displayOnlyTypeOf(bytes);
  if (!mimeType) throw new Error("The file is not an image.");
  return { bytes, mimeType, isPhoto: photoType !== undefined };
}

/** The types that a page shows and no model takes. */
function displayOnlyTypeOf(bytes: Buffer): string | undefined {
  const head = bytes.toString("utf8", 0, 4096).trimStart();
  if (head.startsWith("BM")) return "image/bmp";
  return head.startsWith("<") && /<svg[\s>]/.test(head) ? "image/svg+xml" : undefined;
}
