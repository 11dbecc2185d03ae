// The model's one render of a confirmed video, and its one correction of a refused scene.

import { AsyncLocalStorage } from "node:async_hooks";
import { createHash, randomUUID } from "node:crypto";
import type { ToolActionResult } from "../../../../shared/agent/tool-action-result.ts";
import { toolErrorResult } from "../../../../shared/agent/tool-input.ts";
import type { ToolCallResult, ToolCallUse, ToolPolicyContext } from "../../../../shared/agent/tool-records.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import type { VideoCorvantaRenderAuthority, VideoCorvantaRenderRequest } from "../../../../shared/video/render.ts";
import { failureOf, RENDER_FAILURES } from "../../../../shared/video/render-failure.ts";
import { rejectionResult } from "../../../agent/policy/validation.ts";
import { executionAbortContext } from "../../../core/call-contexts.ts";
import { waitForAbortableProvider } from "../../../core/wait-for-abortable-provider.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { authorizedRequest } from "../authority/render-authority.ts";
import { SceneFaultError } from "../render/scene-fault.ts";
import { videoCorvantaRenderIdentityKey } from "./render-identity.ts";
import { failedRenderAction, finishedRenderAction, reportOf, startedRenderAction } from "./render-report.ts";
import { isRenderSpent } from "./settle-render.ts";
import { refusalText, rejectionText, sourceRejectionOf } from "./source-rejection.ts";

const unavailable = "video_corvanta_render failed: the Host render authority is unavailable.";
/** Every report of progress is a step of the thread, so they are kept apart. */
const PROGRESS_PAUSE_MS = 500;

interface Render {
  call: ToolCallUse;
  request: VideoCorvantaRenderRequest;
  authority: VideoCorvantaRenderAuthority;
  identity: string;
  started: ToolActionResult;
}

/** Every failure of the render is an error result. Only a failure to save the workbench is thrown. */
export async function executeVideoCorvantaRenderToolCall(
  host: CorvantaBackendHost,
  call: ToolCallUse,
  { videoCorvantaRenderAuthority: authority }: ToolPolicyContext,
  turnMessageId: string | null,
): Promise<ToolCallResult> {
  if (!authority) return toolErrorResult(call, unavailable);
  let request: VideoCorvantaRenderRequest;
  try {
    request = authorizedRequest(call.input, authority);
  } catch (error) {
    return rejectionResult(call, `${errorMessage(error)}. Nothing was rendered; pass compositionSource alone.`);
  }

  const identity = videoCorvantaRenderIdentityKey(authority.taskId, request.frozenEnvelopeHash);
  if (isRenderSpent(host, authority.taskId, request.frozenEnvelopeHash))
    return toolErrorResult(
      call,
      "video_corvanta_render rejected: this confirmed render identity was already consumed.",
    );
  // Before the first wait, so that a second call finds it; and on disk before anything runs.
  host.consumedVideoCorvantaRenderIdentities.add(identity);
  host.runningVideoRenders.add(identity);
  let result: ToolCallResult;
  try {
    await host.saved();
    const started = startedRenderAction(`video-render-${randomUUID()}`, authority, turnMessageId);
    const render = { call, request, authority, identity, started };
    result = await runRender(host, render).catch((error: unknown) => reportFailure(host, render, error));
  } finally {
    host.runningVideoRenders.delete(identity);
  }
  await host.saved();
  return result;
}

async function runRender(
  host: CorvantaBackendHost,
  { call, request, authority, started }: Render,
): Promise<ToolCallResult> {
  host.pushToolActionStep("tool_started", started, started.summary, "Preparing the confirmed video render.", "coding");
  const signal = executionAbortContext.getStore() ?? new AbortController().signal;
  const progress = progressReporter(host, started);
  // A stopped thread doesn't wait for the executor. Should that still finish, the next settlement pass shows the video.
  const outcome = await waitForAbortableProvider(
    host.videoCorvantaRenderExecutor(request, authority, { signal, onProgress: progress.show }),
    signal,
  )
    .catch((error: unknown) => {
      if (!signal.aborted) throw error;
      return { status: "cancelled" as const, artifacts: [] };
    })
    .finally(progress.end);

  const report = reportOf(outcome);
  // To the user, a project or a preview without its video is no partial success.
  const action =
    report.status === "partial" && !report.primaryArtifact
      ? failedRenderAction(started, report.reason)
      : finishedRenderAction(started, report.status, report.primaryArtifact);
  const eventName = action.status === "failed" ? "tool_failed" : "tool_completed";
  host.pushToolActionStep(
    eventName,
    action,
    action.summary,
    report.reason ?? "The Host completed the bounded render request.",
    "coding",
  );
  return { tool_use_id: call.id, content: JSON.stringify(report) };
}

function progressReporter(host: CorvantaBackendHost, started: ToolActionResult) {
  let quietUntil = 0;
  return {
    // Bound to the thread, since the call comes from a child program's output.
    show: AsyncLocalStorage.bind((percent: number) => {
      if (performance.now() < quietUntil) return;
      quietUntil = performance.now() + PROGRESS_PAUSE_MS;
      // The row shows its target beside its label.
      const target = `${Math.floor(percent)}%`;
      const action = { ...started, metadata: { ...started.metadata, target } };
      host.pushToolActionStep("tool_started", action, started.summary, target, "coding");
    }),
    end() {
      quietUntil = Infinity;
    },
  };
}

/** An error's own message may name paths, so it reaches neither the model nor the page. A scene's goes to the model. */
function reportFailure(host: CorvantaBackendHost, render: Render, error: unknown): ToolCallResult {
  const { call, started } = render;
  const rejection = sourceRejectionOf(error);
  const failure = rejection ? "scene_refused" : failureOf(error);
  const reason = failure && RENDER_FAILURES[failure];
  const action = failedRenderAction(started, reason);
  const showFailure = (detail: string) =>
    host.pushToolActionStep("tool_failed", action, action.summary, detail, "coding");
  if (rejection) {
    const correctionAllowed = permitCorrection(host, render, { ...rejection });
    showFailure(`The Scene source did not satisfy the bounded TSX/ESM contract (${rejection.reasonCode}).`);
    return toolErrorResult(call, rejectionText(rejection, correctionAllowed));
  }
  const told = reason ?? "The Host could not complete the bounded render request.";
  if (error instanceof SceneFaultError) {
    const correctionAllowed = permitCorrection(host, render, { reasonCode: error.failure });
    showFailure(told);
    return toolErrorResult(call, refusalText(error.failure, error.message, correctionAllowed));
  }
  console.warn("[video] The render failed.", error);
  showFailure(told);
  return toolErrorResult(call, `video_corvanta_render failed: ${reason ?? "Host render execution failed."}`);
}

/** Lets one more call of the same render through. False if that has happened before. */
function permitCorrection(
  host: CorvantaBackendHost,
  { request, authority, identity, started }: Render,
  refusal: { reasonCode: string },
): boolean {
  const correctionAllowed = !host.videoCorvantaSourceCorrectionUsedIdentities.has(identity);
  if (correctionAllowed) {
    host.videoCorvantaSourceCorrectionUsedIdentities.add(identity);
    host.consumedVideoCorvantaRenderIdentities.delete(identity);
  }
  host.logDebugEvent("video_corvanta_source_rejected", authority.taskId, {
    ...refusal,
    sourceSha256: createHash("sha256").update(request.compositionSource).digest("hex"),
    sourceBytes: Buffer.byteLength(request.compositionSource),
    turnMessageId: started.turnMessageId,
    correctionAllowed,
  });
  return correctionAllowed;
}
