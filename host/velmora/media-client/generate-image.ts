import { openBilling, type VelmoraBilling, type VelmoraSupport } from "../../../shared/account/media-billing.ts";
import { TimeLimitedWorker } from "../../core/workers/time-limited-worker.ts";
import { downloadImage, type ImageContent } from "../media/download-image.ts";
import { checkedImageLocator, ImageDownloadError } from "../media/image-address.ts";
import type { VelmoraImageInput } from "../media/media-input.ts";
import { type GatewayLine, open, readJsonText } from "./exchange.ts";
import { type ImageAnswer, type RawImageAnswer, readImageAnswer } from "./image-answer.ts";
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

/** Parsing a longer answer would hold the host. */
const MAX_BYTES_WITHOUT_WORKER = 1024 * 1024;

export async function generateImage(
  line: GatewayLine,
  key: string,
  input: VelmoraImageInput,
  { onOutputLocator }: GenerateImageOptions,
): Promise<GeneratedImage> {
  const { path, body } = imageRequest(input);
  const exchange = await open(line, key, path, body);
  const { status: httpStatus, headers } = exchange.response;
  const answer = await parse({ text: await readJsonText(exchange), headers: [...headers] });
  const { support } = answer;
  if ("failure" in answer) throw new VelmoraMediaError(answer.failure, { submitted: true, httpStatus, support });
  const generation = { model: input.model, support, billing: openBilling("unknown", support) };
  if ("bytes" in answer) return { ...answer, ...generation };
  try {
    const locator = checkedImageLocator(answer.url, line.imageHost);
    await onOutputLocator?.(locator, support);
    return { ...(await imageContent(line, locator)), ...generation };
  } catch (error) {
    throw afterSubmission(error, "output_checkpoint_failed", support);
  }
}

export function imageContent(line: GatewayLine, locator: string): Promise<ImageContent> {
  return downloadImage(locator, line.fetchImpl, line.timeoutMs, line.imageHost).catch((error) => {
    throw afterSubmission(error, "network_error");
  });
}

function afterSubmission(error: unknown, otherwise: string, support?: VelmoraSupport): VelmoraMediaError {
  const known = error instanceof VelmoraMediaError || error instanceof ImageDownloadError ? error : undefined;
  const { code = otherwise, httpStatus, outputHost } = known ?? {};
  return new VelmoraMediaError(code, { submitted: true, httpStatus, outputHost, support });
}

async function parse(raw: RawImageAnswer): Promise<ImageAnswer> {
  if (raw.text.size <= MAX_BYTES_WITHOUT_WORKER) return readImageAnswer(raw);
  const worker = new TimeLimitedWorker<RawImageAnswer, ImageAnswer>({
    script: new URL("./image-answer-worker.ts", import.meta.url),
    timeLimitMs: 60_000,
    memoryLimitMb: 512,
    messages: { timedOut: "timeout", outOfMemory: "response_too_large" },
  });
  try {
    return await worker.run(raw);
  } catch {
    // The image is paid for: rather hold the host for a moment than lose it to a worker that failed.
    return readImageAnswer(raw);
  } finally {
    worker.stop();
  }
}
