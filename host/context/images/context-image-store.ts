import { createHash } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Sharp } from "sharp";
import type { ToolCallResultImage } from "../../../shared/agent/tool-records.ts";
import { loadImageLibrary } from "../../core/image-library.ts";
import { writeFileAtomic } from "../../core/storage/atomic-file.ts";
import { readCheckedFile } from "../../core/storage/real-file.ts";

/** Both sides of a stored image fit into this many pixels. */
export const MAX_DIMENSION = 2048;
/** A larger PNG becomes a JPEG. */
export const MAX_PNG_BYTES = 3.5 * 1024 * 1024;

type StoredImage = Pick<ToolCallResultImage, "blobId" | "mimeType">;

/** The images that histories refer to, in a form that every model reads; each lies there once, under its digest. */
export class ContextImageStore {
  readonly #root: string;

  constructor(root: string) {
    this.#root = root;
  }

  /** Fails when the file can't be read or is no whole image. */
  async storeFile(path: string, label?: string): Promise<ToolCallResultImage> {
    const bytes = await readCheckedFile(path);
    const sharp = await loadImageLibrary();
    const image = sharp(bytes, { failOn: "error" })
      .autoOrient()
      .resize({ width: MAX_DIMENSION, height: MAX_DIMENSION, fit: "inside", withoutEnlargement: true });
    const { mimeType, data, info } = await encode(image);
    const blobId = createHash("sha256").update(data).digest("hex");
    const target = this.blobPath(blobId, mimeType);
    if (!existsSync(target)) await writeFileAtomic(target, data);
    return { blobId, mimeType, width: info.width, height: info.height, ...(label ? { label } : {}) };
  }

  /** Null when the file is gone. */
  readDataUrl({ blobId, mimeType }: StoredImage): string | null {
    const path = this.blobPath(blobId, mimeType);
    return existsSync(path) ? `data:${mimeType};base64,${readFileSync(path, "base64")}` : null;
  }

  blobPath(blobId: string, mimeType: string): string {
    return join(this.#root, `${blobId}.${mimeType === "image/png" ? "png" : "jpg"}`);
  }
}

async function encode(image: Sharp) {
  const png = await image.clone().png().toBuffer({ resolveWithObject: true });
  if (png.data.length <= MAX_PNG_BYTES) return { mimeType: "image/png" as const, ...png };
  const jpeg = image.flatten({ background: "#ffffff" }).jpeg({ quality: 85 });
  return { mimeType: "image/jpeg" as const, ...(await jpeg.toBuffer({ resolveWithObject: true })) };
}
