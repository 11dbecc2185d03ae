// What the thread and the model are told of a render. Only a verified MP4 is ever named, and only by its id.

import type { ExecutionArtifact } from "../../../../shared/agent/execution-record.ts";
import type { TaskResultSummary } from "../../../../shared/agent/task-result-summary.ts";
import type { ToolActionResult } from "../../../../shared/agent/tool-action-result.ts";
import { isText } from "../../../../shared/rules.ts";
import { isOpaqueVideoCorvantaIdentifier } from "../../../../shared/video/identifiers.ts";
import type { VideoCorvantaRenderResult, VideoCorvantaRenderStatus } from "../../../../shared/video/render.ts";
import { RENDER_FAILURES } from "../../../../shared/video/render-failure.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { VideoCorvantaSettlementCandidate } from "../private-store/settlement-reconciler.ts";

export const RENDER_ADAPTER_ID = "video_corvanta.render";
export const MP4_LABEL = "video.mp4";

/**
 * One render status is told in two vocabularies: action goes on the thread's row, summary into its
 * result summary. They part ways for a stopped render, whose row says cancelled while its result
 * summary says failed, and for a partial one, which is degraded in the first and partial in the
 * second.
 */
const statuses = {
  complete: { action: "succeeded", summary: "succeeded" },
  partial: { action: "degraded", summary: "partial" },
  cancelled: { action: "cancelled", summary: "failed" },
  failed: { action: "failed", summary: "failed" },
} as const;

/**
 * Makes the running row that finishedRenderAction and failedRenderAction later copy, so the action
 * id, start time and envelope hash stay the same from the first report to the last.
 */
export function startedRenderAction(
  actionId: string,
  { taskId, frozenEnvelopeHash }: VideoCorvantaSettlementCandidate,
  turnMessageId: string | null,
): ToolActionResult {
  return {
    actionId,
    adapterId: RENDER_ADAPTER_ID,
    actionKind: "artifact",
    status: "running",
    taskId,
    turnMessageId,
    commandExecutionId: null,
    approvalId: null,
    summary: "Video render started",
    startedAt: nowIso(),
    finishedAt: null,
    command: null,
    artifacts: [],
    resultSummary: null,
    approval: null,
    error: null,
    // The label names the row; the hash tells this video from the thread's earlier ones.
    metadata: { label: "Render video", frozenEnvelopeHash },
  };
}

export function finishedRenderAction(
  started: ToolActionResult,
  status: VideoCorvantaRenderStatus,
  mp4ArtifactId: string | null,
  detail = status === "partial" ? "Video render completed with partial verification." : `Video render ${status}.`,
): ToolActionResult {
  // Without an id the list stays empty and the metric below reads 0; with one it holds a single
  // entry and reads 1. The id stands in the path field, so no file path gets into the row.
  const artifacts: ExecutionArtifact[] = mp4ArtifactId
    ? [{ path: mp4ArtifactId, kind: "created", label: MP4_LABEL, added: null, removed: null, exists: true }]
    : [];
  const resultSummary: TaskResultSummary = {
    schemaVersion: 1,
    kind: "generic",
    status: statuses[status].summary,
    title: "Video render",
    detail,
    primaryArtifactPath: mp4ArtifactId,
    metrics: [{ key: "verified_artifacts", label: "Verified artifacts", value: String(artifacts.length) }],
    artifacts,
    sources: [],
    warnings: status === "partial" ? ["Some video artifacts were not verified."] : [],
  };
  const summary = `Video render ${status}`;
  // Spreading null adds nothing, so a render without a video gets no target. Progress reports
  // write their percentage on copies of the started row, so none is left over here.
  const metadata = { ...started.metadata, ...(mp4ArtifactId && { target: MP4_LABEL }) };
  return {
    ...started,
    status: statuses[status].action,
    summary,
    finishedAt: nowIso(),
    artifacts,
    resultSummary,
    metadata,
  };
}

/**
 * The reason is kept in metadata because missingVideoReason reads it from there. Without a reason
 * the key is left out, and that function falls back to its general sentence.
 */
export const failedRenderAction = (started: ToolActionResult, reason: string | undefined): ToolActionResult => ({
  ...started,
  status: "failed",
  summary: "Video render failed",
  finishedAt: nowIso(),
  metadata: { ...started.metadata, ...(reason && { reason }) },
});

/** Why the turn's last render gave no video, as a sentence for the user. */
export function missingVideoReason(host: CorvantaBackendHost, sessionId: string, turnMessageId: string): string {
  // The first match counts as the last render, which holds only while the list runs newest first,
  // as reconcileVideoCorvantaSettlement keeps it by prepending.
  const render = host.sessions
    .get(sessionId)
    ?.toolActionResults?.find(
      (action) => action.adapterId === RENDER_ADAPTER_ID && action.turnMessageId === turnMessageId,
    );
  // A cancelled row comes from finishedRenderAction, which stores no reason, so its sentence has
  // to be supplied here.
  if (render?.status === "cancelled") return RENDER_FAILURES.stopped;
  const reason = render?.metadata.reason;
  return isText(reason) ? reason : "The render produced no verified MP4 file.";
}

/** The tool's result. The turn reads `artifacts` to tell whether a video was delivered. */
export function reportOf({ status, artifacts, retry, failure }: VideoCorvantaRenderResult) {
  // One bad id rejects the whole result, even when it belongs to an unverified artifact that would
  // not be named. In runRender the throw ends in reportFailure.
  if (!artifacts.every(({ artifactId }) => isOpaqueVideoCorvantaIdentifier(artifactId)))
    throw new Error("Video Corvanta artifact identifiers must be opaque");
  const mp4 = artifacts.find(({ kind, verified }) => kind === "mp4" && verified);
  // A reason is given only when there is no video: a partial render with a verified MP4 and a
  // failure reports the MP4 alone.
  return {
    status,
    primaryArtifact: mp4?.artifactId ?? null,
    artifacts: mp4 ? [{ kind: mp4.kind, artifactId: mp4.artifactId, verified: true }] : [],
    ...(retry && { retry }),
    ...(failure && !mp4 && { reason: RENDER_FAILURES[failure] }),
  };
}
