// Orders the picture of a node. The order is on disk before it is paid for, and none is ever paid for twice.
import { randomUUID } from "node:crypto";
import { gatewayBilling } from "../../../../shared/account/media-billing.ts";
import type { DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import { type DramaCanvasImageTask, UNCONFIRMED_IMAGE } from "../../../../shared/drama/canvas-records.ts";
import { isDramaGenerationUnderWay } from "../../../../shared/drama/generation-records.ts";
import { dramaVelmoraImageModel } from "../../../../shared/drama/image-model.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { dramaRatio } from "../../../../shared/drama/reading-rules.ts";
import type { Confirmed, InDramaCanvasNode } from "../../../../shared/drama/requests.ts";
import type {
  ImageBatchResponse,
  MediaDiagnosticsEvent,
  PromptCorvantaImageTask,
} from "../../../../shared/media/generation.ts";
import { canonicalDigest } from "../../../core/canonical-digest.ts";
import { statsOf } from "../../../core/path-identity.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { fingerprintOfOwnerId, ownerIdOf } from "../../media/gateway/execution-context.ts";
import { galleryItemsOf } from "../../media/gateway/gallery-session.ts";
import { findCanvasNode, type NodeInProject, requireCanvasNode } from "./find-node.ts";
import { attachImage, failNode, type NodeImage, type NodeRun, waitingNode } from "./finish-node.ts";
import { referenceFile, referencesOfNode } from "./node-references.ts";

/** Answers when the generation has started. */
export async function generatePromptCorvantaDramaCanvasNode(
  host: CorvantaBackendHost,
  { confirmed, ...place }: InDramaCanvasNode & Confirmed,
): Promise<DramaProjectDocument> {
  if (confirmed !== true) throw new Error("Generation requires explicit confirmation");
  const first = requireCanvasNode(host, place);
  // Such a node belongs to a run of this host: a start marks all that the last one left.
  if (isDramaGenerationUnderWay(first.node.status)) return first.project;
  // A succeeded node leaves its old task behind, so a click on it orders a new picture. In other
  // states the earlier order is looked at first.
  const task = first.node.status === "succeeded" ? undefined : first.node.velmoraImageTask;
  // The picture of another description would come back under the new one. It stays in the image studio.
  const isSameOrder = !task?.ordered || task.ordered === digestOfOrder(first);
  // Recovers when the description is unchanged and no receipt says that the order failed. A task
  // that holds no digest counts as unchanged. Otherwise the code goes on to a new order.
  if (task && isSameOrder && !(await hasFailedForGood(host, task))) return recoverNode(host, place, task);

  // The check above may have waited, so the records are read again.
  const { project, node } = requireCanvasNode(host, place);
  if (isDramaGenerationUnderWay(node.status)) return project;
  if (node.prompt.trim() === "") throw new Error("Canvas node prompt is required");
  if (node.kind === "video") throw new Error("画布视频生成不可用，请使用快速创建生成视频。");
  const references = referencesOfNode({ project, node });

  // Kept to notice, after the wait for the owner, whether another click or an edit came in
  // between.
  const { jobId: knownJobId, status: knownStatus } = node;
  const { ownerFingerprint } = await host.velmoraExecutionContext("", "", "", "");
  const now = requireCanvasNode(host, place, "Canvas node no longer exists");
  // Another click was faster. Its order stands, and this one ends without a second payment.
  if (now.node.jobId !== knownJobId || isDramaGenerationUnderWay(now.node.status)) return now.project;
  // A save replaces the records, so another object means that the node may have been edited. The
  // user confirmed the old description, so nothing is ordered.
  if (now.project !== project || now.node !== node || node.status !== knownStatus) {
    throw new Error("画布节点已修改或取消，请重新确认。");
  }

  const jobId = `canvas-${randomUUID()}`;
  const batchId = `prompt-corvanta-${Date.now()}-${randomUUID().slice(0, 8)}`;
  const ownerId = ownerIdOf(ownerFingerprint);
  // The logical id is the batch id with "-01" added. The same id goes out as the task id, names
  // the receipt and picks the picture from the response.
  const velmoraImageTask = { logicalTaskId: `${batchId}-01`, batchId, ownerId, ordered: digestOfOrder(now) };
  // Nothing waits between the checks above and this line, so two clicks can't both get past them.
  Object.assign(node, { jobId, status: "queued", velmoraImageTask });
  delete node.errorMessage;
  host.schedulePersist();

  // Not awaited: the caller gets the project while the picture is drawn. Settings and references
  // are passed as they are now, so later edits don't change the order.
  void runNode(host, { ...place, jobId }, velmoraImageTask, settingsOf(now), references);
  return project;
}

/**
 * Both the order and its digest are made from these settings. A setting left out here would change
 * the picture without being noticed as a new order.
 */
const settingsOf = ({ project, node }: NodeInProject) => ({
  prompt: node.prompt,
  aspectRatio: node.aspectRatio ?? dramaRatio(project),
  model: dramaVelmoraImageModel(node.imageModel),
  resolution: node.resolution ?? "4K",
});

function digestOfOrder({ project, node }: NodeInProject): string {
  const { referenceAssetRevisionIds, referenceNodeIds } = node;
  // A referenced node counts by its present picture: when it goes from x@1 to x@2, the order of
  // this node is a new one.
  const ofNodes = referenceNodeIds.map((id) => project.canvas?.nodes.find((other) => other.id === id)?.assetRevisionId);
  return canonicalDigest({ ...settingsOf({ project, node }), references: [...referenceAssetRevisionIds, ...ofNodes] });
}

/** A task without a receipt may have been paid for: only a receipt can tell that it failed. */
async function hasFailedForGood(host: CorvantaBackendHost, { ownerId, logicalTaskId }: DramaCanvasImageTask) {
  const owner = await host.currentVelmoraOwner();
  // Without the owner who placed the order its receipt can't be looked up, so the click ends here,
  // with neither a recovery nor a new order.
  if (!owner || ownerIdOf(owner) !== ownerId) throw new Error("velmora_owner_unavailable");
  const receipt = host.velmoraMediaReceiptStore.get(owner, logicalTaskId);
  // No receipt gives false, which leads to recovery and not to another order.
  return Boolean(receipt?.failure) || receipt?.generation === "failed" || receipt?.generation === "cancelled";
}

/** Fetches the image of an earlier order, and never orders one. */
async function recoverNode(
  host: CorvantaBackendHost,
  place: InDramaCanvasNode,
  { ownerId, logicalTaskId }: DramaCanvasImageTask,
): Promise<DramaProjectDocument> {
  const { project, node } = requireCanvasNode(host, place);
  // During the wait another click may have put a new order on the node. That one is left alone.
  if (node.velmoraImageTask?.logicalTaskId !== logicalTaskId) return project;
  // Nothing is attached to a cancelled node.
  node.status = "queued";
  delete node.errorMessage;
  host.schedulePersist();
  // The user has cancelled a run that still goes on, and wants its image after all.
  if (host.dramaCanvasRuns.has(node.jobId ?? "")) return project;

  try {
    await host.recoverPromptCorvantaImageTask({ logicalTaskId });
    host.attachRecoveredDramaCanvasImage(fingerprintOfOwnerId(ownerId) ?? "", logicalTaskId);
  } finally {
    // Runs after an error too, which then goes on to the caller. A node that is still queued got
    // no picture and would otherwise look busy for good. Its task stays, so the next click can try
    // again.
    const found = findCanvasNode(host, place);
    if (found?.node.velmoraImageTask?.logicalTaskId === logicalTaskId && found.node.status === "queued") {
      Object.assign(found.node, { status: "failed", errorMessage: UNCONFIRMED_IMAGE });
      host.schedulePersist();
    }
  }
  return requireCanvasNode(host, place).project;
}

async function runNode(
  host: CorvantaBackendHost,
  run: NodeRun,
  { logicalTaskId, batchId, ownerId }: DramaCanvasImageTask,
  settings: PromptCorvantaImageTask,
  references: readonly DramaAssetRevision[],
): Promise<void> {
  // Added before the first wait, so a click after a cancel can see that the run still goes on.
  host.dramaCanvasRuns.add(run.jobId);
  try {
    // A reference that can't be prepared fails the run here, before anything is paid for.
    const referenceImagePaths = await Promise.all(references.map((one) => referenceFile(one, host.storageFile)));
    // Waits until the node's task is on disk. If the host quit after paying but before this save,
    // the next one couldn't find the picture and would order it again.
    await host.saved();
    const task = { ...settings, referenceImagePaths };
    const response = await host.runPromptCorvantaImageGen(
      { ...task, ...gatewayBilling, count: 1, batchId, tasks: [{ ...task, taskId: logicalTaskId }] },
      undefined,
      logImage(host, run),
      ownerId,
    );
    const image = imageOf(response, logicalTaskId, batchId);
    // The node may have been cancelled, edited or removed during the generation. Then the picture
    // isn't attached, but a later click can still recover it from the receipt.
    const found = waitingNode(host, run);
    if (found) attachImage(host, found, image);
  } catch (error) {
    // A cancelled node is passed over here, but the next call still removes its task if the order
    // was never paid for.
    failNode(host, run, error instanceof Error ? error.message : String(error));
    forgetUnpaidTask(host, run, logicalTaskId, ownerId);
  } finally {
    host.dramaCanvasRuns.delete(run.jobId);
  }
}

function imageOf(response: ImageBatchResponse, logicalTaskId: string, batchId: string): NodeImage {
  // The picture may be listed in the batch or in the session's gallery. The batch comes first and
  // wins if both have it.
  const items = [...(response.promptCorvantaBatch?.items ?? []), ...galleryItemsOf(response.session, "image")];
  const item = items.find(({ id, promptCorvanta }) => id === logicalTaskId && promptCorvanta?.batchId === batchId);
  // The status alone isn't enough: the file must exist, or the node would succeed with a picture
  // that can't be opened.
  if (item?.status !== "completed" || !statsOf(item.path)?.isFile()) {
    // An empty reason counts as none, so the user gets the next one and at last the general
    // message.
    const reason = item?.error || response.runtimeSummary?.blockingReason;
    throw new Error(reason || "图片生成未返回可用文件，请稍后重试。");
  }
  return { imageId: item.id, path: item.path, batchId, sessionId: response.session.id };
}

/**
 * The receipt is written before anything is sent. An order that failed without one was never paid for, and must not keep
 * the node from being generated.
 */
function forgetUnpaidTask(host: CorvantaBackendHost, run: NodeRun, logicalTaskId: string, ownerId: string): void {
  const owner = fingerprintOfOwnerId(ownerId) ?? "";
  // Keeps the task when the host has ended, when receipts are blocked or when there is a receipt.
  // In the first two cases a missing receipt doesn't prove that nothing was paid.
  if (host.disposed || host.velmoraMediaReceiptsBlocked || host.velmoraMediaReceiptStore.get(owner, logicalTaskId)) {
    return;
  }
  const found = findCanvasNode(host, run);
  // A newer order has put its own task on the node, and that must stay.
  if (found?.node.velmoraImageTask?.logicalTaskId !== logicalTaskId) return;
  delete found.node.velmoraImageTask;
  host.schedulePersist();
}

/**
 * Makes the listener for the events of one run. The start time is taken once, so later events keep
 * it.
 */
function logImage(host: CorvantaBackendHost, run: NodeRun) {
  const createdAt = new Date().toISOString();
  return ({ sessionId, status, errorMessage }: MediaDiagnosticsEvent): void => {
    // Without this check a late event would reopen the log entry of a cancelled node.
    if (!waitingNode(host, run)) return;
    const { projectId, nodeId: targetId, jobId: sourceJobId } = run;
    // The provider has finished; the image isn't on the canvas yet.
    const isDrawn = status === "succeeded";
    // The provider's success is logged as still running. The entry is closed as succeeded when the
    // picture has been attached, and it is found then by its job id.
    host.recordDramaGenerationLog(
      projectId,
      {
        id: sessionId,
        type: "image",
        label: "画布生图",
        status: isDrawn ? "running" : status,
        createdAt,
        updatedAt: new Date().toISOString(),
        targetId,
        sourceJobId,
        ...(errorMessage && { errorMessage }),
        logAvailable: false,
      },
      isDrawn ? "provider_completed" : status === "failed" ? "failure" : "started",
    );
  };
}
