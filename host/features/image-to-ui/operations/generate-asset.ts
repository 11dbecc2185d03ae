/*
 * Orders a single picture and stores it as an input of the workspace. The job that the user sees
 * and the order behind it are kept apart: a cancelled job ends at once, while an order that has
 * already been sent runs on and stores its picture. latestAsset links the two, so that the picture
 * can still be fetched later, also after a restart.
 */
import { createHash, randomUUID } from "node:crypto";
import { IMAGE_TO_UI_TEXT_LIMITS } from "../../../../shared/image-to-ui/limits.ts";
import type { ImageToUiGeneratedAsset } from "../../../../shared/image-to-ui/operations.ts";
import { isNonBlank } from "../../../../shared/rules.ts";
import { waitForAbortableProvider } from "../../../core/wait-for-abortable-provider.ts";
import type { ImageToUiImageGenerator } from "../assets/generate-image.ts";
import { untilSent } from "../assets/until-sent.ts";
import { ImageToUiError } from "../failure.ts";
import { isWithin } from "../projects/document-rules.ts";
import { type ImageToUiWorkspace, requireJobId, requireRecord } from "./workspace.ts";

/** Makes one picture after the user's consent, and keeps it with the uploads. */
export async function generateAsset(workspace: ImageToUiWorkspace, request: unknown): Promise<ImageToUiGeneratedAsset> {
  workspace.requireIdle();
  const { prompt, jobId: givenId } = requireRecord(request);
  if (!isNonBlank(prompt) || !isWithin(prompt, IMAGE_TO_UI_TEXT_LIMITS.assetPrompt)) {
    throw new ImageToUiError("invalid_request", "Invalid prompt");
  }
  const jobId = givenId === undefined ? randomUUID() : requireJobId(givenId);
  const { images } = workspace.options;
  if (!images) throw new ImageToUiError("connection_required");

  const controller = new AbortController();
  const { signal } = controller;
  const status = { jobId, phase: "running", progress: 0, requestedVariants: 1, completedVariants: 0 } as const;
  return workspace.occupy(jobId, () =>
    workspace.follow({ status, controller }, async () => {
      // A picture that can't be stored would be paid for and lost.
      workspace.inputs.checkStorage();
      // latestAsset holds the order itself, not the wait for it below, so a reader still gets the
      // picture after the job has given up.
      const order = workspace.latestAsset.expect(orderAsset(workspace, images, { jobId, prompt, signal }));
      const asset = await waitForAbortableProvider(order, signal).catch((error) => {
        // Whatever error the abort caused, the caller sees "cancelled"; other failures pass
        // unchanged.
        throw signal.aborted ? new ImageToUiError("cancelled") : error;
      });
      // The picture may arrive just as the job is cancelled or the plugin disabled. The job then
      // still reads cancelled, but the stored picture stays.
      if (signal.aborted || !workspace.options.isEnabled()) throw new ImageToUiError("cancelled");
      return asset;
    }),
  );
}

/** Goes on without the job that has begun it once the picture has to be paid for. */
async function orderAsset(
  workspace: ImageToUiWorkspace,
  images: ImageToUiImageGenerator,
  { jobId, prompt, signal }: { jobId: string; prompt: string; signal: AbortSignal },
): Promise<ImageToUiGeneratedAsset> {
  // Stands for the whole order, storing included. It is handed to protect once the request has
  // started, and settles when the order is over.
  const { promise: settled, resolve: settle } = Promise.withResolvers<void>();
  // The order gets its own signal, which follows the job's until sent() is called; a later cancel
  // no longer stops the request.
  const order = untilSent(signal);
  try {
    const { data, name, mimeType, sha256 } = await images.generate({
      prompt,
      signal: order.signal,
      onRequestStarted() {
        order.sent();
        workspace.options.protect(settled);
      },
    });
    // This callback can run again after the user has made room on the disk, so it works from the
    // data already received and never orders anew.
    return await workspace.storePaid(() => {
      // The retained ids are passed along so that the upload doesn't clear away inputs still in
      // use.
      const [input] = workspace.inputs.upload([{ name, mimeType, data }], workspace.retainedInputIds());
      workspace.latestAsset.keep({ jobId, inputId: input!.id });
      workspace.addLatestInput(input!.id);
      return { jobId, input: input!, data, sha256 };
    });
  } finally {
    // Also runs after a failure; otherwise the promise given to protect would stay pending.
    settle();
  }
}

/** The picture that was ordered last, once it is there. */
export async function readLatestAsset(workspace: ImageToUiWorkspace): Promise<ImageToUiGeneratedAsset | null> {
  // Waits for an order still under way, so a call made during a job answers with the new picture.
  const kept = await workspace.latestAsset.whenSettled();
  if (!kept) return null;
  const { input, bytes } = workspace.inputs.read(kept.inputId);
  // Computed from the stored bytes, since the kept record holds just the two ids.
  const sha256 = createHash("sha256").update(bytes).digest("hex");
  return { jobId: kept.jobId, input, data: bytes.toString("base64"), sha256 };
}
