// The desktop keeps no list of its generations. They are found in the galleries of the threads, and in the receipts of
// the account that is connected.
import { velmoraBillingContract } from "../../../../shared/account/media-billing.ts";
import { velmoraMediaModel } from "../../../../shared/account/media-models.ts";
import type { PromptCorvantaMediaTask } from "../../../../shared/media/generation.ts";
import { isText } from "../../../../shared/rules.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import { failureCode, UNCERTAIN_CODES } from "./failure-code.ts";
import type { MediaTask } from "./media-task.ts";
import {
  loadSessionsBounded,
  type MediaSession,
  promptCorvantaSessionIds,
  type SessionLoader,
  type SessionSummary,
} from "./sessions-to-read.ts";

/** Made in a thread by the agent as well, so its name alone tells nothing about who paid. */
const MODEL_OF_THREADS = "gemini-nano-banana-2.1";

/** Newest first. With `evidence`, what another account has paid for is left out. */
export async function collectDesktopMediaTasks(
  summaries: readonly SessionSummary[],
  loadSession: SessionLoader,
  evidence?: { tasks: readonly PromptCorvantaMediaTask[] },
): Promise<MediaTask[]> {
  // A date that doesn't parse gives NaN, which `|| 0` turns into 0 so that the sort below still
  // compares numbers. The map also tells which threads were asked for.
  const updatedAt = new Map(summaries.map((summary) => [summary.id, Date.parse(summary.updatedAt) || 0]));
  // Without `evidence` this is an empty map. No item then finds a receipt, and the loop over the
  // receipts adds nothing.
  const receipts = new Map(
    evidence?.tasks.map((receipt) => [keyOf(receipt.sessionId, receipt.logicalTaskId), receipt]),
  );
  // Keyed by thread and task, because a task's id is unique only in its thread. A later message
  // with the same key replaces the earlier attempt.
  const tasks = new Map<string, MediaTask>();

  for (const session of await loadSessionsBounded(promptCorvantaSessionIds(summaries), loadSession)) {
    // A thread that couldn't be read is null here. The check of the id is what allows
    // `updatedAt.get(session.id)!` further down.
    if (!session || !updatedAt.has(session.id)) continue;
    for (const { item, info, messageId } of generatedItems(session)) {
      const jobId = text(info.jobId);
      const taskId = text(info.taskId);
      // A video goes by its job. An image goes by its `taskId` only if this thread has a receipt
      // under it, otherwise by the item's own id.
      const logicalId = jobId ?? (taskId && receipts.has(keyOf(session.id, taskId)) ? taskId : item.id);
      const isBilled = velmoraBillingContract(info) === "velmora";
      const receipt = isBilled ? receipts.get(keyOf(session.id, logicalId)) : undefined;
      // Only with `evidence` does a missing receipt mean that the account didn't pay. Without it,
      // gateway items stay in the list.
      if (evidence && !receipt && isOfGateway(info)) continue;

      const id = receipt?.logicalTaskId ?? jobId ?? item.id;
      const key = keyOf(session.id, id);
      // A retry keeps the `createdAt` of the attempt it replaces, so it doesn't jump to the top. A
      // receipt's own time replaces both in `applyReceipt`.
      const task: MediaTask = {
        ...taskOf(item, info, id),
        input: { ...info, prompt: item.prompt, sessionId: session.id },
        createdAt: tasks.get(key)?.createdAt ?? timeIn(messageId),
        updatedAt: updatedAt.get(session.id)!,
      };
      tasks.set(key, receipt ? applyReceipt(receipt, task) : task);
    }
  }
  // Receipts that no gallery item has claimed, for example because their thread wasn't among those
  // read or couldn't be loaded, become tasks with only a thread and a model as input.
  for (const [key, receipt] of receipts) {
    if (!tasks.has(key)) tasks.set(key, applyReceipt(receipt));
  }
  const time = ({ createdAt, updatedAt }: MediaTask) => createdAt ?? updatedAt;
  return [...tasks.values()].sort((a, b) => time(b) - time(a));
}

/** What the receipt knows wins over the gallery, which may lag behind or belong to an earlier attempt. */
export function applyReceipt(receipt: PromptCorvantaMediaTask, found?: MediaTask): MediaTask {
  const { logicalTaskId: id, kind, sessionId, model, createdAt, generation, delivery, submission } = receipt;
  const status = statusOf(receipt);
  const isUnavailable = receipt.errorCode === "velmora_model_unavailable";
  // An unavailable model is the one reason taken from the receipt. Otherwise the gallery's error
  // stands, and "provider_rejected" fills in where the gallery has none. It is used only if the
  // status is "failed".
  const error = isUnavailable ? { code: receipt.errorCode! } : (found?.error ?? { code: "provider_rejected" });
  return {
    id,
    kind,
    status,
    input: { ...found?.input, sessionId, model },
    createdAt,
    updatedAt: found?.updatedAt ?? createdAt,
    error: status === "failed" ? error : null,
    result: delivery === "delivered" && found?.result ? { url: found.result.url, model } : null,
    generation,
    delivery,
    submission,
    billing: receipt.billing,
    support: receipt.support,
  };
}

/**
 * The order of the checks matters: a final outcome of the generation comes before an unknown
 * submission, so a refused order with `submission: "unknown"` is "failed" and not "unknown".
 */
function statusOf({ kind, generation, submission }: PromptCorvantaMediaTask): MediaTask["status"] {
  if (generation === "succeeded") return "succeeded";
  if (generation === "failed" || generation === "cancelled") return "failed";
  if (submission === "unknown") return "unknown";
  if (generation === "generating") return "running";
  // The gateway answers the order of an image only once it is made.
  return kind === "image" && submission === "submitted" ? "succeeded" : "queued";
}

interface GeneratedItem {
  item: GalleryItem;
  info: Record<string, unknown>;
  messageId: string;
}

/**
 * Yields in the order of the messages, on which the replacement of earlier attempts relies. Items
 * without a `promptCorvanta` record are passed over.
 */
function* generatedItems({ messages }: MediaSession): Generator<GeneratedItem> {
  for (const { id, blocks = [] } of messages) {
    for (const block of blocks) {
      if (block.kind !== "image_gallery" && block.kind !== "video_gallery") continue;
      for (const item of block.items) {
        if (item.promptCorvanta) yield { item, info: item.promptCorvanta, messageId: id };
      }
    }
  }
}

function taskOf(
  item: GalleryItem,
  info: Record<string, unknown>,
  id: string,
): Pick<MediaTask, "id" | "kind" | "status" | "providerTaskId" | "error" | "result"> {
  // Also computed for items that haven't failed, where it is usually the fallback
  // "provider_rejected". It reaches the task only through `error`, or as an uncertain code in
  // `statusOfItem`.
  const code = failureCode(text(info.errorCode), item.error);
  const isVideo = text(info.jobId) !== undefined;
  const [providerTaskId, supportId] = [text(info.providerTaskId), text(info.supportId)];
  // May be false, undefined or a record. Spreading the first two adds no member, so `supportId`
  // appears only for an image, and only if it differs from the task's id.
  const support = !isVideo && supportId && supportId !== id && { supportId };
  const model = text(info.model);
  return {
    id,
    kind: isVideo ? "video" : "image",
    status: statusOfItem(item, code),
    ...(isVideo && providerTaskId && providerTaskId !== id && { providerTaskId }),
    error: item.error || item.status === "failed" ? { code, ...support } : null,
    result: item.status === "completed" ? { url: item.path, ...(!isVideo && model && { model }), ...support } : null,
  };
}

/**
 * A finished file outweighs an uncertain code, but that code outweighs "failed" and "generating":
 * a failed item with "execution_uncertain" is "unknown". "queued" and "failed" pass through
 * unchanged.
 */
function statusOfItem({ status }: GalleryItem, code: string): MediaTask["status"] {
  if (status === "completed") return "succeeded";
  if (UNCERTAIN_CODES.has(code)) return "unknown";
  return status === "generating" ? "running" : status;
}

/**
 * One sign is enough. An item without billing fields still counts by its model, except for the
 * model that threads use as well.
 */
function isOfGateway({ billingMode, billingVersion, providerId, model }: Record<string, unknown>): boolean {
  return (
    billingMode === "velmora" ||
    (billingVersion ?? null) !== null ||
    providerId === "velmora" ||
    (isText(model) && model !== MODEL_OF_THREADS && velmoraMediaModel(model) !== undefined)
  );
}

/** The host puts the time of a message into its id. */
function timeIn(messageId: string): number | undefined {
  // "message-1767225600000-x" gives 1767225600000. An id of another shape gives undefined, and the
  // task is then sorted by its thread's `updatedAt`.
  const digits = /^\w+-(\d{13})-./.exec(messageId)?.[1];
  return digits ? Number(digits) : undefined;
}

const keyOf = (sessionId: string, taskId: string): string => `${sessionId}:${taskId}`;
/**
 * An empty string becomes undefined, so that the `??` chains above go on to the next candidate.
 */
const text = (value: unknown): string | undefined => (isText(value) && value ? value : undefined);
