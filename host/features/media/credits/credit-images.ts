// Images that the wallet's credits pay for: reserve one for each, generate, then tell the relay how each has ended.

import { basename, join } from "node:path";
import type {
  ImageBatchResponse,
  MediaDiagnosticsEvent,
  PromptCorvantaImageProgress,
  PromptCorvantaImageRequest,
} from "../../../../shared/media/generation.ts";
import { promptCorvantaImageTimeoutFeedback } from "../../../../shared/media/image-feedback.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { resolveGeneratedImageFilename } from "../../../actions/native/image-files.ts";
import { executionContext } from "../../../core/call-contexts.ts";
import { createFileAtomic } from "../../../core/storage/atomic-file.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { RelayUnavailableError } from "../../../providers/relay/relay-errors.ts";
import { relayGenerateImage } from "../../../providers/relay/relay-images.ts";
import type { ReservedCredit } from "../../../providers/relay/relay-request.ts";
import {
  relayReservePromptCorvantaCredits,
  relaySettlePromptCorvantaCredit,
} from "../../../providers/relay/relay-wallet.ts";
import { currentResponse } from "../../../sessions/state/live-session.ts";
import { prepareOutputFolder } from "../../../velmora/media/output-folder.ts";
import { mediaProjectPath } from "../gateway/execution-context.ts";
import { failureSession } from "../gateway/failure-session.ts";
import { notify } from "../gateway/notify.ts";
import { batchProgress } from "../images/image-item.ts";
import { normalizePromptCorvanta4KOutput } from "../output/exact-image-size.ts";
import { resolveGeneratedImageBatchDir, resolveGeneratedImageBatchFilename } from "../output/output-folders.ts";
import { type CreditTask, prepareCreditTasks } from "./credit-tasks.ts";
import { createJobSession, upsertJobGalleryMessage } from "./job-session.ts";
import { IMAGE_CREDIT_TEXTS, openWallet, type WalletAccess, walletFailure } from "./wallet.ts";

/**
 * Reserves the credits, creates a thread for each task, lets the queue work through them and
 * answers with the first thread that still exists. A batch that can't be reserved comes back as a
 * failed thread instead of a rejection.
 */
export async function runCreditImageGen(
  host: CorvantaBackendHost,
  request: PromptCorvantaImageRequest,
  onProgress?: (progress: PromptCorvantaImageProgress) => void,
  diagnostics?: (event: MediaDiagnosticsEvent) => void,
): Promise<ImageBatchResponse> {
  // A rejection becomes its message, so a string here means failure and an object means a reserved
  // batch.
  const batch = await reserveBatch(host, request).catch(errorMessage);
  if (typeof batch === "string") return failureSession(host, "image", "prompt-corvanta-image-request-failed", batch);
  const { batchId, tasks, projectPath, folder, access, credits } = batch;
  let items = tasks.map(({ item }) => item);
  // The list is updated before anyone is notified, because each progress message carries the whole
  // batch and not just the item that changed.
  const report = (index: number, item: GalleryItem, status: MediaDiagnosticsEvent["status"]) => {
    items = items.with(index, item);
    notify(diagnostics, { sessionId: item.sessionId!, status, ...(item.error && { errorMessage: item.error }) });
    notify(onProgress, batchProgress(batchId, items));
  };
  const observe = ({ sessionId, taskId }: CreditTask, phase: "started" | "settled") =>
    host.observeSpecialRouteLifecycle(sessionId, "prompt_corvanta_image", { phase, batchId, taskId });

  // generate turns a failed image into a failed item instead of throwing, so one bad picture
  // doesn't reject the Promise.all below and hide the others.
  async function run(task: CreditTask, index: number): Promise<void> {
    report(index, { ...task.item, status: "generating" }, "running");
    // Credits belong to tasks by position: the reservation was made for exactly as many as there
    // are tasks, in one request.
    const item = await generate(host, task, access, credits[index]!, () => freePath(folder, index));
    // After the host is disposed, the result is neither written to the thread nor reported.
    // Settlement has been attempted by then, inside generate.
    if (host.disposed) return;
    upsertJobGalleryMessage(host, task.sessionId, item);
    observe(task, "settled");
    report(index, item, item.error ? "failed" : "succeeded");
  }

  // All threads are created before the first task enters the queue, so those that have to wait are
  // visible as queued too. The second of three tasks gets the position "2/3".
  for (const [index, task] of tasks.entries()) {
    createJobSession(host, task, `${index + 1}/${tasks.length}`, projectPath);
    observe(task, "started");
    report(index, task.item, "queued");
  }
  // Each task runs with its own session id as the execution context. The whole batch is tracked as
  // paid work until its last image has ended.
  const queue = host.promptCorvantaImageQueue;
  await host.paidWork.track(
    Promise.all(
      tasks.map((task, index) => queue.enqueue(() => executionContext.run(task.sessionId, run, task, index))),
    ),
  );
  // The pictures are in the workspace, and a failed save is tried again by itself.
  await host.saved().catch(() => {});
  // Threads deleted during the run are left out of the batch. If none is left, the response is
  // asked for with the first task's id.
  const live = items.filter(({ sessionId }) => host.sessions.has(sessionId!));
  return { ...currentResponse(host, (live[0] ?? items[0]!).sessionId!), promptCorvantaBatch: { batchId, items: live } };
}

/** Everything that can fail for nothing comes before the reservation. */
async function reserveBatch(host: CorvantaBackendHost, request: PromptCorvantaImageRequest) {
  // Checks the tasks, opens the wallet and prepares the folder, in that order, and only then asks
  // the relay for credits.
  const { batchId, tasks } = await prepareCreditTasks(host, request);
  const access = await openWallet(host).catch(refuse);
  const projectPath = await mediaProjectPath(host);
  const folder = resolveGeneratedImageBatchDir(projectPath, batchId);
  await prepareOutputFolder(folder, projectPath).catch((error) => {
    throw new Error(host.velmoraMediaFailure(error, null).message);
  });
  const { relay, wallet, options } = access;
  const reserved = await relayReservePromptCorvantaCredits(relay, wallet, { count: tasks.length }, options).catch(
    refuse,
  );
  // There are two batch ids. The relay's own goes into each credit for settling, while the one
  // from the request names the folder and is reported to the caller.
  const credits = reserved.itemIds.map((itemId) => ({ wallet, batchId: reserved.batchId, itemId }));
  return { batchId, tasks, projectPath, folder, access, credits };
}

/**
 * Has the return type never, so a catch with it leaves the type of the awaited value as it was. A
 * shortfall of 1 is told as one missing credit; an error without a shortfall gets the wallet's
 * general wording.
 */
function refuse(error: unknown): never {
  const shortfall = error instanceof RelayUnavailableError && error.details?.shortfall;
  throw new Error(
    shortfall ? `4K 次数不足，还差 ${shortfall} 次，请先兑换。` : walletFailure(error, IMAGE_CREDIT_TEXTS).message,
  );
}

/**
 * The name comes from the position alone, then is resolved against what the folder holds.
 */
const freePath = (folder: string, index: number) =>
  join(folder, resolveGeneratedImageFilename(resolveGeneratedImageBatchFilename(index, ""), folder));

/**
 * Turns one reserved credit into a finished item. Both ways out try to settle the credit, and a
 * failure is returned as an item with its error text.
 */
async function generate(
  host: CorvantaBackendHost,
  { item, sessionId, relayRequest, settings, size, references }: CreditTask,
  { relay, options }: WalletAccess,
  credit: ReservedCredit,
  choosePath: () => string,
): Promise<GalleryItem> {
  // A credit that can't be settled now is settled by the relay when its reservation expires.
  const settle = (outcome: "succeeded" | "failed") =>
    relaySettlePromptCorvantaCredit(relay, credit, { outcome }, options).catch(() => null);
  try {
    // The thread may have been deleted while the task waited in the queue. Throwing here skips the
    // relay's generation and settles the credit as failed.
    if (!host.sessions.has(sessionId)) throw new Error("创作线程已删除，这张图片没有提交。");
    // A start after a crash has to know that this credit may have been spent.
    await host.saved();
    const { data } = await relayGenerateImage(relay, relayRequest, { ...options, credit });
    // The path is chosen only now, right before the file is created, and not before the long wait
    // for the relay.
    const path = choosePath();
    await createFileAtomic(path, Buffer.from(data, "base64"));
    await normalizePromptCorvanta4KOutput(path, settings.aspectRatio, settings.resolution, settings.model);
    // Success is reported only after the picture is stored and has passed normalization. If either
    // throws, the credit is settled as failed. settle itself doesn't reject, so a picture that was
    // made stays completed even when the relay can't be reached.
    await settle("succeeded");
    return { ...item, status: "completed", path, label: `${basename(path)} · ${size.width}x${size.height}` };
  } catch (error) {
    // The relay's answer decides what the user reads about the credit. Without an answer there is
    // no status, and the text says that it is still being checked.
    const settled = (await settle("failed"))?.itemStatus;
    const text = isTimeout(error)
      ? promptCorvantaImageTimeoutFeedback(settled, references.length > 0)
      : `图片生成失败，${CREDIT_FATES[settled ?? "open"]}。（${reasonOf(error)}）`;
    return { ...item, status: "failed", error: text };
  }
}

/**
 * The first two keys are item statuses from the relay. The last stands for a settlement that gave
 * no status.
 */
const CREDIT_FATES = {
  released: "本次生成次数已退回",
  consumed: "本次生成次数已扣除",
  open: "生成次数是否退回仍在核实",
};

/**
 * A timeout can show in the failure kind, in the message or as a 504 from the relay or its
 * upstream. A 502 with the failure kind "timeout" therefore counts as well.
 */
function isTimeout(error: unknown): boolean {
  if (!(error instanceof RelayUnavailableError)) return false;
  return (
    /timeout/.test(`${error.failureKind} ${error.message}`) || [error.statusCode, error.upstreamStatus].includes(504)
  );
}

/**
 * The relay's own message is preferred; an empty one falls through to the general message.
 */
const reasonOf = (error: unknown) =>
  (error instanceof RelayUnavailableError && error.relayMessage) || errorMessage(error);
