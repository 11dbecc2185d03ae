/*
 * Generates the images that an agent's turn asked for, one after the other, and shows their
 * gallery after each change. Both entry points settle the workspace, the folder and storable file
 * names, then hand over to runImages. There each image goes through deliverImage, while a shared
 * list of items is replaced on each change and feeds the gallery, the thread's summary and the
 * outcome for the model. A stop ends only the waiting, so an item can still change after the run
 * has ended.
 */
import { parse } from "node:path";
import { withoutControlCharacters } from "../../../../shared/media/identifiers.ts";
import { withoutDeviceName } from "../../../../shared/paths.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { resolveGeneratedImageFilename } from "../../../actions/native/image-files.ts";
import { recordAssistantAnswer } from "../../../context/recording/continuation.ts";
import { executionAbortContext } from "../../../core/call-contexts.ts";
import { timedId } from "../../../core/clock.ts";
import { textStart } from "../../../core/cut-text.ts";
import { waitForAbortableProvider } from "../../../core/wait-for-abortable-provider.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { changeThread } from "../../../permissions/approvals/thread-updates.ts";
import {
  resolveGeneratedImageBatchDir,
  resolveGeneratedImageBatchFilename,
  resolveGeneratedImageDir,
} from "../output/output-folders.ts";
import { deliverImage, type ImageOrder } from "./deliver-image.ts";
import { type GalleryRun, outputWorkspace, showGallery } from "./gallery-run.ts";
import { imageTexts, outcomeForModel, progressText } from "./progress-text.ts";

export interface WantedImage {
  id: string;
  prompt: string;
  size: string;
  filename: string;
  /** Makes it an edit of this picture. */
  sourceImagePath?: string;
}

export async function runSingleImage(
  host: CorvantaBackendHost,
  { id: sessionId, workspacePath }: Session,
  image: Omit<WantedImage, "id">,
  turnMessageId: string | null,
): Promise<number> {
  const galleryId = timedId("image-single");
  const workspace = await outputWorkspace(host, workspacePath);
  const run = { sessionId, galleryId, turnMessageId, workspace, folder: resolveGeneratedImageDir(workspace) };
  return runImages(host, run, [{ ...image, id: `${galleryId}-1`, filename: storableName(image.filename) }]);
}

export async function runImageBatch(
  host: CorvantaBackendHost,
  { id: sessionId, workspacePath }: Session,
  images: readonly WantedImage[],
  batchId: string,
  turnMessageId: string | null,
): Promise<number> {
  const workspace = await outputWorkspace(host, workspacePath);
  const folder = resolveGeneratedImageBatchDir(workspace, batchId);
  const numbered = images.map((image, index) => ({
    ...image,
    filename: resolveGeneratedImageBatchFilename(index, storableName(image.filename)),
  }));
  return runImages(host, { sessionId, galleryId: batchId, turnMessageId, workspace, folder }, numbered);
}

/**
 * Returns the number of pictures that were made. A stop ends the wait and submits nothing more; the picture that is
 * under way is paid for, and still arrives.
 */
async function runImages(
  host: CorvantaBackendHost,
  run: GalleryRun & { workspace: string; folder: string },
  images: readonly WantedImage[],
): Promise<number> {
  const { sessionId, workspace, folder } = run;
  const { language } = host.preferences;
  // Outside an execution context the run gets a signal that nothing aborts.
  const signal = executionAbortContext.getStore() ?? new AbortController().signal;
  let items = images.map(({ id, prompt }): GalleryItem => ({ id, path: "", prompt, status: "queued" }));
  const text = () => progressText(language, items, workspace);
  // The list is replaced before text() is called, because text() reads the current items.
  const show = (changed: GalleryItem[]) => {
    items = changed;
    showGallery(host, run, text(), items);
  };

  // The account is asked for once, before the first image, and each request compares against it.
  // The promise can wait here unawaited because payerOf turns a rejection into null.
  const payer = payerOf(host);
  async function deliver(image: WantedImage, index: number): Promise<void> {
    // This replaces one slot in the list as it is at that moment. A picture that arrives after a
    // stop therefore keeps what has happened to the other items since.
    const showItem = (item: GalleryItem) => show(items.with(index, item));
    const item = items[index]!;
    showItem({ ...item, status: "generating" });
    const order: ImageOrder = {
      workspace,
      folder,
      // The account is read again for each request, since it may have changed while earlier images
      // were being made.
      async ask(report) {
        // The user has agreed to pay with the account of that moment.
        if ((await payerOf(host)) !== (await payer)) throw new Error("velmora_owner_unavailable");
        return askProvider(host, image, report);
      },
      // A function rather than a name, so the folder is looked at when the name is needed and not
      // when the order is put together.
      filename: () => resolveGeneratedImageFilename(image.filename, folder),
      log: (record) => host.logDebugEvent("runtime_step", sessionId, { probe: "image_request", ...record }),
      onStoredLater: showItem,
    };
    showItem(await deliverImage(host, item, order));
  }

  host.setRuntimeSummary("executing", { currentPhase: "Generating images", nextStep: "Wait for the image provider." });
  try {
    // The next image starts only after the wait for the one before has ended, so a stop finds at
    // most one image under way.
    for (const [index, image] of images.entries()) {
      signal.throwIfAborted();
      // A deleted thread ends the run with 0, even when earlier images were made. The finally
      // block still runs, but the summaries below are skipped.
      if (!host.sessions.has(sessionId)) return 0;
      // paidWork gets the delivery itself and the signal ends only the wait around it. An abort
      // thus leaves the delivery running and still known to the host.
      await waitForAbortableProvider(host.paidWork.track(deliver(image, index)), signal);
    }
  } catch (stop) {
    const error = imageTexts(language).stopped;
    // Only queued items are marked. If the second of three images is under way at the stop, the
    // first stays completed, the second stays generating and the third becomes failed.
    show(items.map((item) => (item.status === "queued" ? { ...item, status: "failed", error } : item)));
    // The finally block runs before the error leaves, so the outcome recorded there already
    // includes the items marked above.
    throw stop;
  } finally {
    // The model's calls were closed when the user was asked, so it learns of the outcome only here.
    if (run.turnMessageId && !host.disposed)
      recordAssistantAnswer(host, sessionId, run.turnMessageId, outcomeForModel(items));
  }

  // One failed image is enough to report the run as failed, and the first failure gives the
  // reason. With two images made and one failed, the summary says failed while the function
  // returns 2.
  const failure = items.find(({ status }) => status === "failed")?.error;
  if (failure) {
    host.setRuntimeSummary("failed", {
      nextStep: "Review the image result and retry if needed.",
      blockingReason: failure,
    });
  } else host.setRuntimeSummary("completed", { nextStep: "Review the generated image." });
  changeThread(host, sessionId, { summary: text().split("\n")[0] });
  return items.filter(({ status }) => status === "completed").length;
}

/** An account that can't be read counts as none. */
const payerOf = (host: CorvantaBackendHost) => host.currentVelmoraOwner().catch(() => null);

function askProvider(host: CorvantaBackendHost, image: WantedImage, report: Parameters<ImageOrder["ask"]>[0]) {
  const { prompt, size, sourceImagePath } = image;
  // The check stands before both provider calls, so a prompt of nothing but spaces is never sent.
  if (!prompt.trim()) throw new Error("blank_prompt");
  return sourceImagePath
    ? host.providerService.editImage(sourceImagePath, prompt, size, report)
    : host.providerService.generateImage(prompt, size, report);
}

/** A name from a model that no file system takes would lose a picture after it was paid for. */
function storableName(requested: string): string {
  // Separators are replaced before parse sees the name, so no part of it is taken for a folder:
  // "a/b.png" becomes "a_b.png", with the name "a_b" and the extension ".png".
  const { name, ext } = parse(withoutControlCharacters(requested).replace(/[\\/:*?"<>|]+/g, "_"));
  // Name and extension are cut separately, so a long name can't push the extension out. The device
  // name check comes last and sees the name as it was cut.
  return withoutDeviceName(textStart(name, 60) + textStart(ext, 8));
}
