// The image queue ends with the process. What it left waiting or generating is fetched, or says that it failed.

import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../shared/media/image-feedback.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import type { VelmoraMediaReceipt } from "../../../core/records/media-receipt-state.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { isInWork } from "../../../sessions/special-routes/lifecycle-event.ts";
import { interruptedText } from "../agent-images/failure-text.ts";
import { endAsTold, retellGallery } from "../agent-images/gallery-run.ts";
import {
  failedItem,
  findGalleryItem,
  galleryItemsOf,
  gallerySummary,
  itemIn,
  storeMediaSession,
  withGalleryItem,
} from "./gallery-session.ts";
import { recoverImage } from "./recover-images.ts";
import { receiptsOfSession } from "./session-ownership.ts";

/**
 * Each interruption is recorded before the first await, so every receipt found is marked before
 * any fetch begins. The marked receipts are then handled side by side, and the general recovery
 * runs last, once each of them has been fetched or failed.
 */
export async function settleInterruptedImages(host: CorvantaBackendHost): Promise<void> {
  const receipts: VelmoraMediaReceipt[] = [];
  // Walks a copy, because failing an item writes to `host.sessions` inside the loop.
  for (const session of [...host.sessions.values()]) {
    if (!galleryItemsOf(session, "image").some(isInWork)) continue;
    endAsTold(host, session.id);
    // Read again by id: `session` is the object from before `endAsTold` and may no longer be the
    // stored one.
    for (const item of galleryItemsOf(host.sessions.get(session.id)!, "image").filter(isInWork)) {
      const receipt = receiptsOfSession(host, session.id).find(({ logicalTaskId }) => logicalTaskId === item.id);
      // The receipt that `recordInterruption` returns is the one passed on, not the one that was
      // looked up.
      if (receipt) receipts.push(host.velmoraMediaExecution.recordInterruption(receipt));
      else failWithoutReceipt(host, session.id, item);
    }
  }
  await Promise.all(receipts.map((receipt) => fetchOrFail(host, receipt)));
  await host.recoverPendingVelmoraImages();
}

function failWithoutReceipt(host: CorvantaBackendHost, sessionId: string, item: GalleryItem): void {
  const session = host.sessions.get(sessionId)!;
  // Only the gateway's images get a receipt before they are sent, and damaged receipts prove nothing.
  if (item.promptCorvanta?.billingMode === "velmora") {
    // With readable receipts, a missing one means that the order was not sent. While receipts are
    // blocked its absence says nothing, so the text leaves the submission open.
    const message = host.velmoraMediaReceiptsBlocked
      ? PROMPT_CORVANTA_IMAGE_FEEDBACK.submissionUncertain
      : interruptedText("zh-CN", { isSent: false });
    host.saveVelmoraGallery(session, failedItem(item, { code: "velmora_interrupted", message }), "image", message);
    return;
  }
  // Without a receipt the status is the only hint: a generating item counts as sent, a waiting one
  // does not.
  const message = interruptedText(host.preferences.language, { isSent: item.status === "generating" });
  const failed = { ...item, status: "failed", error: message } as const;
  // Stored before `retellGallery`, which is given only ids and not the failed item.
  host.sessions.set(sessionId, { ...session, messages: withGalleryItem(session, "image", failed) });
  retellGallery(host, sessionId, item.id);
  host.schedulePersist();
  // The repairs of a turn have given its thread another state, which stays.
  if (session.runtimeSummary.state === "executing")
    storeMediaSession(host, { ...host.sessions.get(sessionId)!, summary: message }, gallerySummary(failed, message));
}

async function fetchOrFail(host: CorvantaBackendHost, receipt: VelmoraMediaReceipt): Promise<void> {
  const { ownerFingerprint, logicalTaskId, sessionId } = receipt;
  // An account that can't be read counts as another one.
  const isOwner = (await host.currentVelmoraOwner().catch(() => null)) === ownerFingerprint;
  // A finished fetch saves its item itself. That is why session and item are read only afterwards,
  // and an item that is no longer in work is left alone.
  if (isOwner) await recoverImage(host, logicalTaskId);
  const session = host.sessions.get(sessionId);
  const item = findGalleryItem(session, "image", logicalTaskId);
  if (!session || !item || !isInWork(item) || host.disposed) return;
  // A path in the receipt completes the item even if nothing could be fetched. For example, with a
  // receipt of account A while B is signed in, the item completes if there is a path and otherwise
  // fails with `velmora_owner_unavailable`.
  if (receipt.verifiedOutputPath) {
    host.saveVelmoraGallery(
      session,
      { ...itemIn("completed", item, receipt), path: receipt.verifiedOutputPath },
      "image",
    );
    return;
  }
  const failure = host.velmoraMediaFailure(
    new Error(isOwner ? "velmora_interrupted" : "velmora_owner_unavailable"),
    receipt,
  );
  host.saveVelmoraGallery(session, failedItem(item, failure, receipt), "image", failure.message);
}
