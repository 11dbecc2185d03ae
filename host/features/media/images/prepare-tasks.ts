// Checks a whole batch before any of it is shown or paid for.

import { createHash, randomUUID } from "node:crypto";
import { stat } from "node:fs/promises";
import { basename } from "node:path";
import { gatewayBilling, velmoraBillingContract } from "../../../../shared/account/media-billing.ts";
import { velmoraMediaModel } from "../../../../shared/account/media-models.ts";
import type { PromptCorvantaImageRequest, PromptCorvantaImageTask } from "../../../../shared/media/generation.ts";
import { isSafeIdentifier } from "../../../../shared/media/identifiers.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../shared/media/image-feedback.ts";
import { clampPromptCorvantaImageCount } from "../../../../shared/media/image-models.ts";
import {
  MAX_PROMPT_CORVANTA_REFERENCE_IMAGES,
  PROMPT_CORVANTA_REFERENCE_MAX_BYTES,
} from "../../../../shared/media/reference-limits.ts";
import { draftSessionId } from "../../../../shared/media/revision/identity.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import { mediaIdentity } from "../../../core/records/media-receipt-state.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { VelmoraImageInput, VelmoraReference } from "../../../velmora/media/media-input.ts";
import { prepareVelmoraReferences } from "../../../velmora/media/prepare-references.ts";
import { imageSize } from "../../../velmora/media-client/image-request.ts";
import type { VelmoraExecutionContext } from "../../../velmora/media-execution/generation.ts";
import { mediaProjectPath, ownerIdOf } from "../gateway/execution-context.ts";
import { itemIn } from "../gateway/gallery-session.ts";
import { unsubmittedTask } from "../gateway/media-tasks.ts";
import { receiptsOfSession } from "../gateway/session-ownership.ts";
import { resolveGeneratedImageBatchDir } from "../output/output-folders.ts";

/**
 * A checked task on its way from prepareBatch through acceptTasks to showTask and generate. The
 * entries of paths and roles belong together by index.
 */
export interface PreparedTask {
  input: VelmoraImageInput;
  context: VelmoraExecutionContext;
  item: GalleryItem;
  paths: string[];
  roles: string[];
  preservedConstraints: string[];
  /** The user has written the prompt in a thread that exists. */
  continues: boolean;
  /**
   * The picture of an earlier, identical order can still be had, so input.references is empty and
   * the execution is told only to resume.
   */
  resumeOnly: boolean;
}

interface Batch {
  request: PromptCorvantaImageRequest;
  batchId: string;
  projectPath: string;
  expectedOwnerId?: string;
}

const MAX_TASKS = 4;
/**
 * The id becomes a folder name, so the pattern leaves no room for dots or slashes. A generated id
 * passes with the 36 characters of its UUID, while "prompt-corvanta-abc" fails with 3 characters
 * where 8 are needed.
 */
const BATCH_ID = /^prompt-corvanta-[a-z0-9-]{8,120}$/;
/**
 * Covers the job ids that contextOf makes for new threads, as well as draft threads.
 */
const CONTINUABLE_SESSION = /^prompt-corvanta-(?:job|draft)-/;

export async function prepareBatch(
  host: CorvantaBackendHost,
  request: PromptCorvantaImageRequest,
  expectedOwnerId?: string,
): Promise<{ batchId: string; tasks: PreparedTask[] }> {
  if (velmoraBillingContract(request) !== "velmora") throw new Error("invalid_velmora_billing_contract");
  // A batch id of nothing but spaces counts as missing, because the trimmed text is empty and ||
  // passes it over.
  const batchId = request.batchId?.trim() || `prompt-corvanta-${randomUUID()}`;
  if (!BATCH_ID.test(batchId)) throw new Error("invalid_velmora_task_id");
  // Without a list of tasks the request itself serves as each task: a count of 3 gives three equal
  // orders, which differ only in the ids derived from their index.
  const given = request.tasks?.length
    ? request.tasks
    : Array.from({ length: clampPromptCorvantaImageCount(request.count) }, () => request);
  if (given.length > MAX_TASKS) throw new Error("velmora_image_task_limit");
  const batch = { request, batchId, projectPath: await mediaProjectPath(host), expectedOwnerId };
  // One task that fails its checks rejects the whole batch, before acceptTasks has registered any
  // of it.
  const tasks = await Promise.all(given.map((task, index) => prepareTask(host, batch, task, index)));
  // Each context is fetched on its own, so the tasks could come back with different owners. A
  // batch must belong to one.
  if (new Set(tasks.map(({ context }) => context.ownerFingerprint)).size > 1)
    throw new Error("velmora_owner_unavailable");
  // Receipts and registered orders are found by owner and task id, so two tasks with the same id
  // would share one entry.
  if (new Set(tasks.map(({ item }) => item.id)).size < tasks.length) throw new Error("invalid_velmora_task_id");
  return { batchId, tasks };
}

async function prepareTask(
  host: CorvantaBackendHost,
  batch: Batch,
  task: PromptCorvantaImageTask,
  index: number,
): Promise<PreparedTask> {
  const { request, batchId } = batch;
  // A task without billing fields of its own falls under the contract of the request, which
  // prepareBatch has checked. If it has either field, it must itself come out as velmora.
  const isBilled = task.billingMode !== undefined || task.billingVersion !== undefined;
  if (isBilled && velmoraBillingContract(task) !== "velmora") throw new Error("invalid_velmora_billing_contract");
  const model = task.model ?? request.model ?? "";
  if (velmoraMediaModel(model)?.kind !== "image") throw new Error("invalid_velmora_image_model");
  // The id depends only on the batch id and the position: index 0 of "prompt-corvanta-abcdefgh"
  // gives "prompt-corvanta-abcdefgh-1". A repeated request with the same batch id therefore finds
  // its earlier receipts.
  const taskId = task.taskId ?? `${batchId}-${index + 1}`;
  if (!isSafeIdentifier(taskId)) throw new Error("invalid_velmora_task_id");
  // A list with entries wins over the single path; an empty list falls back to it.
  const paths = task.referenceImagePaths?.length
    ? task.referenceImagePaths
    : task.referenceImagePath
      ? [task.referenceImagePath]
      : [];
  if (paths.length > MAX_PROMPT_CORVANTA_REFERENCE_IMAGES) throw new Error("velmora_image_reference_limit");
  const continuationId = task.continuationSessionId || request.continuationSessionId;
  // Needed before the receipt can be read, because the context supplies the owner's fingerprint.
  const context = await contextOf(host, batch, taskId, continuationId);

  const prompt = (task.prompt ?? "").trim();
  const { aspectRatio } = task;
  const resolution = task.resolution ?? request.resolution ?? "4K";
  const roles = task.referenceImageRoles ?? request.referenceImageRoles ?? [];
  const preservedConstraints = task.preservedConstraints ?? request.preservedConstraints ?? [];
  // Stored receipts hold the fingerprint, so these members and their order must never change.
  const content = JSON.stringify({
    model,
    prompt,
    aspectRatio,
    resolution,
    references: paths,
    roles,
    preservedConstraints,
  });
  // The hash covers the values after the request's defaults were applied, so an inherited setting
  // and the same one given on the task are equal. A missing aspect ratio is left out of the JSON
  // and so hashes differently from an empty one. Reference files count by path, not by content.
  context.requestFingerprint = createHash("sha256").update(content).digest("hex");
  const receipt = host.velmoraMediaReceiptStore.get(context.ownerFingerprint, taskId);
  assertSameRequest(receipt, context);
  // A receipt without a fingerprint passes the comparison above but can't prove that the order is
  // the same, so it never leads to a mere resume.
  const resumeOnly = Boolean(receipt?.requestFingerprint && (await host.velmoraMediaExecution.hasImage(receipt)));
  // A resumed picture needs no references, so it can still be fetched after the user has moved or
  // deleted those files.
  const references = resumeOnly ? [] : await loadReferences(paths);
  const input = { model, prompt, aspectRatio: aspectRatio ?? "", resolution, references };
  // Also refuses a ratio that the model can't draw.
  imageSize(input);

  const promptCorvanta = {
    batchId,
    batchItemIndex: index,
    taskId,
    aspectRatio,
    referenceImagePath: paths[0] ?? null,
    referenceImagePaths: paths,
    referenceImageName: paths[0] ? basename(paths[0]) : null,
    inspiration: task.inspiration ?? request.inspiration ?? null,
    model,
    resolution,
    ...gatewayBilling,
  };
  const item: GalleryItem = { id: taskId, path: "", label: `${taskId}.png`, prompt, status: "queued", promptCorvanta };
  return {
    input,
    context,
    item,
    paths,
    roles,
    preservedConstraints,
    continues: context.sessionId === continuationId,
    resumeOnly,
  };
}

async function contextOf(host: CorvantaBackendHost, batch: Batch, taskId: string, continuationId?: string | null) {
  // Stays undefined when the thread is gone, and then a new job id is made below.
  const continued = continuationId ? host.sessions.get(continuationId) : undefined;
  // The thread that kept the draft may have been deleted since, which is no reason to refuse the picture.
  const isOwnDraft = continuationId === draftSessionId("image", taskId);
  // A continuation must name an existing thread with a fitting id. The one exception is the draft
  // thread of this very task, which may be missing.
  if (continuationId && !isOwnDraft && !(continued && CONTINUABLE_SESSION.test(continuationId)))
    throw new Error("invalid_velmora_continuation");
  const sessionId = continued?.id ?? `prompt-corvanta-job-${randomUUID()}`;
  // A continued thread keeps its pictures in its own workspace, even if the current project is
  // another one.
  const projectPath = continued?.workspacePath || batch.projectPath;
  const folder = resolveGeneratedImageBatchDir(projectPath, batch.batchId);
  const context = await host.velmoraExecutionContext(taskId, sessionId, folder, projectPath);
  const owner = context.ownerFingerprint;
  // Without an expected owner, whichever owner the context reports is accepted.
  const isExpected = !batch.expectedOwnerId || batch.expectedOwnerId === ownerIdOf(owner);
  // One receipt of another owner in the continued thread is enough to refuse it, so that a thread
  // doesn't mix the orders of two owners. A new thread needs no such check.
  const holdsForeign =
    continued && receiptsOfSession(host, sessionId).some(({ ownerFingerprint }) => ownerFingerprint !== owner);
  if (!isExpected || holdsForeign) throw new Error("velmora_owner_unavailable");
  return context;
}

async function loadReferences(paths: string[]): Promise<VelmoraReference[]> {
  for (const path of paths) {
    // The size is checked before the files are prepared. The limit itself is already too large,
    // and a file that can't be found rejects here too.
    if ((await stat(path)).size >= PROMPT_CORVANTA_REFERENCE_MAX_BYTES)
      throw new Error(PROMPT_CORVANTA_IMAGE_FEEDBACK.referenceTooLarge);
  }
  return prepareVelmoraReferences(paths.map((path) => ({ path })));
}

function assertSameRequest(
  earlier: { requestFingerprint?: string } | null | undefined,
  context: VelmoraExecutionContext,
): void {
  // No earlier order, or one without a fingerprint, raises no conflict.
  if (earlier?.requestFingerprint && earlier.requestFingerprint !== context.requestFingerprint)
    throw new Error("input_conflict");
}

/**
 * Registers the tasks. One that was ordered before takes over the thread and the folder of that order. There is no wait
 * in here, so two orders that arrive together can't both be the first.
 */
export function acceptTasks(host: CorvantaBackendHost, prepared: PreparedTask[]): PreparedTask[] {
  // All tasks are joined before the first is registered, so a conflict in the last one leaves no
  // entry of this batch behind.
  const tasks = prepared.map((task) => joinEarlierOrder(host, task));
  for (const { context, input } of tasks) {
    const { ownerFingerprint, siteId, logicalTaskId, sessionId, createdAt } = context;
    const task = unsubmittedTask({ siteId, logicalTaskId, sessionId, kind: "image", model: input.model, createdAt });
    host.velmoraAcceptedImages.set(mediaIdentity(ownerFingerprint, logicalTaskId), { context, task });
  }
  return tasks;
}

function joinEarlierOrder(host: CorvantaBackendHost, task: PreparedTask): PreparedTask {
  const { ownerFingerprint, logicalTaskId } = task.context;
  // Read again, because other orders may have stored a receipt while prepareTask was waiting.
  const receipt = host.velmoraMediaReceiptStore.get(ownerFingerprint, logicalTaskId);
  const running = host.velmoraAcceptedImages.get(mediaIdentity(ownerFingerprint, logicalTaskId))?.context;
  for (const earlier of [receipt, running]) assertSameRequest(earlier, task.context);
  // Later spreads win: a running order comes before a receipt, and a receipt before the new
  // context. If the task has thread A, the receipt B and the running order C, the result is C.
  const { sessionId, outputDirectory, projectPath, createdAt } = { ...task.context, ...receipt, ...running };
  return {
    ...task,
    context: { ...task.context, sessionId, outputDirectory, projectPath, createdAt },
    item: { ...itemIn("queued", task.item, receipt), sessionId },
    // A second click is not a second prompt.
    continues: task.continues && !running,
  };
}
