// Fetches images that are paid for. Nothing here can order one.

import { gatewayBilling } from "../../../../shared/account/media-billing.ts";
import type { ImageBatchResponse } from "../../../../shared/media/generation.ts";
import { isText } from "../../../../shared/rules.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { deliveredImage } from "../images/image-item.ts";
import { isMediaPaused } from "./execution-context.ts";
import { failedItem, findGalleryItem, withInfo } from "./gallery-session.ts";

/**
 * Allows 1 to 512 characters and no slash, and the first must be a letter or digit. `job-1:a`
 * passes, `../job` does not.
 */
const TASK_ID = /^[A-Za-z0-9][\w.:-]{0,511}$/;
/**
 * Bounds one run: with 20 images due it takes 8 and leaves 12 for later runs.
 */
const IMAGES_PER_RUN = 8;

/**
 * An id that is not valid, an image that can't be fetched and a thread that is gone all give null.
 * A fetch that ended in failure still gives a response, with the failed item in it.
 */
export async function recoverPromptCorvantaImageTask(
  host: CorvantaBackendHost,
  task: { logicalTaskId: string },
): Promise<ImageBatchResponse | null> {
  const id = task?.logicalTaskId;
  const item = isText(id) && TASK_ID.test(id) ? await recoverImage(host, id) : null;
  const session = item && host.sessions.get(item.sessionId!);
  if (!session) return null;
  const batchId = String(item.promptCorvanta?.batchId ?? "");
  return { ...host.composeResponse(session), promptCorvantaBatch: { batchId, items: [item] } };
}

/** Returns the saved item; null if there is nothing to fetch, or the account has changed. */
export async function recoverImage(host: CorvantaBackendHost, id: string): Promise<GalleryItem | null> {
  // Fails while media is paused and without an account.
  const account = await host.velmoraExecutionContext(id, "", "", "").catch(() => null);
  if (!account) return null;
  const owner = account.ownerFingerprint;
  const receipt = host.velmoraMediaReceiptStore.get(owner, id);
  // Checked before anything is resumed, so a video receipt or one without an image to fetch ends
  // here with nothing changed.
  if (receipt?.kind !== "image" || !(await host.velmoraMediaExecution.hasImage(receipt))) return null;
  const { sessionId, model, outputDirectory, projectPath = "", createdAt, requestFingerprint } = receipt;
  const shown = findGalleryItem(host.sessions.get(sessionId), "image", id);
  if (!outputDirectory) return null;

  // The receipt's values replace the blanks that the account context was asked for with, so the
  // fetch goes on under the thread, folder and fingerprint of the first order.
  const context = { ...account, sessionId, outputDirectory, projectPath, createdAt, requestFingerprint };
  // Only the model comes from the receipt. The other members are fixed fillers, and `resumeOnly`
  // marks the call as a continuation and not a new order.
  const input = { model, prompt: "", aspectRatio: "1:1", resolution: "4K" };
  const resume = () => host.velmoraMediaExecution.image(input, context, { resumeOnly: true });
  if (!shown?.promptCorvanta) {
    // Its thread is gone, but the picture still belongs in the workspace, and maybe on a canvas. It can be tried again.
    await resume().catch(() => {});
    return null;
  }
  const item = await resume().then(
    (image) => withInfo(deliveredImage(shown, image), { model, ...gatewayBilling }),
    (error) => {
      // Read again because the attempt may have changed the receipt, and the failure should rest
      // on its latest state.
      const latest = host.velmoraMediaReceiptStore.get(owner, id);
      return failedItem(shown, host.velmoraMediaFailure(error, latest), latest);
    },
  );
  // The thread may have been removed or the host disposed during the fetch, so the session from
  // before can't be used for saving.
  const session = host.sessions.get(sessionId);
  if (!session || host.disposed) return null;
  // Saved before the account is checked again: the result belongs to the thread even if someone
  // else has signed in meanwhile. A change of account only stops the canvas step and the return
  // value.
  host.saveVelmoraGallery(session, item, "image", item.error);
  if ((await host.currentVelmoraOwner()) !== owner) return null;
  host.attachRecoveredDramaCanvasImage(owner, id);
  return { ...item, sessionId };
}

export async function recoverPendingVelmoraImages(host: CorvantaBackendHost): Promise<void> {
  try {
    // With media paused or no receipts, the account is not even read.
    const isIdle = isMediaPaused(host) || host.velmoraMediaReceipts.receipts.length === 0;
    const owner = isIdle ? null : await host.currentVelmoraOwner();
    if (owner && !host.disposed) await recoverImagesOf(host, owner);
  } catch (error) {
    console.warn("[media] Paid images could not be recovered now; opening their task tries again.", error);
  }
}

async function recoverImagesOf(host: CorvantaBackendHost, owner: string): Promise<void> {
  const images = host.velmoraMediaReceipts.receipts.filter(
    ({ ownerFingerprint, kind }) => ownerFingerprint === owner && kind === "image",
  );
  // Done before the guard below, so delivered images reach their canvas even while another run for
  // this account is still fetching.
  for (const { delivery, logicalTaskId } of images) {
    if (delivery === "delivered") host.attachRecoveredDramaCanvasImage(owner, logicalTaskId);
  }
  // One run per account at a time. The check and the `add` below have no await between them, so
  // two calls can't both pass.
  if (host.velmoraImageRecoveryOwners.has(owner)) return;
  const execution = host.velmoraMediaExecution;
  // What exists only in memory comes first, then the newest: addresses that have expired stay due for ever, and must not
  // keep the others waiting.
  const newestFirst = images.toReversed();
  // The set drops repeats and keeps the first place. If the newest first are C, B, A, with A
  // unwritten and all three awaiting delivery in open threads, the order is A, C, B.
  const due = new Set([
    ...newestFirst.filter((receipt) => execution.isUnwritten(receipt)),
    ...newestFirst.filter((receipt) => execution.awaitsDelivery(receipt) && host.sessions.has(receipt.sessionId)),
  ]);
  host.velmoraImageRecoveryOwners.add(owner);
  try {
    for (const { logicalTaskId } of [...due].slice(0, IMAGES_PER_RUN)) {
      // Asked before each image, since the account can change or the host close while the previous
      // one is fetched.
      if ((await host.currentVelmoraOwner()) !== owner || host.disposed) return;
      await recoverImage(host, logicalTaskId);
    }
  } finally {
    host.velmoraImageRecoveryOwners.delete(owner);
  }
}
