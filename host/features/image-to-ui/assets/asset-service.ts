// Makes the pictures that the engine asks for while it writes a page.
import { createHash } from "node:crypto";
import { lstatSync, mkdirSync } from "node:fs";
import { readFile, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { ResizeOptions, WebpOptions } from "sharp";
import { velmoraSite } from "../../../../shared/account/sites.ts";
import type { ImageToUiAssetEvidence } from "../../../../shared/image-to-ui/documents.ts";
import { loadImageLibrary } from "../../../core/image-library.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { waitForAbortableProvider } from "../../../core/wait-for-abortable-provider.ts";
import { ImageToUiError } from "../failure.ts";
import type { ImageToUiAccount, ImageToUiCredential } from "../models/runtime-port.ts";
import { isAssetRole } from "../projects/document-rules.ts";
import { checkImageToUiPath } from "../projects/path-guard.ts";
import type {
  ImageToUiAssetHandler,
  ImageToUiAssetRequest,
  ImageToUiDiagnosticSink,
  ImageToUiRunRequest,
} from "../run-request.ts";
import { ASSET_MODEL, type ImageToUiImageGenerator, PictureRefusedError } from "./generate-image.ts";
import type { PaidPictures } from "./paid-pictures.ts";
import { MOST_PIXELS } from "./picture-limits.ts";
import { untilSent } from "./until-sent.ts";

/**
 * A reference may have exactly this size; readReference refuses a larger one before reading it.
 */
const mostReferenceBytes = 8 * 1024 * 1024;
const mostBytes = 1024 * 1024;
/**
 * A lossy picture above this size gets a second pass in encode, while one that ends above
 * mostBytes fails.
 */
const comfortableBytes = 500 * 1024;

export interface AssetServiceOptions {
  job: Pick<ImageToUiRunRequest, "workspace" | "keptFolder" | "media" | "onStage" | "onAsset">;
  /** Read when the job began: pictures are billed to that account, or not made. */
  credential: ImageToUiCredential | null;
  account: Pick<ImageToUiAccount, "readCredential">;
  images: Pick<ImageToUiImageGenerator, "generate">;
  pictures: PaidPictures;
  /** How many pictures the user has agreed to pay for. */
  budget: number;
  assetStarted(role: string): void;
  diagnostic: ImageToUiDiagnosticSink;
}

/**
 * The returned handler hands an asset to make, which checks it, takes the bytes from its reference
 * or from generate, writes the WebP under assets/ and returns the evidence. Calls of one handler
 * share the count in ordered, so a handler belongs to one job.
 */
export function createAssetService(options: AssetServiceOptions): ImageToUiAssetHandler {
  const { job, credential, account, images, pictures, assetStarted, diagnostic } = options;
  const keptFolder = job.keptFolder ?? job.workspace;
  let ordered = 0;

  async function make(asset: ImageToUiAssetRequest, signal: AbortSignal): Promise<ImageToUiAssetEvidence> {
    const { assetId, role, textBearing } = asset;
    if (signal.aborted) throw new ImageToUiError("cancelled");
    // The finished project could not be stored with another role, and by then the picture would be paid for.
    if (!isAssetRole(role) || assetId !== assetId.toLowerCase()) throw invalid("Invalid asset");
    const reference = await readReference(job.workspace, asset);
    // Where the user gave media, a picture has to follow them. Text is always cropped from the
    // reference and never drawn, so it needs one even without media.
    if (!reference && (job.media.length > 0 || textBearing)) throw invalid("The asset needs a reference");
    const startedAt = Date.now();
    const referenceUsed = reference !== undefined;
    job.onStage?.("asset_generation");
    diagnostic({ phase: "asset_started", role, assetId, referenceUsed, imageGenerationInvoked: false });
    // A text-bearing asset is only encoded again: it costs nothing and doesn't touch the budget.
    // For the others generate is handed over as a callback, and an order counts only when that
    // callback runs.
    const made =
      textBearing && reference
        ? encode(reference, true)
        : pictures.obtain(join(keptFolder, `${assetId}.webp`), () => generate(asset, reference, signal));
    // After an abort the error may be any that the interrupted work threw, so the signal and not
    // the error decides that this was a cancel.
    const webp = await waitForAbortableProvider(made, signal).catch((error) => {
      throw signal.aborted ? new ImageToUiError("cancelled") : error;
    });
    // The abort may also come just as the picture is done. Checking here keeps a cancelled job
    // from writing it into the workspace.
    if (signal.aborted) throw new ImageToUiError("cancelled");

    const relativePath = `assets/${assetId}.webp`;
    const path = join(job.workspace, relativePath);
    checkImageToUiPath(job.workspace, path);
    mkdirSync(dirname(path), { recursive: true });
    // The flag "wx" makes a second write of the same asset fail, so a file whose digest has been
    // reported is not overwritten here.
    await writeFile(path, webp, { flag: "wx", mode: 0o600 });
    // Size and digest are those of the bytes just written. inlineImageToUiAssets compares both
    // with the file before it puts the picture into a page.
    const evidence: ImageToUiAssetEvidence = {
      assetId,
      role,
      mimeType: "image/webp",
      relativePath,
      sha256: createHash("sha256").update(webp).digest("hex"),
      sizeBytes: webp.length,
      method: textBearing ? "reference_crop" : "image_generation",
      referenceUsed,
    };
    job.onAsset?.(evidence);
    const elapsedMs = Date.now() - startedAt;
    diagnostic({ phase: "asset_completed", ...evidence, elapsedMs, imageGenerationInvoked: !textBearing });
    return evidence;
  }

  async function generate(
    { assetId, role, description }: ImageToUiAssetRequest,
    reference: Buffer | undefined,
    signal: AbortSignal,
  ): Promise<Buffer> {
    // Counted before the first await, so that orders running side by side can't both take the last
    // place. A failed order keeps its place: with a budget of 2, the third call throws even if the
    // first one failed.
    ordered += 1;
    if (ordered > options.budget) throw new ImageToUiError("generation_failed", "The job asks for too many pictures");
    if (credential) await requireSameAccount(credential);
    const referenceUsed = reference !== undefined;
    const untilThen = untilSent(signal);
    const order = {
      prompt: assetPrompt(role, description, referenceUsed),
      signal: untilThen.signal,
      preapproved: true,
      ...(credential && { expectedCredential: credential }),
      ...(reference && { reference: { data: reference.toString("base64"), mimeType: "image/png" } }),
      // The generator calls this right before it sends the request, and swallows what it throws.
      // Therefore sent() comes first: a failure in assetStarted or the diagnostic can't skip it.
      onRequestStarted() {
        untilThen.sent();
        assetStarted(role);
        diagnostic({
          phase: "asset_generation",
          role,
          assetId,
          model: ASSET_MODEL,
          referenceUsed,
          imageGenerationInvoked: true,
        });
      },
    };
    // Only a final refusal leaves the empty marker beside the kept pictures. Other errors pass
    // through without one, and the caller gets the error in both cases.
    const picture = await images.generate(order).catch(async (error) => {
      // The next try does without it.
      if (error instanceof PictureRefusedError) await writeFileAtomic(join(keptFolder, `${assetId}.refused`), "");
      throw error;
    });
    if (!picture?.data) throw new ImageToUiError("connection_required", "The gateway made no picture");
    return encode(Buffer.from(picture.data, "base64"), false);
  }

  async function requireSameAccount(began: ImageToUiCredential): Promise<void> {
    // A credential that can't be read becomes null, which has no key and so counts as another
    // account.
    const current = await account.readCredential().catch(() => null);
    const isSame = current?.apiKey === began.apiKey && velmoraSite(current.siteId).id === velmoraSite(began.siteId).id;
    if (!isSame) throw new ImageToUiError("connection_required", "The account has changed");
  }

  return async (asset, signal) => {
    const startedAt = Date.now();
    try {
      return await make(asset, signal);
    } catch (error) {
      const { assetId, role } = asset;
      // Covers failures of the early checks too, for which no "asset_started" was reported. The
      // error itself goes on unchanged.
      diagnostic({ phase: "asset_failed", assetId, role, elapsedMs: Date.now() - startedAt });
      throw error;
    }
  };
}

const invalid = (message: string) => new ImageToUiError("invalid_request", message);

async function readReference(
  workspace: string,
  { assetId, referencePath }: ImageToUiAssetRequest,
): Promise<Buffer | undefined> {
  if (referencePath === undefined) return undefined;
  // The name is derived from the asset's id, so an asset can't point to the reference of another
  // or to some other file in the workspace.
  if (referencePath !== `assets/${assetId}.reference.png`) throw invalid("Invalid reference path");
  const path = join(workspace, referencePath);
  checkImageToUiPath(workspace, path);
  // lstat doesn't follow a symbolic link, so a link is no file here and is refused, as a missing
  // entry is.
  const found = lstatSync(path, { throwIfNoEntry: false });
  if (!found?.isFile() || found.size > mostReferenceBytes) throw invalid("Invalid reference");
  return readFile(path);
}

function assetPrompt(role: string, description: string, hasReference: boolean): string {
  if (!hasReference) {
    return `Create only this ${role} artwork for a web page, to its edges and without a frame. ${description} Natural detail, light and materials. No readable words, logos or UI controls.`;
  }
  return `Recreate only this ${role} artwork using the attached reference crop as visual authority. ${description}. Preserve subjects, proportions, palette, composition and fine detail. Remove UI chrome and text. Do not turn detailed characters into simple geometric or SVG-style cartoons. No readable words or UI controls.`;
}

/** As a WebP that a stored page has room for. A text-bearing one is never made blurry by a second pass. */
async function encode(picture: Buffer, textBearing: boolean): Promise<Buffer> {
  const sharp = await loadImageLibrary();
  // Fits the picture into a square and never enlarges it: with a side of 1536, 2000 × 1000 becomes
  // 1536 × 768, and 800 × 600 stays.
  const within = (side: number, webp: WebpOptions) => {
    const size: ResizeOptions = { width: side, height: side, fit: "inside", withoutEnlargement: true };
    return sharp(picture, { limitInputPixels: MOST_PIXELS }).resize(size).webp(webp).toBuffer();
  };
  const first = await within(1536, { quality: 90, lossless: textBearing });
  // The second pass starts from the source picture again and not from the first WebP, so losses
  // don't add up. A 1024 × 1024 picture keeps its dimensions in both passes and shrinks by the
  // lower quality alone.
  const webp = !textBearing && first.length > comfortableBytes ? await within(1280, { quality: 80 }) : first;
  if (webp.length > mostBytes) throw new ImageToUiError("generation_failed", "The asset is too large");
  return webp;
}
