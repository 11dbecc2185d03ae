import { existsSync } from "node:fs";
import { readFile, rm } from "node:fs/promises";
import { mediaIdentity, type VelmoraMediaReceipt } from "../../core/records/media-receipt-state.ts";
import type { ImageContent } from "../media/download-image.ts";
import { type InspectedImage, inspectImage } from "../media/inspect-image.ts";
import { MAX_IMAGE_BYTES, type VelmoraImageInput } from "../media/media-input.ts";
import { imageSuffixes } from "../media/signatures.ts";
import type { Generation } from "./generation.ts";
import { decryptLocator, encryptLocator } from "./locator-cipher.ts";
import type { ResultFiles } from "./result-files.ts";

export interface ImageResult extends InspectedImage {
  path: string;
  sizeBytes: number;
  receipt: VelmoraMediaReceipt;
}

/**
 * Paid images that the disk has refused, by identity. The gateway doesn't hand out again what it sent inside its answer,
 * so they wait here until there is room.
 */
export type UnwrittenImages = Map<string, { image: ImageContent; release(): void }>;

export async function runImage(
  generation: Generation,
  input: VelmoraImageInput,
  unwritten: UnwrittenImages,
): Promise<ImageResult> {
  const receipt = generation.latest;
  const finished = finishedImageFile(receipt, generation.files);
  if (finished) return deliver(generation, finished, await readFile(finished));

  const identity = mediaIdentity(receipt.ownerFingerprint, receipt.logicalTaskId);
  const forget = () => {
    unwritten.get(identity)?.release();
    unwritten.delete(identity);
  };
  return generation.guard(async () => {
    const { files } = generation;
    const leftovers = receipt.submission === "intent" ? [] : await files.leftovers();
    const image = unwritten.get(identity)?.image ?? (await salvage(leftovers)) ?? (await obtain(generation, input));
    const { bytes, mimeType } = image;
    const path = files.path(imageSuffixes[mimeType]);
    let inspected: InspectedImage | undefined;
    if (!unwritten.has(identity)) {
      void generation.protect(new Promise<void>((release) => unwritten.set(identity, { image, release })));
    }
    // The bytes reach the disk before they are decoded, which takes long enough for a crash to come in between.
    await files.publish(path, async (file) => {
      await file.writeFile(bytes);
      inspected = await verified(bytes, mimeType).catch((error) => {
        forget();
        throw error;
      });
    });
    forget();
    await Promise.all(leftovers.map((leftover) => rm(leftover, { force: true })));
    return { path, ...inspected!, sizeBytes: bytes.length, receipt: await generation.deliver(path) };
  });
}

/** A file that exists before anything was submitted is not this generation's. */
export function finishedImageFile(receipt: VelmoraMediaReceipt, files: ResultFiles): string | undefined {
  if (receipt.submission === "intent" && receipt.delivery !== "delivered") return undefined;
  const paths = Object.values(imageSuffixes).map((suffix) => receipt.verifiedOutputPath ?? files.path(suffix));
  return paths.find((path) => existsSync(path));
}

async function deliver(generation: Generation, path: string, bytes: Uint8Array): Promise<ImageResult> {
  const image = await verified(bytes);
  return { path, ...image, sizeBytes: bytes.length, receipt: await generation.deliver(path) };
}

async function verified(bytes: Uint8Array, declaredType?: string): Promise<InspectedImage> {
  // Whatever the library says about the bytes, it means that they are no image.
  const image = bytes.length <= MAX_IMAGE_BYTES && (await inspectImage(bytes).catch(() => null));
  if (!image || image.mimeType !== (declaredType ?? image.mimeType)) throw new Error("invalid_image_data");
  return image;
}

/** A temporary file that was written whole before a crash may be the only copy of a paid image. */
async function salvage(leftovers: readonly string[]): Promise<ImageContent | undefined> {
  for (const leftover of leftovers) {
    const bytes = await readFile(leftover);
    const image = await verified(bytes).catch(() => null);
    if (image) return { bytes, mimeType: image.mimeType };
    await rm(leftover, { force: true });
  }
  return undefined;
}

async function obtain(generation: Generation, input: VelmoraImageInput): Promise<ImageContent> {
  const { credential } = generation.context;
  const { locatorCiphertext } = generation.latest;
  if (locatorCiphertext) {
    const provider = await generation.assertOwner();
    return provider.imageContent(decryptLocator(locatorCiphertext, credential));
  }
  const image = await generation.submit((provider) =>
    provider.generateImage(credential, input, {
      async onOutputLocator(locator, support) {
        await generation.patch({
          submission: "submitted",
          support,
          locatorCiphertext: encryptLocator(locator, credential),
        });
        await generation.assertOwner();
      },
    }),
  );
  // The image exists only in memory now: writing it doesn't wait for the receipt to be saved.
  generation.record({ submission: "submitted", support: image.support, billing: image.billing });
  return image;
}
