import { createHash } from "node:crypto";
import type { MediaKind } from "../../../shared/account/media-models.ts";
import type { VelmoraSiteId } from "../../../shared/account/sites.ts";
import { canonicalJson } from "../../../shared/canonical-json.ts";
import { mediaIdentity, type VelmoraMediaReceipt } from "../../core/records/media-receipt-state.ts";
import { mapInSlices, piecesOf } from "../../core/time-slices.ts";
import type { VelmoraImageInput, VelmoraVideoInput } from "../media/media-input.ts";
import { validateVelmoraInput } from "../media/validate-input.ts";
import { imageSize } from "../media-client/image-request.ts";
import type { VelmoraMediaProvider } from "../media-client/media-provider.ts";
import { recoverBilling } from "./billing-recovery.ts";
import {
  type ExecutionServices,
  failurePatch,
  Generation,
  type GenerationRequest,
  type VelmoraExecutionContext,
} from "./generation.ts";
import { finishedImageFile, type ImageResult, runImage, type UnwrittenImages } from "./image-run.ts";
import { ResultFiles } from "./result-files.ts";
import { runVideo, type VideoOptions, type VideoResult } from "./video-run.ts";

const HASHED_AT_ONCE = 256 * 1024;

interface Run extends GenerationRequest {
  requestFingerprint?: string;
}

/**
 * Runs generations so that no crash, change of account or repeated request pays twice or loses what was paid for. Only
 * the call that creates a receipt submits; every later one can only fetch what the gateway has made.
 */
export class VelmoraMediaExecution {
  readonly #services: ExecutionServices;
  readonly #runs = new Map<string, Run & { result: Promise<unknown> }>();
  readonly #unwritten: UnwrittenImages = new Map();

  constructor(services: ExecutionServices) {
    this.#services = services;
  }

  async image(
    input: VelmoraImageInput,
    context: VelmoraExecutionContext,
    { resumeOnly = false } = {},
  ): Promise<ImageResult> {
    // A ratio that the model can't draw must be refused before it gets a receipt.
    const run = { ...(await describe("image", input, context)), resumeOnly, validate: () => imageSize(input) };
    return this.#single(context, run, (generation) => generation.protect(runImage(generation, input, this.#unwritten)));
  }

  async video(
    input: VelmoraVideoInput,
    context: VelmoraExecutionContext,
    options: VideoOptions = {},
  ): Promise<VideoResult> {
    const { resumeOnly = false } = options;
    const validate = () => validateVelmoraInput(input, "video");
    const run = { ...(await describe("video", input, context)), resumeOnly, validate };
    return this.#single(context, run, (generation) => runVideo(generation, input, options));
  }

  recoverBilling(
    credential: string,
    provider: VelmoraMediaProvider = this.#services.provider,
    now = Date.now(),
    siteId: VelmoraSiteId = "production",
  ): Promise<void> {
    return recoverBilling(this.#services, credential, provider, now, siteId);
  }

  /** Returns true if a resumed run would find the image: at its address, in memory or on the disk. */
  async hasImage(receipt: VelmoraMediaReceipt): Promise<boolean> {
    const { verifiedOutputPath, outputDirectory } = receipt;
    if (verifiedOutputPath || this.awaitsDelivery(receipt)) return true;
    if (receipt.submission === "intent" || !outputDirectory) return false;
    const files = new ResultFiles(receipt, outputDirectory);
    return finishedImageFile(receipt, files) !== undefined || (await files.leftovers()).length > 0;
  }

  /** Returns true if the image waits at its address or in memory. */
  awaitsDelivery(receipt: VelmoraMediaReceipt): boolean {
    return receipt.delivery !== "delivered" && (Boolean(receipt.locatorCiphertext) || this.isUnwritten(receipt));
  }

  isUnwritten({ ownerFingerprint, logicalTaskId }: VelmoraMediaReceipt): boolean {
    return this.#unwritten.has(mediaIdentity(ownerFingerprint, logicalTaskId));
  }

  /** True while a paid image exists only in this process. */
  get holdsUnwrittenImages(): boolean {
    return this.#unwritten.size > 0;
  }

  /** For a generation whose process ended in the middle of it: its request may have left. */
  recordInterruption(receipt: VelmoraMediaReceipt): VelmoraMediaReceipt {
    if (receipt.submission !== "intent") return receipt;
    const patch = failurePatch(receipt, null, { wasSent: true });
    return this.#services.store.patch(receipt.ownerFingerprint, receipt.logicalTaskId, receipt.version, patch);
  }

  /** One run at a time for each generation; a second call for the same request joins it. */
  #single<Result>(context: VelmoraExecutionContext, run: Run, steps: (generation: Generation) => Promise<Result>) {
    const identity = mediaIdentity(context.ownerFingerprint, context.logicalTaskId);
    const running = this.#runs.get(identity);
    if (running && !isSameRequest(running, run)) throw new Error("input_conflict");
    if (running) return running.result as Promise<Result>;
    const generation = new Generation(this.#services, context);
    const result = generation
      .begin(run)
      .then(() => steps(generation))
      .finally(() => this.#runs.delete(identity));
    this.#runs.set(identity, { ...run, result });
    return result;
  }
}

/** A caller that only resumes need not know the input. */
function isSameRequest(one: Run, other: Run): boolean {
  if (!one.resumeOnly && !other.resumeOnly) return one.inputFingerprint === other.inputFingerprint;
  return one.model === other.model && one.requestFingerprint === other.requestFingerprint;
}

/** Stored receipts hold the fingerprint, so its form must never change. */
async function describe(kind: MediaKind, input: VelmoraImageInput, { requestFingerprint }: VelmoraExecutionContext) {
  const references = await Promise.all(
    (input.references ?? []).map(async ({ bytes, mimeType, role }) => {
      const digest = createHash("sha256");
      await mapInSlices(piecesOf(bytes, HASHED_AT_ONCE), (piece) => void digest.update(piece));
      return { digest: digest.digest("hex"), mimeType, role };
    }),
  );
  const text = canonicalJson([{ ...input, references }, requestFingerprint]);
  const inputFingerprint = createHash("sha256").update(text).digest("hex");
  return { kind, model: input.model, inputFingerprint, requestFingerprint };
}
