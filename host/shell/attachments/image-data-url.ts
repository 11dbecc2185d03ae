import { readFile, stat } from "node:fs/promises";
import { extname } from "node:path";
import { imageDataUrl, imageTypeOf } from "../../providers/structured/image-types.ts";
import { IMAGE_EXTENSIONS } from "../file-types.ts";

const MAX_IMAGE_BYTES = 50 * 1024 * 1024;

/** A picture as a data URL. Name and content must both be a picture's, so that the page can read nothing else this way. */
export async function readImageDataUrl(path: string): Promise<string> {
  if (!IMAGE_EXTENSIONS.has(extname(path).toLowerCase())) throw new Error("The file is not an image.");
  const status = await stat(path);
  if (!status.isFile()) throw new Error("The file is not an image.");
  if (status.size > MAX_IMAGE_BYTES) throw new Error("The image is larger than 50 MiB.");
  const bytes = await readFile(path);
  const mimeType = imageTypeOf(bytes) ?? displayOnlyTypeOf(bytes);
  if (!mimeType) throw new Error("The file is not an image.");
  return imageDataUrl(bytes, mimeType);
}

/** The types that a page shows and no model takes. */
function displayOnlyTypeOf(bytes: Buffer): string | undefined {
  const head = bytes.toString("utf8", 0, 4096).trimStart();
  if (head.startsWith("BM")) return "image/bmp";
  return head.startsWith("<") && /<svg[\s>]/.test(head) ? "image/svg+xml" : undefined;
}
