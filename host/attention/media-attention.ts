// From the reports of image and video generation to attention requests; null until the outcome is final and consistent.
import { velmoraMediaModel } from "../../shared/account/media-models.ts";
import { AttentionId, type TaskAttentionRequest } from "../../shared/attention/records.ts";
import { safeMediaContentPolicyMessage } from "../../shared/media/content-policy.ts";
import { oneLine } from "../../shared/text/one-line.ts";
import { textStart } from "../core/cut-text.ts";
import { buildRequest, elapsedBetween, safeAmount } from "./build-request.ts";

/**
 * The counters repeat what the item statuses say. The builder compares the two and gives null when
 * they differ.
 */
export interface ImageBatchReport {
  batchId: string;
  items: readonly { status: string; sessionId?: string | null; prompt?: string }[];
  activeCount: number;
  queuedCount: number;
  completedCount: number;
  failedCount: number;
}

export interface VideoJobReport {
  jobId: string;
  providerId: string;
  /** The display name of a provider other than the gateway. */
  providerLabel?: string;
  model?: string;
  durationSeconds?: number;
}

interface Timed {
  createdAtMs?: number;
  updatedAtMs?: number;
}

/**
 * What both video paths are brought to before a request is built: a job's progress and a final
 * response without a job. The status has only two values here, and failureMessage is meant for
 * text that may be shown to the user.
 */
export interface VideoOutcome extends VideoJobReport, Timed {
  sessionId?: string | null;
  status: "succeeded" | "failed";
  failureMessage?: string;
}

export function promptImageAttentionFromProgress(progress: ImageBatchReport): TaskAttentionRequest | null {
  const { batchId, items, completedCount: succeededCount, failedCount } = progress;
  const count = (status: string) => items.filter((item) => item.status === status).length;
  // Nothing may be running or queued, and the finished items must make up the whole batch: with 3
  // items, 2 completed and 1 failed is over, while 2 and 0 is not.
  const isOver =
    progress.activeCount === 0 && progress.queuedCount === 0 && succeededCount + failedCount === items.length;
  if (!isOver || count("completed") !== succeededCount || count("failed") !== failedCount) return null;

  // An item without a session counts as an empty id instead of being dropped. A batch that mixes
  // session a with none therefore has two entries and doesn't pass for a batch of session a alone.
  const sessionIds = [...new Set(items.map(({ sessionId }) => sessionId ?? ""))];
  // One shared session goes into sessionId. Otherwise sessionId is null and the list names the
  // sessions, each once, in the order of their first item.
  const sessions = sessionIds.length === 1 ? { sessionId: sessionIds[0]! } : { sessionId: null, sessionIds };
  return buildRequest({
    kind: "prompt-image-terminal",
    ...imageOutcome(progress),
    target: { kind: "prompt-image-result", ...sessions, batchId },
    metadata: { succeededCount, failedCount },
  });
}

function imageOutcome({ items, completedCount, failedCount }: ImageBatchReport) {
  const failures = `${failedCount} 张未成功`;
  // The order of the checks matters: with no success the batch has failed, and only after that
  // does a failure mean partial success. With 2 completed and 1 failed, the second check applies.
  if (completedCount === 0) return { status: "failed", title: "生成未成功", message: failures } as const;
  if (failedCount > 0) {
    return {
      status: "partially-succeeded",
      title: "图片创作部分完成",
      message: `${completedCount} 张成功，${failures}`,
    } as const;
  }
  // The first prompt that isn't blank names the batch, so an item without one doesn't take the
  // title away from the rest.
  const prompt = items.map((item) => oneLine(item.prompt ?? "")).find(Boolean);
  const title = prompt ? textStart(prompt, 56) : "未命名图片任务";
  return { status: "succeeded", title, message: `图片已成功生成${completedCount}张` } as const;
}

export function promptVideoAttentionFromProgress(progress: {
  job: VideoJobReport & Timed & { status: string; errorMessage?: string | null };
  item: { sessionId?: string | null };
}): TaskAttentionRequest | null {
  const { job, item } = progress;
  if (!["succeeded", "failed", "cancelled"].includes(job.status)) return null;
  // The members after the spread replace those of the job, so a cancelled job is reported as
  // failed. The raw errorMessage comes along in the spread, but promptVideoAttention doesn't read
  // it; only the filtered failureMessage is shown.
  return promptVideoAttention({
    ...job,
    sessionId: item.sessionId,
    status: job.status === "succeeded" ? "succeeded" : "failed",
    failureMessage: safeMediaContentPolicyMessage(job.errorMessage),
  });
}

/** For a request that failed before there was a job to report progress. */
export function promptVideoAttentionFromFinalResponse(
  request: VideoJobReport & { continuationSessionId?: string | null },
  response: { session?: { id: string }; runtimeSummary: { state: string; blockingReason?: string | null } },
  startedAtMs: number,
  completedAtMs: number,
): TaskAttentionRequest | null {
  const { session, runtimeSummary } = response;
  if (runtimeSummary.state !== "failed") return null;
  // The response's session wins if its id passes the schema, else the session that the request
  // meant to continue is used. The given times replace any that came along with the request.
  return promptVideoAttention({
    ...request,
    sessionId: AttentionId.safeParse(session?.id).data ?? request.continuationSessionId,
    status: "failed",
    failureMessage: safeMediaContentPolicyMessage(runtimeSummary.blockingReason),
    createdAtMs: startedAtMs,
    updatedAtMs: completedAtMs,
  });
}

/**
 * Both video paths end here. A gateway model that isn't in the catalogue gets the gateway's own
 * name as its label; for other providers an empty label counts as none. Times or durations that
 * are negative or not finite are left out without losing the request.
 */
export function promptVideoAttention(outcome: VideoOutcome): TaskAttentionRequest | null {
  const { jobId, sessionId, providerId, providerLabel, model = "", status } = outcome;
  // The target leads into a session, so an outcome without one has nowhere to send the user.
  if (!sessionId) return null;
  return buildRequest({
    kind: "prompt-video-terminal",
    status,
    ...videoWords(outcome),
    target: { kind: "prompt-video-result", sessionId, jobId },
    metadata: {
      modelLabel:
        providerId === "velmora" ? (velmoraMediaModel(model)?.label ?? "Velmora") : providerLabel || undefined,
      completedAtMs: safeAmount(outcome.updatedAtMs),
      elapsedMs: elapsedBetween(outcome.createdAtMs, outcome.updatedAtMs),
      requestedDurationSeconds: safeAmount(outcome.durationSeconds),
    },
  });
}

function videoWords({ status, failureMessage }: VideoOutcome): { title: string; message: string } {
  if (status === "succeeded") return { title: "视频创作已完成", message: "视频已成功生成" };
  // Any failure message is taken for a content policy message and gets that title. Callers must
  // therefore filter provider errors before they set it.
  if (failureMessage) return { title: "内容审核未通过", message: failureMessage };
  return { title: "生成未成功", message: "生成未成功" };
}
