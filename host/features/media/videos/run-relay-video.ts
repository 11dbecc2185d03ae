/*
 * Runs one video job through the relay: creates or resumes it, polls until the file is ready, then
 * checks and stores the file. The function resolves the wallet, the thread and the item, and hands
 * them to a run object that holds the item, the relay's last answer and whether an order may be
 * out. Each step passes through one method that updates the item, the thread and the listener
 * together. When a step fails, those fields decide whether the job has failed or its fate is still
 * open. Failures inside the run come back as a job, unless the host is disposed.
 */
import { mkdir, readFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { safeSupportId } from "../../../../shared/account/support-id.ts";
import type {
  PromptCorvantaVideoJobSnapshot,
  VideoJobResponse,
  PromptCorvantaVideoGenerationRequest as VideoRequest,
} from "../../../../shared/media/generation.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../shared/media/image-feedback.ts";
import { DEFAULT_VIDEO_PROVIDER, isVideoProviderId } from "../../../../shared/media/video-providers.ts";
import { promptCorvantaVideoRequestError } from "../../../../shared/media/video-request.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import type { RuntimeSummary } from "../../../../shared/session/progress/runtime-summary.ts";
import { createRuntimeSummary } from "../../../core/records/runtime-summary.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { RelayUnavailableError } from "../../../providers/relay/relay-errors.ts";
import type { Relay, RelayOptions } from "../../../providers/relay/relay-request.ts";
import {
  relayCreatePromptCorvantaVideoJob,
  relayDownloadPromptCorvantaVideoArtifact,
  relayPromptCorvantaVideoJobStatus,
} from "../../../providers/relay/relay-video-jobs.ts";
import type { RelayVideoJob } from "../../../providers/relay/video-job.ts";
import { prepareOutputFolder } from "../../../velmora/media/output-folder.ts";
import { isVerifiedMp4 } from "../../../velmora/media/signatures.ts";
import type { WalletCredentials } from "../../../velmora/stores/wallet-store.ts";
import { creditRelay } from "../credits/wallet.ts";
import { mediaProjectPath } from "../gateway/execution-context.ts";
import { causeOf, failureCode } from "../gateway/failure-texts.ts";
import { findGalleryItem, gallerySummary, itemIn, withInfo } from "../gateway/gallery-session.ts";
import { notify } from "../gateway/notify.ts";
import { GENERATED_VIDEOS_FOLDER } from "../output/output-folders.ts";
import type { VideoListener } from "./queue-state.ts";
import { promptCorvantaProviderSupportId, promptCorvantaVideoRelayErrorMessage } from "./relay-messages.ts";
import { failedVideoSummary, saveRelayGallery, showQueuedRelayVideo, VIDEO_QUEUED } from "./relay-session.ts";
import type { PromptCorvantaVideoExecution } from "./run-video.ts";
import {
  chooseVideoJobId,
  newVideoSessionId,
  queuedVideoItem,
  relayReferences,
  videoSnapshot,
} from "./video-request.ts";

/**
 * The first request goes out without a wait, so 360 polls have 359 pauses of 5 seconds, just under
 * 30 minutes plus the time of the requests.
 */
const MAX_POLLS = 360;
const POLL_INTERVAL_MS = 5_000;
const { submissionUncertain } = PROMPT_CORVANTA_IMAGE_FEEDBACK;

export async function runRelayVideo(
  host: CorvantaBackendHost,
  request: VideoRequest,
  listener: VideoListener | undefined,
  execution: PromptCorvantaVideoExecution,
): Promise<VideoJobResponse> {
  execution.signal?.throwIfAborted();
  // A failure to read the credentials counts as having none. If a certain wallet is expected, that
  // throws before a thread exists; otherwise the run reports it in the thread.
  const wallet = await host.options.promptCorvantaWalletCredentials?.().catch(() => undefined);
  if (execution.expectedWalletId && wallet?.walletId !== execution.expectedWalletId)
    throw new Error("video_queue_owner_unavailable");
  const sessionId = request.continuationSessionId ?? newVideoSessionId();
  const projectPath = host.sessions.get(sessionId)?.workspacePath || (await mediaProjectPath(host));
  const jobId = chooseVideoJobId(request);
  const shown = findGalleryItem(host.sessions.get(sessionId), "video", jobId);
  const item = shown ?? queuedVideoItem(request, jobId, sessionId);
  // An item that is already shown keeps its state, and a deleted thread is not brought back.
  if (!shown && !host.cancelledSessions.has(sessionId)) showQueuedRelayVideo(host, item, projectPath);

  const relay = (await creditRelay(host)) ?? host.providerSettings.webTools;
  const run = new RelayVideoRun(host, relay, request, item, listener, execution);
  notify(execution.diagnostics, { sessionId, status: "running" });
  // The file is named after the job, so a resumed run writes to the same place, and the repair
  // after a crash can find it there.
  const job = await run.toEnd(
    wallet,
    join(execution.outputDirectory ?? join(projectPath, GENERATED_VIDEOS_FOLDER), `${jobId}.mp4`),
    projectPath,
  );
  // Looked up after the run, because the thread may have been deleted meanwhile. The job is
  // returned either way.
  const session = host.sessions.get(sessionId);
  const response = session
    ? host.composeResponse(session)
    : host.composeUnavailableResponse(sessionId, "视频任务记录暂不可用。");
  return { ...response, promptCorvantaVideoJob: job };
}

/** One run of a job at the relay, which it mirrors in the job's gallery item. */
class RelayVideoRun {
  readonly #host: CorvantaBackendHost;
  readonly #request: VideoRequest;
  readonly #listener: VideoListener | undefined;
  readonly #execution: PromptCorvantaVideoExecution;
  readonly #relay: Relay;
  readonly #options: RelayOptions;
  #item: GalleryItem;
  /** What the relay last said. */
  #record: RelayVideoJob | undefined;
  /**
   * Once true it stays true for this run. It separates failures that surely cost nothing from
   * those after which the relay may hold an order.
   */
  #mayBeSubmitted: boolean;

  constructor(
    host: CorvantaBackendHost,
    relay: Relay,
    request: VideoRequest,
    item: GalleryItem,
    listener: VideoListener | undefined,
    execution: PromptCorvantaVideoExecution,
  ) {
    this.#host = host;
    this.#request = request;
    this.#item = item;
    this.#listener = listener;
    this.#execution = execution;
    // When resuming, an earlier run may have submitted the job, so doubt is there from the start.
    this.#mayBeSubmitted = execution.resumeOnly ?? false;
    this.#relay = relay;
    const send = host.options.promptCorvantaRelayFetchImpl ?? fetch;
    // The relay code may pass a signal of its own for a request. Both must be able to end it, and
    // absent ones are filtered out because AbortSignal.any accepts only signals.
    const joined = (own?: AbortSignal | null) =>
      AbortSignal.any([own, execution.signal].filter((signal) => signal != null));
    this.#options = { fetchImpl: (address, init) => send(address, { ...init, signal: joined(init?.signal) }) };
  }

  async toEnd(
    wallet: WalletCredentials | undefined,
    path: string,
    workspace: string,
  ): Promise<PromptCorvantaVideoJobSnapshot> {
    const sessionId = this.#item.sessionId!;
    try {
      // Thrown inside the try, so that the missing wallet appears as a failure in the thread.
      if (!wallet) throw new Error("视频次数凭据暂不可用，请稍后重试。");
      if (!this.#execution.resumeOnly) await prepareOutputFolder(dirname(path), workspace);
      await this.#follow(wallet);
      await this.#download(wallet, path);
      const item = { ...itemIn("completed", this.#item), path };
      notify(this.#execution.diagnostics, { sessionId, status: "succeeded" });
      return this.#show(item, "视频已生成。", gallerySummary(item));
    } catch (error) {
      // Nothing is saved or shown once the host is disposed, so the stored item stays as it was.
      if (this.#host.disposed) throw error;
      const isOpen = this.#isOpenAfter(error);
      // The item stays in work, so the caller can resume it under the same job id. Without this
      // flag an open job is shown as failed, but with the text that its submission is uncertain.
      if (isOpen && this.#execution.preserveUncertain) {
        const item = itemIn("generating", this.#item);
        return this.#show(item, submissionUncertain, gallerySummary(item, submissionUncertain));
      }
      const isOfRelay = error instanceof RelayUnavailableError;
      const cause = isOfRelay ? promptCorvantaVideoRelayErrorMessage(error) : causeOf(error);
      const errorMessage = isOpen ? submissionUncertain : (cause ?? "视频生成未成功。");
      const supportId = isOfRelay && promptCorvantaProviderSupportId(error.providerRequests);
      const info = {
        ...(supportId && { supportId }),
        ...(isOfRelay && error.relayCode && { errorCode: error.relayCode }),
      };
      notify(this.#execution.diagnostics, { sessionId, status: "failed", errorMessage });
      return this.#show(
        { ...withInfo(this.#item, info), status: "failed", error: errorMessage },
        errorMessage,
        failedVideoSummary(errorMessage),
      );
    }
  }

  /** Returns true if the relay may still make or hold the video. Its own refusal, "no such job" included, ends the doubt. */
  #isOpenAfter(error: unknown): boolean {
    // Before the order went out, or after the relay itself reported the end, there is no doubt
    // left.
    if (!this.#mayBeSubmitted || this.#record?.status === "failed" || this.#record?.status === "cancelled")
      return false;
    // Errors that are not the relay's end the job, except for these two codes, such as the one
    // thrown when the polls run out.
    if (!(error instanceof RelayUnavailableError))
      return ["velmora_video_pending", "velmora_storage_failed"].includes(failureCode(error));
    const { statusCode, relayCode } = error;
    // No status code means that no HTTP answer is known, so the request may have arrived. A job
    // that the relay reported as failed has none either, but the check of the record above has
    // caught it.
    if (statusCode === undefined) return true;
    const wasCreation = !this.#record && !this.#execution.resumeOnly;
    // An example: a 503 with a relay code refuses a creation, while one without leaves it open. A
    // 429 also ends a creation, but when asking for the status it says nothing about the job,
    // which stays open.
    return wasCreation
      ? statusCode >= 500 && !relayCode
      : statusCode >= 500 || statusCode === 408 || statusCode === 429;
  }

  async #follow(wallet: WalletCredentials): Promise<void> {
    const { resumeOnly, signal } = this.#execution;
    const status = () => relayPromptCorvantaVideoJobStatus(this.#relay, wallet, this.#item.id, this.#options);
    for (let poll = 0; poll < MAX_POLLS; poll += 1) {
      if (poll > 0)
        await wait(this.#host.options.mediaGateway?.pollIntervalMs ?? POLL_INTERVAL_MS, undefined, { signal });
      // Only the first round of a new job creates it. Later rounds, and all rounds when resuming,
      // just ask for the status, so one run never orders twice.
      const { job } = await (poll === 0 && !resumeOnly ? this.#create(wallet) : status());
      // Must come before the throw below: the recorded "failed" or "cancelled" is what tells the
      // error handling that the fate is known.
      this.#take(job);
      // A "succeeded" whose file isn't ready falls through to the next poll.
      if (job.status === "succeeded" && job.artifactReady) return;
      if (job.status !== "failed" && job.status !== "cancelled") continue;
      throw new RelayUnavailableError(job.status, {
        relayCode: job.errorCode ?? undefined,
        providerRequests: job.providerRequests,
      });
    }
    throw new Error("velmora_video_pending");
  }

  async #create(wallet: WalletCredentials) {
    const request = this.#request;
    const files = relayReferences(request);
    // Checked before any file is read or anything is recorded as submitted.
    const refusal = promptCorvantaVideoRequestError({ ...request, hasReference: files.length > 0 });
    if (refusal) throw new Error(refusal);
    const references = await Promise.all(
      files.map(async ({ path, name, mimeType, role }) => ({
        fileName: name,
        mimeType,
        role,
        bytes: await readFile(path),
      })),
    );
    // Reading the files takes time, in which the thread may have been deleted. Then nothing is
    // ordered.
    if (!this.#host.sessions.has(this.#item.sessionId!)) throw new Error("视频任务记录暂不可用。");
    // The order of these steps matters. The caller's mark is set, then saved, then a stop is
    // honoured, and only then does the job count as possibly submitted. If a step throws, no order
    // was sent and the failure is certain.
    this.#execution.beforeCreate?.();
    await this.#host.saved();
    this.#execution.signal?.throwIfAborted();
    this.#mayBeSubmitted = true;
    // The list is sent only if the request has one, while the first file also goes out alone, as
    // undefined when there is none.
    const order = {
      ...request,
      jobId: this.#item.id,
      providerId: isVideoProviderId(request.providerId) ? request.providerId : DEFAULT_VIDEO_PROVIDER,
      references: request.references && references,
      reference: references[0],
    } as const;
    return relayCreatePromptCorvantaVideoJob(this.#relay, wallet, order, this.#options);
  }

  #take(job: RelayVideoJob): void {
    const { providerId, jobId, status, errorCode, providerRequestId, providerRequests } = job;
    // An answer without a task id doesn't erase the one that the item already carries, which is
    // needed for support.
    const providerTaskId = job.providerTaskId ?? safeSupportId(this.#item.promptCorvanta?.providerTaskId) ?? null;
    const support = { errorCode, providerTaskId, providerRequestId, providerRequests };
    this.#host.logDebugEvent("prompt_corvanta_video", this.#item.sessionId!, {
      phase: "provider_response",
      providerId,
      jobId,
      status,
      ...support,
    });
    // Compared before the record is replaced, or there would never be news. The first answer
    // always is, as there is no record yet.
    const isNews = status !== this.#record?.status || providerTaskId !== this.#record.providerTaskId;
    this.#record = job;
    if (!isNews) return;
    const info = {
      ...(providerTaskId && { providerTaskId, supportId: providerTaskId }),
      ...(errorCode && { errorCode }),
    };
    const summary = createRuntimeSummary("executing", { currentPhase: "正在生成视频", nextStep: "等待原任务完成。" });
    // Even a final status is first shown as generating. The caller then downloads the file or
    // throws, and that sets the real end.
    this.#show(
      withInfo(itemIn("generating", this.#item), info),
      status === "queued" ? VIDEO_QUEUED : "正在生成视频…",
      summary,
    );
  }

  async #download(wallet: WalletCredentials, path: string): Promise<void> {
    const { bytes } = await relayDownloadPromptCorvantaVideoArtifact(this.#relay, wallet, this.#item.id, this.#options);
    // Checked before writing, so an invalid answer leaves no file that the repair could take for a
    // finished video.
    if (!isVerifiedMp4(bytes)) throw new Error("视频文件校验失败，未保存无效结果。");
    // A resumed run skipped the preparation of the folder, so it may not exist.
    await mkdir(dirname(path), { recursive: true });
    await writeFileAtomic(path, bytes);
  }

  #show(item: GalleryItem, text: string, summary: RuntimeSummary): PromptCorvantaVideoJobSnapshot {
    const host = this.#host;
    // Set even if the thread is gone, because later states build on it and the listener is still
    // told.
    this.#item = item;
    const session = host.sessions.get(item.sessionId!);
    if (session) saveRelayGallery(host, session, item, text, summary);
    // The focus moves only for a run in the foreground; either flag is enough to prevent it.
    if (session && !this.#execution.suppressFocus && !this.#execution.queueMode) {
      host.activeSessionId = session.id;
      host.runtimeSummary = summary;
    }
    // The item decides when the job is over: the relay's "succeeded" comes before the file.
    const shown = videoSnapshot(this.#request, item);
    const { createdAtMs = 0, status } = this.#record ?? {};
    // What is shown overrides the relay's record, so "succeeded" stays "running" until the file is
    // stored. The one exception is a relay job that is still "queued", which keeps that status
    // while the item is in work.
    const job = {
      ...this.#record,
      ...shown,
      createdAtMs,
      ...(status === "queued" && shown.status === "running" && { status }),
    };
    notify(this.#listener, { item, job });
    return job;
  }
}
