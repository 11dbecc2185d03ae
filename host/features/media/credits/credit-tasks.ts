// Checks an image request before any credit is reserved for it. The messages of its failures are for the user.
import { randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import { basename } from "node:path";
import type { PromptCorvantaImageRequest, PromptCorvantaImageTask } from "../../../../shared/media/generation.ts";
import { isSafeIdentifier } from "../../../../shared/media/identifiers.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../shared/media/image-feedback.ts";
import { clampPromptCorvantaImageCount, isPromptCorvantaImageModel } from "../../../../shared/media/image-models.ts";
import {
  isImageResolution,
  isPromptCorvantaAspectRatio,
  promptCorvantaImageTargetPixels,
} from "../../../../shared/media/image-sizes.ts";
import {
  MAX_PROMPT_CORVANTA_REFERENCE_IMAGES,
  PROMPT_CORVANTA_REFERENCE_MAX_BYTES,
} from "../../../../shared/media/reference-limits.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import { statsOf } from "../../../core/path-identity.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { promptCorvantaImageRequestError } from "../../../providers/relay/image-request.ts";
import { imageTypeOf } from "../../../providers/structured/image-types.ts";

const MAX_TASKS = 4;

/**
 * Derived from what prepareTask returns, so a field added there reaches the job threads and the
 * generation without a second declaration.
 */
export type CreditTask = Awaited<ReturnType<typeof prepareTask>>;

export async function prepareCreditTasks(host: CorvantaBackendHost, request: PromptCorvantaImageRequest) {
  // What is left after taking out the id, the count and the list serves as defaults for each task.
  const { batchId: given, count, tasks: listed, ...defaults } = request;
  const batchId = given?.trim() || `prompt-corvanta-${randomUUID()}`;
  // A list of tasks wins over the count. Without one, the count yields empty tasks that take
  // everything from the defaults.
  const asked = listed?.length ? listed : Array.from({ length: clampPromptCorvantaImageCount(count) }, () => ({}));
  if (asked.length > MAX_TASKS) throw new Error(`一次最多生成 ${MAX_TASKS} 张图片。`);
  // A task's own fields override the defaults. With the prompt "A cat" on the request, a task
  // without a prompt draws the cat and a task with the prompt "slow" keeps its own.
  const tasks = await Promise.all(
    asked.map((task, index) => prepareTask(host, { ...defaults, ...task }, batchId, index)),
  );
  // A set drops duplicates, so two tasks with the same id leave fewer ids than tasks and the batch
  // is refused. The ids have to differ because each one names a gallery.
  const ids = new Set(tasks.map(({ taskId }) => taskId));
  // The batch's id becomes the name of a folder.
  if (
    !/^prompt-corvanta-[a-z0-9-]{8,120}$/.test(batchId) ||
    ids.size < tasks.length ||
    ![...ids].every(isSafeIdentifier)
  ) {
    throw new Error("任务标识无效，请重新打开创作页。");
  }
  return { batchId, tasks };
}

async function prepareTask(host: CorvantaBackendHost, task: PromptCorvantaImageTask, batchId: string, index: number) {
  // A task without an id gets the batch's id and its position counted from 1, so these ids differ
  // within a batch.
  const { taskId = `${batchId}-${index + 1}`, aspectRatio = "1:1", model = "auto", resolution = "4K" } = task;
  const prompt = task.prompt?.trim();
  if (!prompt) throw new Error("请先输入 Prompt。");
  const isKnown =
    isPromptCorvantaAspectRatio(aspectRatio) && isPromptCorvantaImageModel(model) && isImageResolution(resolution);
  // A request that names another way to pay must never spend credits instead.
  if (!isKnown || task.billingMode !== undefined || task.billingVersion !== undefined) {
    throw new Error("不支持所选的模型、比例或计费方式，请重新选择。");
  }
  const settings = { aspectRatio, model, resolution };
  // The same size goes to the relay and later into the picture's label and the thread's next step.
  const size = promptCorvantaImageTargetPixels(aspectRatio, resolution, model);
  const references = await readReferences(task);
  // The relay gets only the type and the data of each picture. Path and role stay on this side for
  // the thread.
  const referenceImages = references.map(({ mimeType, data }) => ({ mimeType, data }));
  const relayRequest = { prompt, ...settings, size: `${size.width}x${size.height}`, referenceImages };
  const refusal = promptCorvantaImageRequestError(relayRequest);
  if (refusal) throw new Error(refusal);

  const { continuationSessionId: continued, inspiration = null, preservedConstraints } = task;
  // Only an existing job or draft thread can be continued. Without this check an id from the
  // request could put the order into a thread of another kind.
  if (continued && !(/^prompt-corvanta-(?:job|draft)-/.test(continued) && host.sessions.has(continued))) {
    throw new Error("原创作线程已不可用，请重新打开创作页。");
  }
  // The new id carries the job prefix that the check above accepts, so this thread can be
  // continued later.
  const sessionId = continued || `prompt-corvanta-job-${randomUUID()}`;
  const paths = references.map(({ path }) => path);
  const promptCorvanta = {
    ...{ batchId, batchItemIndex: index, taskId, ...settings, inspiration },
    referenceImagePath: paths[0] ?? null,
    referenceImagePaths: paths,
    referenceImageName: paths[0] ? basename(paths[0]) : null,
  };
  // The path stays empty until generate returns the finished picture; the later states are copies
  // of this item with other fields.
  const item: GalleryItem = {
    id: taskId,
    path: "",
    label: `${taskId}.png`,
    prompt,
    status: "queued",
    sessionId,
    promptCorvanta,
  };
  return {
    taskId,
    sessionId,
    prompt,
    settings,
    size,
    references,
    preservedConstraints,
    inspiration,
    relayRequest,
    item,
  };
}

async function readReferences({
  referenceImagePaths,
  referenceImagePath,
  referenceImageRoles,
}: PromptCorvantaImageTask) {
  // The list of paths wins over the single path, and an empty list counts as not given.
  const paths = referenceImagePaths?.length ? referenceImagePaths : referenceImagePath ? [referenceImagePath] : [];
  if (paths.length > MAX_PROMPT_CORVANTA_REFERENCE_IMAGES) {
    throw new Error(`参考图片最多 ${MAX_PROMPT_CORVANTA_REFERENCE_IMAGES} 张。`);
  }
  // Promise.all keeps the order of the paths, so each role stays with the picture at its index.
  return Promise.all(
    paths.map(async (path, index) => ({ path, role: referenceImageRoles?.[index], ...(await readReference(path)) })),
  );
}

async function readReference(path: string): Promise<{ mimeType: string; data: string }> {
  const stats = statsOf(path);
  if (!stats?.isFile()) throw new Error(`参考图不存在：${path}`);
  // The size is checked before the file is read, so a huge file never gets into memory. A file of
  // exactly the limit is refused too.
  if (stats.size >= PROMPT_CORVANTA_REFERENCE_MAX_BYTES)
    throw new Error(PROMPT_CORVANTA_IMAGE_FEEDBACK.referenceTooLarge);
  const bytes = await readFile(path);
  // The type comes from the file's bytes and not from its extension. A GIF is recognized, but
  // refused like an unknown type.
  const mimeType = imageTypeOf(bytes);
  if (!mimeType || mimeType === "image/gif") throw new Error("参考图片仅支持 PNG、JPG 或 WebP。");
  return { mimeType, data: bytes.toString("base64") };
}
