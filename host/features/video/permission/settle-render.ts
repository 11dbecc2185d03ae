// Shows a thread the video that was finished for it while the host stopped.
import { rmdir } from "node:fs/promises";
import { join } from "node:path";
import { MAX_TOOL_ACTION_RESULTS, type ToolActionResult } from "../../../../shared/agent/tool-action-result.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { isOpaqueVideoCorvantaIdentifier } from "../../../../shared/video/identifiers.ts";
import { RENDER_FAILURES } from "../../../../shared/video/render-failure.ts";
import { isExplicitVideoCorvantaPrompt } from "../../../../shared/video/skill-prompt.ts";
import { executionContext } from "../../../core/call-contexts.ts";
import { nowIso } from "../../../core/clock.ts";
import { createRuntimeSummary } from "../../../core/records/runtime-summary.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { tellInterruptedRender } from "../../../permissions/approvals/interrupted-actions.ts";
import { createRuntimeStep, withRuntimeStep } from "../../../sessions/events/steps/runtime-step.ts";
import { changeSession } from "../../../sessions/state/live-session.ts";
import type {
  VideoCorvantaSettlement,
  VideoCorvantaSettlementCandidate,
} from "../private-store/settlement-reconciler.ts";
import { renderScope } from "../render/output-folder.ts";
import { videoCorvantaRenderIdentityKey } from "./render-identity.ts";
import { finishedRenderAction, MP4_LABEL, RENDER_ADAPTER_ID, startedRenderAction } from "./render-report.ts";

const title = "Video render complete";
const detail = "The verified MP4 is ready to preview or open in its folder.";

/** The thread, if its permitted render has been started, and no turn is at work in it that may yet report the render. */
function restingThreadOf(
  host: CorvantaBackendHost,
  { taskId, frozenEnvelopeHash }: VideoCorvantaSettlementCandidate,
): Session | undefined {
  const session = host.sessions.get(taskId);
  const context = session?.videoCorvantaContext;
  // Context, authority and consumed identity must all agree on one hash. A settlement for an
  // earlier video of the same thread fails here once the context has been frozen anew under
  // another hash.
  const isSpent =
    context?.state === "frozen" &&
    context.envelopeHash === frozenEnvelopeHash &&
    host.videoCorvantaRenderAuthorityBySession.get(taskId)?.frozenEnvelopeHash === frozenEnvelopeHash &&
    host.consumedVideoCorvantaRenderIdentities.has(videoCorvantaRenderIdentityKey(taskId, frozenEnvelopeHash));
  return isSpent && !host.operationIdBySession.has(taskId) ? session : undefined;
}

const renderActions = ({ id, toolActionResults = [] }: Session): ToolActionResult[] =>
  toolActionResults.filter(({ adapterId, taskId }) => adapterId === RENDER_ADAPTER_ID && taskId === id);

/**
 * A partial render's row is degraded, so it doesn't count as delivered even when it names an MP4.
 */
const deliveredMp4 = ({ status, artifacts }: ToolActionResult): string | undefined =>
  status === "succeeded"
    ? artifacts.find(({ kind, label }) => kind === "created" && label === MP4_LABEL)?.path
    : undefined;

/**
 * A row that carries no envelope hash is counted towards whichever render is asked about.
 */
const actionsOfRender = (session: Session, frozenEnvelopeHash: string): ToolActionResult[] =>
  renderActions(session).filter(
    ({ metadata }) => (metadata.frozenEnvelopeHash ?? frozenEnvelopeHash) === frozenEnvelopeHash,
  );

/** True once the confirmed render was made or has failed. One that the user stopped can begin again. */
export function isRenderSpent(host: CorvantaBackendHost, taskId: string, frozenEnvelopeHash: string): boolean {
  const session = host.sessions.get(taskId);
  const [last] = session ? actionsOfRender(session, frozenEnvelopeHash) : [];
  const identity = videoCorvantaRenderIdentityKey(taskId, frozenEnvelopeHash);
  // When a stopped render begins again, its newest row stays cancelled until the new running row
  // is pushed, and the call waits for a save before that. The running set covers this gap, so
  // another call in the meantime still finds the render spent.
  const wasStopped = last?.status === "cancelled" && !host.runningVideoRenders.has(identity);
  return host.consumedVideoCorvantaRenderIdentities.has(identity) && !wasStopped;
}

/**
 * True until a row delivers the MP4: failed, cancelled and partial rows still leave the render
 * waiting for a settlement.
 */
function lacksReport(session: Session, frozenEnvelopeHash: string): boolean {
  const actions = actionsOfRender(session, frozenEnvelopeHash);
  // A report that later work has pushed out of the list was given all the same.
  const isForgotten = actions.length === 0 && session.toolActionResults?.length === MAX_TOOL_ACTION_RESULTS;
  return !isForgotten && !actions.some(deliveredMp4);
}

/**
 * The list is only a snapshot. A turn may start before a settlement arrives, so
 * reconcileVideoCorvantaSettlement checks the thread again.
 */
export function getVideoCorvantaSettlementRecoveryCandidates(
  host: CorvantaBackendHost,
): VideoCorvantaSettlementCandidate[] {
  return [...host.videoCorvantaRenderAuthorityBySession.values()]
    .map(({ taskId, frozenEnvelopeHash }) => ({ taskId, frozenEnvelopeHash }))
    .filter((candidate) => {
      const session = restingThreadOf(host, candidate);
      return session && lacksReport(session, candidate.frozenEnvelopeHash);
    });
}

/**
 * Ends the turns that a restart cut off in their render or after it: resumed, the model couldn't tell that the video was
 * made. One that wasn't is generated again from the workbench.
 */
export async function settleRenderingTurns(host: CorvantaBackendHost): Promise<void> {
  for (const { taskId, frozenEnvelopeHash, outputRoot } of host.videoCorvantaRenderAuthorityBySession.values()) {
    const session = restingThreadOf(host, { taskId, frozenEnvelopeHash });
    if (!session) continue;
    const actions = actionsOfRender(session, frozenEnvelopeHash);
    const end = (status: "completed" | "failed") =>
      host.settleInterruptedTurn(taskId, ({ prompt }) => isExplicitVideoCorvantaPrompt(prompt), status);
    // A delivered video completes the turn. With no rows at all, or only cancelled ones, the turn
    // fails, since every is true for an empty list. Any other row, such as a failed one, leaves
    // the turn as it is. The folder and the notice are touched only if a turn was really ended.
    if (actions.some(deliveredMp4)) await end("completed");
    else if (actions.every(({ status }) => status === "cancelled") && (await end("failed"))) {
      // Goes only if it is empty, as a render leaves it before its end.
      await rmdir(join(outputRoot, renderScope(taskId, frozenEnvelopeHash))).catch(() => {});
      tellCutRender(host, taskId);
    }
  }
}

function tellCutRender(host: CorvantaBackendHost, sessionId: string): void {
  // The summary call takes no thread id, so the thread is named through the execution context.
  executionContext.run(sessionId, () =>
    host.setRuntimeSummary("failed", { blockingReason: RENDER_FAILURES.stopped, verificationStatus: "failed" }),
  );
  tellInterruptedRender(host, sessionId);
  host.schedulePersist();
}

/** Returns true if it changed the thread. A settlement applies once. */
export function reconcileVideoCorvantaSettlement(
  host: CorvantaBackendHost,
  settlement: VideoCorvantaSettlement,
): boolean {
  const { status, taskId, frozenEnvelopeHash, renderId, mp4ArtifactId } = settlement;
  const isValid = [taskId, frozenEnvelopeHash, renderId, mp4ArtifactId].every(isOpaqueVideoCorvantaIdentifier);
  // Only a complete settlement with four well-formed ids gets as far as the thread, which must
  // still be at rest.
  const session = status === "complete" && isValid && restingThreadOf(host, settlement);
  if (!session) return false;
  const actionId = `video-render-reconciled-${renderId}`;
  // Two ways to have been told already: this settlement was applied before, as render r7 always
  // gives video-render-reconciled-r7, or a row of the thread already delivers the same MP4. Either
  // way nothing is changed.
  if (renderActions(session).some((action) => action.actionId === actionId || deliveredMp4(action) === mp4ArtifactId))
    return false;

  // The row is tied to the latest user message, or to none if the thread has no such message.
  const turnMessageId = session.messages.findLast(({ role }) => role === "user")?.id ?? null;
  const started = startedRenderAction(actionId, settlement, turnMessageId);
  // Both rows are made now, so the start and finish times tell when the video was settled, not how
  // long the render took.
  const finished = finishedRenderAction(started, "complete", mp4ArtifactId, detail);
  const action = {
    ...finished,
    metadata: { ...finished.metadata, displayTitle: title, progressDetail: detail, renderId },
  };
  // The step's id is built from the render id, replacing the one from createRuntimeStep, so the
  // same settlement names the same step.
  const runtimeSteps = withRuntimeStep(session.runtimeSteps ?? [], {
    ...createRuntimeStep("runtime", title, detail, "done", turnMessageId, "coding"),
    id: `video-render-reconciled-step-${renderId}`,
  });
  // A summary that already says completed is kept, so its own wording isn't overwritten.
  const runtimeSummary =
    session.runtimeSummary.state === "completed"
      ? session.runtimeSummary
      : createRuntimeSummary("completed", {
          currentPhase: "Video render completed",
          nextStep: "Start a follow-up task or open a new thread.",
          verificationStatus: "passed",
        });
  // The new row goes first, where isRenderSpent and missingVideoReason look for the latest. If the
  // list is already full, its last row drops off.
  const settled = changeSession(host, taskId, ({ toolActionResults = [] }) => ({
    lifecycleState: "completed",
    runtimeSummary,
    runtimeSteps,
    toolActionResults: [action, ...toolActionResults].slice(0, MAX_TOOL_ACTION_RESULTS),
  }));
  // A thread may have no runtime registered; if it has one, it is handed the same summary and
  // steps as the session.
  const runtime = host.sessionRuntimeRegistry.get(taskId);
  runtime?.setRuntimeSummary(runtimeSummary);
  runtime?.setRuntimeSteps(runtimeSteps);
  // The ambient fields follow the active thread, so settling a video in the background must leave
  // them alone.
  if (taskId === host.activeSessionId) {
    host.ambientRuntimeSummary = runtimeSummary;
    host.ambientRuntimeSteps = runtimeSteps;
  }
  host.upsertRecentSession(settled, nowIso());
  host.persist();
  host.observeSpecialRouteLifecycle(taskId, "video_corvanta_settlement", settlement);
  return true;
}
