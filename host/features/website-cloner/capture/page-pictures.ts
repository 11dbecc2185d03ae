// The picture of a whole page, and the sections that are cut from it.
import type { PageArea, PagePicture } from "../../../../shared/system/hidden-pages.ts";
import { loadImageLibrary } from "../../../core/image-library.ts";

/** The browser draws no picture that is higher than 16,384 pixels. */
const STRIP_HEIGHT = 16_000;
const MOST_PAGE_HEIGHT = 8 * STRIP_HEIGHT;
const MOST_CROP_HEIGHT = 2_400;

export interface WholePage {
  png: Uint8Array;
  /** Of the picture against the page; below 1 for a very tall page. */
  scale: number;
  isTruncated: boolean;
}

export const base64Of = (bytes: Uint8Array): string => Buffer.from(bytes).toString("base64");

/** A tall page is captured in strips and scaled down, so that its end isn't lost. */
export async function captureWholePage(
  capture: (area: PageArea) => Promise<PagePicture>,
  width: number,
  pageHeight: number,
): Promise<WholePage> {
  const height = Math.min(pageHeight, MOST_PAGE_HEIGHT);
  const stripAt = (y: number) => capture({ x: 0, y, width, height: Math.min(STRIP_HEIGHT, height - y) });
  if (height <= STRIP_HEIGHT) return { png: (await stripAt(0)).png, scale: 1, isTruncated: false };

  const sharp = await loadImageLibrary();
  // The quality gate takes no screenshot that is narrower than 64 pixels.
  const scale = Math.max(STRIP_HEIGHT / height, 64 / width);
  const scaled = (length: number) => Math.max(1, Math.round(length * scale));
  const rows: Buffer[] = [];
  for (let y = 0; y < height; y += STRIP_HEIGHT) {
    const strip = await stripAt(y);
    const small = sharp(strip.png).resize(scaled(width), scaled(strip.height), { fit: "fill" });
    rows.push(await small.removeAlpha().raw().toBuffer());
  }
  const pixels = Buffer.concat(rows);
  const raw = { width: scaled(width), height: pixels.length / scaled(width) / 3, channels: 3 } as const;
  return { png: await sharp(pixels, { raw }).png().toBuffer(), scale, isTruncated: pageHeight > height };
}

/** One PNG in Base64 for each section; none for a section outside the picture. */
export async function cropSections(
  { png, scale }: WholePage,
  sections: readonly { top: number; height: number }[],
): Promise<(string | undefined)[]> {
  const sharp = await loadImageLibrary();
  const { data, info } = await sharp(png).raw().toBuffer({ resolveWithObject: true });
  const { width, channels } = info;
  const crops = sections.map(async (section) => {
    const top = Math.max(0, Math.round(section.top * scale));
    const height = Math.min(Math.ceil(section.height * scale), MOST_CROP_HEIGHT, info.height - top);
    if (height < 1) return undefined;
    const rows = data.subarray(top * width * channels, (top + height) * width * channels);
    return base64Of(await sharp(rows, { raw: { width, height, channels } }).png().toBuffer());
  });
  return Promise.all(crops);
}
