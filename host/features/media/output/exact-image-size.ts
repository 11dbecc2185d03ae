// A generated picture counts as a result only as a PNG of exactly the ordered size.
import { readFile } from "node:fs/promises";
import {
  type ImageAspectRatio,
  type ImageResolution,
  promptCorvantaImageTargetPixels,
} from "../../../../shared/media/image-sizes.ts";
import { loadImageLibrary } from "../../../core/image-library.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";

type OrderedSize = [aspectRatio: ImageAspectRatio, tier?: ImageResolution, model?: string];

export async function assertPromptCorvanta4KMetadata(imagePath: string, ...ordered: OrderedSize): Promise<void> {
  const target = promptCorvantaImageTargetPixels(...ordered);
  const { format, width, height } = await (await openImage(imagePath)).metadata();
  if (format === "png" && width === target.width && height === target.height) return;
  const actual = `${format ?? "unknown"} ${width ?? "unknown"}x${height ?? "unknown"}`;
  // The page knows this failure by the words "4K validation".
  throw new Error(
    `Prompt Corvanta 4K validation failed: expected PNG ${target.width}x${target.height}, got ${actual}.`,
  );
}

/** Shrinks and crops the file to the ordered size. One that is too small fails and stays as it is. */
export async function normalizePromptCorvanta4KOutput(imagePath: string, ...ordered: OrderedSize): Promise<void> {
  const target = promptCorvantaImageTargetPixels(...ordered);
  const image = await openImage(imagePath);
  const { format, width, height } = await image.metadata();
  const hasTargetSize = width === target.width && height === target.height;
  if (hasTargetSize && format === "png") return;

  if (width >= target.width && height >= target.height) {
    if (!hasTargetSize) {
      image.resize({ ...target, fit: "cover", position: "centre", kernel: "lanczos3", withoutEnlargement: true });
    }
    await writeFileAtomic(imagePath, await image.png().toBuffer());
  }
  await assertPromptCorvanta4KMetadata(imagePath, ...ordered);
}

/** From its bytes: the library remembers files by their names, and this one is rewritten. */
async function openImage(path: string) {
  const sharp = await loadImageLibrary();
  return sharp(await readFile(path), { failOn: "error" });
}
