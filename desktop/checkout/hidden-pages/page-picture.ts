/*
 * Reads a picture's size straight from its PNG header, and decodes the pixels, as blue, green, red
 * and alpha, only when `bitmap` is called.
 */
import type { PagePicture } from "../../../shared/system/hidden-pages.ts";

export function pictureOf(png: Buffer): PagePicture {
  return {
    png,
    // The header chunk has a fixed place.
    width: png.readUInt32BE(16),
    height: png.readUInt32BE(20),
    async bitmap() {
      const { default: sharp } = await import("sharp");
      const blueForRed = sharp(png).recomb([
        [0, 0, 1],
        [0, 1, 0],
        [1, 0, 0],
      ]);
      return blueForRed.ensureAlpha().raw().toBuffer();
    },
  };
}
