/*
 * Runs one video job through the gateway and mirrors its stages in the job's thread. The context
 * is resolved first, then the item is shown as generating, then the order is placed or resumed,
 * and the outcome becomes an item with a note. The receipt store links one run to the next:
 * whether it holds a receipt decides if the checks for a new order are made and if a failure may
 * still turn out well. Errors of the generation step become outcomes, while a failed context, a
 * disposed host and a missing thread are thrown.
 */
import { join } from "node:path";
import type {
  VideoJobResponse,
  PromptCorvantaVideoGenerationRequest as VideoRequest,
} from "../../../../shared/media/generation.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import type { VelmoraMediaReceipt } from "../../../core/records/media-receipt-state.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { prepareVelmoraReferences } from "../../../velmora/media/prepare-references.ts";
import { VelmoraMediaError } from "../../../velmora/media-client/media-error.ts";
import type { VelmoraExecutionContext } from "../../../velmora/media-execution/generation.ts";
import type { VideoOptions, VideoResult } from "../../../velmora/media-execution/video-run.ts";
import { mediaProjectPath, ownerIdOf } from "../gateway/execution-context.ts";
import { causeOf, failureCode, velmoraSessionDeletedError } from "../gateway/failure-texts.ts";
import { failedItem, findGalleryItem, itemIn, withInfo } from "../gateway/gallery-session.ts";
import { notify } from "../gateway/notify.ts";
import { GENERATED_VIDEOS_FOLDER } from "../output/output-folders.ts";
import type { VideoListener } from "./queue-state.ts";
import type { PromptCorvantaVideoExecution } from "./run-video.ts";
import {
  gatewayJobId,
  gatewayReferences,
  newVideoSessionId,
  queuedVideoItem,
  velmoraVideoInput,
  velmoraVideoSnapshot,
} from "./video-request.ts";

/** An item, and the sentence that its thread shows beside it. */
interface Shown {
  item: GalleryItem;
  note?: string;
}

/** Fetching the result again would bring the same. */
const FINAL_CODES = [
  "video_too_large",
  "response_too_large",
  "invalid_video_data",
  "velmora_stopped",
  "input_conflict",
];
/** A task that the gateway doesn't find may not have reached all its servers yet. After this long it is gone. */
const MISSING_TASK_GRACE_MS = 3_600_000;

/** A job that is still "running" or "queued" in the answer has met a setback, and is to be run again. */
export async function runVelmoraVideoGen(
  host: CorvantaBackendHost,
  request: VideoRequest,
  listener?: VideoListener,
  execution: PromptCorvantaVideoExecution = {},
): Promise<VideoJobResponse> {
  const { signal: accountSignal } = host.velmoraMediaController;
  const context = await contextOf(host, request, execution);
  const { ownerFingerprint, logicalTaskId, sessionId } = context;
  // Read anew at each call, because the order may be submitted between the first look and a later
  // failure.
  const receipt = () => host.velmoraMediaReceiptStore.get(ownerFingerprint, logicalTaskId);
  const snapshot = (item: GalleryItem) => ({ ...velmoraVideoSnapshot(request, item), createdAtMs: context.createdAt });
  function show({ item, note }: Shown): void {
    // A paid video is still fetched into the workspace when its thread has been deleted.
    if (host.cancelledSessions.has(sessionId) || host.disposed) return;
    const session = host.velmoraTaskSession(sessionId, context.projectPath, request.prompt, "video");
    host.saveVelmoraGallery(session, item, "video", note);
    notify(listener, { item, job: snapshot(item) });
  }

  // A repeated run goes on with the item that its thread already shows. Later states are each
  // built from this item, not from the one shown last.
  const item =
    findGalleryItem(host.sessions.get(sessionId), "video", logicalTaskId) ??
    queuedVideoItem(request, logicalTaskId, sessionId);
  let shownVersion = 0;
  const showWork = (latest: VelmoraMediaReceipt | null) => {
    // Without a receipt the left side is undefined, which is not 0, so the first call still shows
    // the item. After that, a receipt of version 3 is shown once and skipped until its version
    // changes.
    if (latest?.version === shownVersion) return;
    shownVersion = latest?.version ?? 0;
    show({ item: itemIn("generating", item, latest) });
  };
  // Must come before the generation, which refuses a new order if the thread is not there.
  showWork(receipt());
  notify(execution.diagnostics, { sessionId, status: "running" });
  const { resumeOnly, beforeCreate, queueMode } = execution;
  // Either the account's signal or the caller's own ends the run. Which of them it was is told
  // apart below.
  const signal = AbortSignal.any([accountSignal, ...(execution.signal ? [execution.signal] : [])]);
  const outcome: Shown = await generate(host, request, context, {
    resumeOnly,
    beforeCreate,
    signal,
    onReceipt: showWork,
    // The queue's next job is ordered while this one is being made.
    ...(queueMode && { maxPolls: 1 }),
  }).then(
    ({ path, receipt }) => ({ item: { ...itemIn("completed", item, receipt), path } }),
    (error) => {
      // The choice matters for a paid video: "velmora_stopped" is among the final codes, so the
      // item fails, while an absent owner leaves it open to be fetched later.
      const reason = execution.signal?.aborted ? "velmora_stopped" : "velmora_owner_unavailable";
      // An error that says the order was submitted keeps its own code, even if the abort caused
      // it.
      const wasAborted = signal.aborted && !(error instanceof VelmoraMediaError && error.submitted);
      return setback(host, item, wasAborted ? new Error(reason) : error, receipt());
    },
  );
  if (host.disposed) throw new Error("host_disposed");
  show(outcome);
  const session = host.sessions.get(sessionId);
  const job = snapshot(outcome.item);
  // The job travels with the error, so that the caller still learns how it ended although there is
  // no thread to answer with.
  if (!session) throw Object.assign(velmoraSessionDeletedError(), { job });
  // A job that met a setback is "running" or "queued" here and sends neither of the two closing
  // events.
  if (job.status === "succeeded") notify(execution.diagnostics, { sessionId, status: "succeeded" });
  if (job.status === "failed")
    notify(execution.diagnostics, { sessionId, status: "failed", errorMessage: outcome.note });
  return { ...host.composeResponse(session), promptCorvantaVideoJob: job };
}

async function contextOf(
  host: CorvantaBackendHost,
  request: VideoRequest,
  execution: PromptCorvantaVideoExecution,
): Promise<VelmoraExecutionContext> {
  const id = gatewayJobId(request);
  const ownSessionId = request.continuationSessionId ?? newVideoSessionId();
  // An empty workspace path also falls back to the project path, hence "||" and not "??".
  const workspace = host.sessions.get(ownSessionId)?.workspacePath || (await mediaProjectPath(host));
  const folder = execution.outputDirectory ?? join(workspace, GENERATED_VIDEOS_FOLDER);
  const context = await host.velmoraExecutionContext(id, ownSessionId, folder, workspace);
  const ownerId = ownerIdOf(context.ownerFingerprint);
  // Without an expected wallet the owner is compared with itself and passes. A mismatch is thrown
  // before any order is placed.
  if ((execution.expectedWalletId ?? ownerId) !== ownerId) throw new Error("velmora_owner_unavailable");
  // The receipt is spread last, so its values win over the fresh context: a job resumed a day
  // later keeps its first creation time and project. A null receipt adds nothing.
  const { sessionId, projectPath, createdAt } = {
    ...context,
    ...host.velmoraMediaReceiptStore.get(context.ownerFingerprint, id),
  };
  // The thread that the request names goes before the one in the receipt, which in turn goes
  // before the new one.
  return { ...context, sessionId: request.continuationSessionId ?? sessionId, projectPath, createdAt };
}

async function generate(
  host: CorvantaBackendHost,
  request: VideoRequest,
  context: VelmoraExecutionContext,
  options: VideoOptions,
): Promise<VideoResult> {
  // Resuming sends no references, so their files need not exist any more.
  const references = options.resumeOnly ? [] : await prepareVelmoraReferences(gatewayReferences(request));
  const input = velmoraVideoInput(request, references, options.resumeOnly);
  // The checks are for a new order only. With a receipt the task is already known, and a refusal
  // now could cut it off from its result.
  if (!options.resumeOnly && !host.velmoraMediaReceiptStore.get(context.ownerFingerprint, context.logicalTaskId)) {
    await host.assertVelmoraMediaCreation(context, input.model);
    // The check above may take a while, and a stop during it must still prevent the order.
    options.signal?.throwIfAborted();
    // Nobody pays for a video whose thread was deleted while it waited.
    if (!host.sessions.has(context.sessionId)) throw velmoraSessionDeletedError();
  }
  const { pollIntervalMs } = host.options.mediaGateway ?? {};
  return host.velmoraMediaExecution.video(input, context, { ...options, pollIntervalMs });
}

/** A paid video that can still arrive is not shown as failed, which would invite a second order. */
function setback(
  host: CorvantaBackendHost,
  item: GalleryItem,
  error: unknown,
  receipt: VelmoraMediaReceipt | null,
): Shown {
  const code = failureCode(error);
  const isOwnerAway = code === "velmora_owner_unavailable";
  // There are three ways out. A submitted task that may still deliver stays "generating", one that
  // was never submitted because its owner is away goes back to "queued", and the rest fail.
  if (receipt && canStillArrive(receipt, error)) {
    const errorCode = isOwnerAway ? code : "velmora_video_pending";
    // The provider's texts for an HTTP status ask for a retry, which is what the user must not do here.
    const cause = (code !== "http_error" && causeOf(error)) || "暂时无法从 Velmora 取回视频。";
    const note = `${cause}任务已提交，会自动继续获取，不会再次扣费。`;
    return { item: withInfo(itemIn("generating", item, receipt), { errorCode }), note };
  }
  // Without a receipt nothing was ordered, so the job can wait for its owner at no cost.
  if (!receipt && isOwnerAway) {
    return {
      item: withInfo(itemIn("queued", item), { errorCode: code }),
      note: `${causeOf(error)}任务尚未提交，未扣费。`,
    };
  }
  const failure = host.velmoraMediaFailure(error, receipt);
  return { item: failedItem(item, failure, receipt), note: failure.message };
}

function canStillArrive({ support, generation, createdAt }: VelmoraMediaReceipt, error: unknown): boolean {
  // Without a task id there is nothing to ask the gateway for, and a task it has ended won't
  // deliver.
  if (!support.velmoraTaskId || generation === "failed" || generation === "cancelled") return false;
  const isMissing = error instanceof VelmoraMediaError && (error.httpStatus === 404 || error.httpStatus === 410);
  // For a 404 or 410 only the age counts: 20 minutes after creation, 1,200,000 is below 3,600,000
  // and the job stays open, but after two hours it fails. Other errors keep it open unless their
  // code is final.
  return isMissing ? Date.now() - createdAt < MISSING_TASK_GRACE_MS : !FINAL_CODES.includes(failureCode(error));
}
