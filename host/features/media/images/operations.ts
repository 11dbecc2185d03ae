/*
 * Runs a batch of image orders from the first check to the final response. A request under the
 * velmora contract is prepared, registered and shown in its threads; then each task waits in the
 * host's queue, generates its picture and saves the outcome to its thread. The tasks of a batch
 * share one array of items, written by index, from which both the progress reports and the
 * response are built. A task stays registered in host.velmoraAcceptedImages until its generation
 * ends or showing the batch fails.
 */
import { velmoraBillingContract } from "../../../../shared/account/media-billing.ts";
import type {
  ImageBatchResponse,
  MediaDiagnosticsEvent,
  PromptCorvantaImageProgress,
  PromptCorvantaImageRequest,
} from "../../../../shared/media/generation.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import { executionContext } from "../../../core/call-contexts.ts";
import { mediaIdentity } from "../../../core/records/media-receipt-state.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { failureSession } from "../gateway/failure-session.ts";
import { isSessionDeleted, velmoraSessionDeletedError } from "../gateway/failure-texts.ts";
import { failedItem, itemIn } from "../gateway/gallery-session.ts";
import { notify } from "../gateway/notify.ts";
import { batchProgress, deliveredImage } from "./image-item.ts";
import { acceptTasks, type PreparedTask, prepareBatch } from "./prepare-tasks.ts";
import { showTask } from "./show-task.ts";

type OnProgress = (progress: PromptCorvantaImageProgress) => void;
type Diagnostics = (event: MediaDiagnosticsEvent) => void;

export function runPromptCorvantaImageGen(
  host: CorvantaBackendHost,
  request: PromptCorvantaImageRequest,
  onProgress?: OnProgress,
  diagnostics?: Diagnostics,
  expectedOwnerId?: string,
): Promise<ImageBatchResponse> {
  // The expected owner is handed on only to the velmora path; the credit path gets no such
  // argument.
  if (velmoraBillingContract(request) !== "velmora") return host.runCreditImageGen(request, onProgress, diagnostics);
  return host.runVelmoraImageGen(request, onProgress, diagnostics, expectedOwnerId);
}

/** Resolves when every image of the batch has arrived or failed. */
export async function runVelmoraImageGen(
  host: CorvantaBackendHost,
  request: PromptCorvantaImageRequest,
  onProgress?: OnProgress,
  diagnostics?: Diagnostics,
  expectedOwnerId?: string,
): Promise<ImageBatchResponse> {
  try {
    const { batchId, tasks } = await prepareBatch(host, request, expectedOwnerId);
    // acceptTasks and the part of runBatch before its first await run without a pause, so the
    // threads are stored in the same turn in which the tasks are registered. The await keeps a
    // later rejection inside this try.
    return await host.paidWork.track(runBatch(host, batchId, acceptTasks(host, tasks), onProgress, diagnostics));
  } catch (error) {
    // A deleted thread or a disposed host rejects the call. Other failures resolve as a response
    // that carries the message.
    if (isSessionDeleted(error) || host.disposed) throw error;
    return failureSession(host, "image", "velmora-image-request-failed", host.velmoraMediaFailure(error).message);
  }
}

async function runBatch(
  host: CorvantaBackendHost,
  batchId: string,
  tasks: PreparedTask[],
  onProgress?: OnProgress,
  diagnostics?: Diagnostics,
): Promise<ImageBatchResponse> {
  const items = tasks.map(({ item }) => item);
  // Looked up anew on each call, because a thread can be deleted while its picture is under way.
  const liveItems = () => items.filter(({ sessionId }) => host.sessions.has(sessionId!));
  const reportProgress = () => {
    if (liveItems().length > 0) notify(onProgress, batchProgress(batchId, liveItems()));
  };
  const release = ({ context }: PreparedTask) =>
    host.velmoraAcceptedImages.delete(mediaIdentity(context.ownerFingerprint, context.logicalTaskId));

  async function run(task: PreparedTask, index: number): Promise<void> {
    const { sessionId } = task.context;
    const observe = (phase: "started" | "settled") =>
      host.observeSpecialRouteLifecycle(sessionId, "prompt_corvanta_image", { phase, batchId, taskId: task.item.id });
    items[index] = itemIn("generating", task.item);
    observe("started");
    reportProgress();
    notify(diagnostics, { sessionId, status: "running" });
    // generate turns its errors into a failed item, so one lost picture doesn't reject the
    // Promise.all that waits for the others.
    const item = await generate(host, task);
    items[index] = item;
    release(task);
    // Read again after the wait, so that the result goes into the thread as it is now and a thread
    // deleted meanwhile isn't saved back.
    const session = host.sessions.get(sessionId);
    if (session && !host.disposed) {
      notify(
        diagnostics,
        item.error ? { sessionId, status: "failed", errorMessage: item.error } : { sessionId, status: "succeeded" },
      );
      host.saveVelmoraGallery(session, item, "image", item.error);
      observe("settled");
    }
    reportProgress();
  }

  try {
    for (const task of tasks) showTask(host, task);
  } catch (error) {
    // No task has been queued yet, so none would reach the release in run.
    for (const task of tasks) release(task);
    throw error;
  }
  for (const { context } of tasks) notify(diagnostics, { sessionId: context.sessionId, status: "queued" });
  reportProgress();
  await Promise.all(
    tasks.map((task, index) =>
      host.promptCorvantaImageQueue.enqueue(() => executionContext.run(task.context.sessionId, run, task, index)),
    ),
  );
  // If this save fails, the next start finds the images by their receipts.
  await host.saved().catch(() => {});
  const live = liveItems();
  if (!live[0]) throw velmoraSessionDeletedError();
  // The first live thread makes up the main response; pictures in other threads appear only among
  // the batch items.
  return {
    ...host.composeResponse(host.sessions.get(live[0].sessionId!)!),
    promptCorvantaBatch: { batchId, items: live },
  };
}

async function generate(
  host: CorvantaBackendHost,
  { input, context, item, resumeOnly }: PreparedTask,
): Promise<GalleryItem> {
  // Read on each call, since a receipt may be stored between the first check and a failure.
  const receipt = () => host.velmoraMediaReceiptStore.get(context.ownerFingerprint, context.logicalTaskId);
  try {
    // A task that already has a receipt skips both checks on creating a new one.
    if (!receipt()) {
      await host.assertVelmoraMediaCreation(context, input.model);
      // Nobody pays for a picture whose thread was deleted while it waited.
      if (!host.sessions.has(context.sessionId)) throw velmoraSessionDeletedError();
    }
    return deliveredImage(item, await host.velmoraMediaExecution.image(input, context, { resumeOnly }));
  } catch (error) {
    return failedItem(item, host.velmoraMediaFailure(error, receipt()), receipt());
  }
}
