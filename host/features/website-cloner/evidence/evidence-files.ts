// Which files of a generated project are evidence. They are the only binary files that a project may hold.
import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import { isTextFile, pathOfFile, projectPathKey } from "../project/path-key.ts";

export const MOST_ASSET_BYTES = 5 * 1024 * 1024;
const MOST_SCREENSHOT_BYTES = 50 * 1024 * 1024;

const PNG_SIGNATURE = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);

/**
 * Fewer than eight bytes give a shorter slice, which is unequal, so empty content is simply no
 * PNG.
 */
export const isPng = (bytes: Buffer): boolean => bytes.subarray(0, 8).equals(PNG_SIGNATURE);

/**
 * The patterns expect backslashes between folders and are tied to the end of the path, so the
 * project may lie in any folder.
 */
const liesIn = (file: GeneratedFile, folder: RegExp) => folder.test(projectPathKey(file.destinationDirectory));

function isWebsiteClonerScreenshotEvidenceFile(file: GeneratedFile): boolean {
  const isWholePage =
    liesIn(file, /docs\\design-references$/) && /^(?:desktop|tablet|mobile)-full\.png$/i.test(file.filename);
  // The name must begin with a letter or digit, so "hero.png" fits and "-hero.png" does not.
  const isSection = liesIn(file, /docs\\design-references\\sections$/) && /^[a-z\d][\w.-]*\.png$/i.test(file.filename);
  return !isTextFile(file) && (isWholePage || isSection);
}

function isWebsiteClonerLocalAssetEvidenceFile(file: GeneratedFile): boolean {
  const isAsset = /\.(?:png|jpe?g|webp|gif|svg|avif|ico|mp4|webm|mov|woff2?|ttf|otf|eot)$/i.test(file.filename);
  return !isTextFile(file) && isAsset && liesIn(file, /public\\(?:images|videos|fonts|seo)$/);
}

/**
 * A specification is text, so it counts as evidence without passing through the decoder below.
 */
export function isWebsiteClonerComponentSpecEvidenceFile(file: GeneratedFile): boolean {
  return isTextFile(file) && liesIn(file, /docs\\research\\components$/) && /\.spec\.md$/i.test(file.filename);
}

/**
 * Folder and name decide the kind, and the kind decides the checks. A screenshot must be a PNG,
 * while an asset is checked for its size alone. Decoding base64 doesn't throw on bad input, so
 * "AAAA" becomes three zero bytes and is refused by the signature check.
 */
export function decodeWebsiteClonerBinaryEvidence(file: GeneratedFile): Buffer {
  const bytes = Buffer.from(file.content, "base64");
  const { filename } = file;
  if (isWebsiteClonerScreenshotEvidenceFile(file)) {
    if (bytes.length > MOST_SCREENSHOT_BYTES) throw new Error(`Screenshot evidence is too large: ${filename}`);
    if (!isPng(bytes)) throw new Error(`Screenshot evidence is not a PNG file: ${filename}`);
  } else if (isWebsiteClonerLocalAssetEvidenceFile(file)) {
    // Exactly 5 MiB still passes; one byte more is refused.
    if (bytes.length > MOST_ASSET_BYTES) throw new Error(`Website Cloner local asset is too large: ${filename}`);
    if (bytes.length === 0) throw new Error(`Website Cloner local asset is empty: ${filename}`);
  } else {
    throw new Error(`Unsupported binary generated file: ${pathOfFile(file)}`);
  }
  return bytes;
}
