/*
 * Turns a captured PNG or a raw RGBA file into a frame quality by passing its pixels to the same
 * blank check. A PNG that can't be decoded rejects, whereas a raw file of the wrong length is
 * reported as not decodable.
 */
import { readFile } from "node:fs/promises";
import { loadImageLibrary } from "../../../core/image-library.ts";
import { analyzeVideoCorvantaPixels } from "./blank-frame.ts";
import type { FrameQuality } from "./frame-samples.ts";

export async function inspectPngFrame(file: string): Promise<FrameQuality> {
  const [png, sharp] = await Promise.all([readFile(file), loadImageLibrary()]);
  const { data, info } = await sharp(png).ensureAlpha().raw().toBuffer({ resolveWithObject: true });
  return { decodable: true, nonblank: analyzeVideoCorvantaPixels(data, info.width, info.height, info.channels) };
}

/** The file holds four bytes for each pixel, and nothing else. */
export async function inspectRawFrame(file: string, width: number, height: number): Promise<FrameQuality> {
  // A frame of 2 by 2 pixels needs 16 bytes, so a file cut off at 12 isn't decodable.
  const pixels = await readFile(file);
  return {
    decodable: pixels.length === width * height * 4,
    nonblank: analyzeVideoCorvantaPixels(pixels, width, height, 4),
  };
}
