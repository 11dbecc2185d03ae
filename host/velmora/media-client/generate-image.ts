/*
 * Turns one image request into a finished image. The request is sent, the answer is read as a
 * whole and parsed, and then either the bytes in it are returned at once or its address is
 * checked, handed to the caller and downloaded. Failures after the answer arrives become errors
 * marked as submitted, since the generation may already be paid for.
 */
import { openBilling, type VelmoraBilling, type VelmoraSupport } from "../../../shared/account/media-billing.ts";
import { parseLongText } from "../../core/workers/parse-long-text.ts";
import { downloadImage, type ImageContent } from "../media/download-image.ts";
import { checkedImageLocator, ImageDownloadError } from "../media/image-address.ts";
import type { VelmoraImageInput } from "../media/media-input.ts";
import { type GatewayLine, open, readJsonText } from "./exchange.ts";
import { readImageAnswer } from "./image-answer.ts";
import { imageRequest } from "./image-request.ts";
import { VelmoraMediaError } from "./media-error.ts";

export interface GenerateImageOptions {
  /** Is awaited before the download, so that the address of a paid image can be stored first. */
  onOutputLocator?(locator: string, support: VelmoraSupport): Promise<void>;
}

export interface GeneratedImage extends ImageContent {
  model: string;
  support: VelmoraSupport;
  billing: VelmoraBilling;
}

const parser = new URL("./image-answer-worker.ts", import.meta.url);

export async function generateImage(
  line: GatewayLine,
  key: string,
  input: VelmoraImageInput,
  { onOutputLocator }: GenerateImageOptions,
): Promise<GeneratedImage> {
  const { path, body } = imageRequest(input);
  const exchange = await open(line, key, path, body);
  const { status: httpStatus, headers } = exchange.response;
  // Headers can't be cloned to a worker, so they travel as pairs of name and value.
  const answer = await parseLongText(
    { text: await readJsonText(exchange), headers: [...headers] },
    readImageAnswer,
    parser,
  );
  const { support } = answer;
  if ("failure" in answer) throw new VelmoraMediaError(answer.failure, { submitted: true, httpStatus, support });
  const generation = { model: input.model, support, billing: openBilling("unknown", support) };
  // Nothing is left to download here, so onOutputLocator isn't called.
  if ("bytes" in answer) return { ...answer, ...generation };
  try {
    const locator = checkedImageLocator(answer.url, line.imageHost);
    await onOutputLocator?.(locator, support);
    return { ...(await imageContent(line, locator)), ...generation };
  } catch (error) {
    // A rejected onOutputLocator gets the code given here; an error that imageContent has already
    // converted keeps its own and only gains the support ids.
    throw afterSubmission(error, "output_checkpoint_failed", support);
  }
}

export function imageContent(line: GatewayLine, locator: string): Promise<ImageContent> {
  return downloadImage(locator, line.fetchImpl, line.timeoutMs, line.imageHost).catch((error) => {
    throw afterSubmission(error, "network_error");
  });
}

/**
 * Known errors keep their code, status and host; anything else gets the fallback code. The error
 * is built anew because the ids of the answer must be added.
 */
function afterSubmission(error: unknown, otherwise: string, support?: VelmoraSupport): VelmoraMediaError {
  const known = error instanceof VelmoraMediaError || error instanceof ImageDownloadError ? error : undefined;
  const { code = otherwise, httpStatus, outputHost } = known ?? {};
  return new VelmoraMediaError(code, { submitted: true, httpStatus, outputHost, support });
}
