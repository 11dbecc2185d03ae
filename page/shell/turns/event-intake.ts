// The one way by which the host's runtime events enter the page.
import type { RuntimeEvent } from "../../../shared/session/progress/runtime-event.ts";
import { approvalRequestIdentity } from "../../approvals/approval-identity.ts";
import type { SessionRuntimeProjection } from "../../runtime/projection/session-runtime-projection.ts";
import { mergeTaskChainForSession } from "../../runtime/task-chain.ts";
import { isViewedSession } from "../selectors.ts";
import { pendingApprovalChanged, runtimeEventAccepted } from "../signals.ts";
import { state } from "../state.ts";
import { arrivingAnswers, pendingSubmissions, sessionRuntimeProjectionStore as store } from "../stores.ts";
import { projectBootstrapLifecycle } from "../threads/responses.ts";
import { refreshCompletedCompaction, refreshHaltedWork, refreshSettledSubmission } from "../threads/settled-work.ts";
import { listStartedThread } from "../threads/started-threads.ts";
import { announceManualCompaction } from "./compaction.ts";
import { ingestSessionProcessVizEvent } from "./live-tail.ts";
import { syncSessionQueue } from "./queue/queue-sync.ts";
import { scheduleRuntimeRender } from "./render-schedule.ts";
import { applyCurrentSessionProjection, shouldRefreshPendingApprovalFromRuntimeEvent } from "./session-projection.ts";
import { settleTurn } from "./settle-turn.ts";
import { applyAssistantDelta } from "./stream/assistant-stream.ts";
import { applyImageGalleryDelta, settleImageGalleryTurn } from "./stream/galleries.ts";
import { mergeTaskTimelineEntry } from "./stream/timeline.ts";

/**
 * Order matters here: the standing of the thread is read on both sides of the store's update, and
 * the difference decides whether more than streamed text has to be followed. The signals go out
 * last, when the state has caught up.
 */
export function handleRuntimeEvent(event: RuntimeEvent): void {
  const { sessionId, chainEvent } = event;
  // Must run before showInConversation merges the event's entry, because textOfEntry reads the
  // text that the timeline holds so far.
  const whole = arrivingAnswers.complete(event, textOfEntry);
  const before = standingOf(sessionId);
  const { projection, accepted } = store.applyEvent(event);
  // An event that the store refuses changes neither conversation nor thread list and emits no
  // signal.
  if (!accepted) return;
  const after = standingOf(sessionId);
  const isViewed = isViewedSession(sessionId);

  if (chainEvent) mergeTaskChainForSession(state.taskChainBySession, chainEvent.sessionId, chainEvent.chain);
  ingestSessionProcessVizEvent(event);
  if (isViewed) showInConversation(whole);
  else void listStartedThread(sessionId);
  // Most events only carry streamed text, which has drawn itself by now. The first of them may name the turn, though.
  const onlyStreams = event.type === "assistant_delta" || event.type === "tool_args_delta";
  // For example, an assistant_delta that takes the turn from null to "m1" is followed like a full
  // event; the next one with "m1" on both sides isn't.
  const hasChanged =
    before.isRunning !== after.isRunning || before.turn !== after.turn || before.approval !== after.approval;
  if (!onlyStreams || hasChanged) {
    // Only the step from running to not running counts, so later events of an idle thread don't
    // cause another refresh by this.
    const hasStopped = before.isRunning && !after.isRunning;
    followSession(event, projection, hasStopped || (before.turn !== after.turn && lacksTurn(after.turn)));
    scheduleRuntimeRender(isViewed);
  }
  if (before.approval !== after.approval) pendingApprovalChanged.emit({ sessionId });
  runtimeEventAccepted.emit(event);
}

/**
 * Returns plain values, because the caller compares them with !==. The approval is reduced to its
 * identity, so a new object for the same request is no change.
 */
function standingOf(sessionId: string): { isRunning: boolean; turn: string | null; approval: string | null } {
  return {
    isRunning: store.isRunning(sessionId) === true,
    turn: store.get(sessionId)?.lifecycleProjection?.latestTurn?.id ?? null,
    approval: approvalRequestIdentity(store.get(sessionId)?.pendingApproval),
  };
}

const textOfEntry = (entryId: string) => state.taskTimeline.find(({ id }) => id === entryId)?.text;

/**
 * Called for the viewed thread only, since the timeline, actions and interruptions in the state
 * are that thread's.
 */
function showInConversation(event: RuntimeEvent): void {
  mergeTaskTimelineEntry(event.timelineEntry);
  applyAssistantDelta(event);
  applyImageGalleryDelta(event);
  settleImageGalleryTurn(event);
  const { actionResult, interruption } = event;
  if (actionResult) {
    // The newest comes first, and a later result replaces the earlier one of the same action: a
    // new "a" on [b, a] gives [a, b].
    state.toolActionResults = [
      actionResult,
      ...state.toolActionResults.filter(({ actionId }) => actionId !== actionResult.actionId),
    ];
  }
  if (interruption) state.interruptions = [...state.interruptions, interruption];
}

/** The host opens a turn by itself for the deck that the user has chosen. */
function lacksTurn(turnMessageId: string | null): boolean {
  // While a prompt of the page's own is pending, its message may rightly be absent from the
  // session, so nothing is read again for it.
  const { session, pendingUserMessage } = state;
  if (!session || pendingUserMessage || pendingSubmissions.forSession(session.id).length > 0) return false;
  return !session.messages.some(({ id }) => id === turnMessageId);
}

/**
 * The viewed thread takes over the whole projection and may be read again from the host; of any
 * other thread only the queue is synced. The thread list and settleTurn follow in both cases.
 */
function followSession(event: RuntimeEvent, projection: SessionRuntimeProjection, isOutdated: boolean): void {
  if (isViewedSession(event.sessionId)) {
    // Applied before the next line, which judges the event by the approval that the state holds
    // then.
    applyCurrentSessionProjection(projection);
    const lacksApproval = shouldRefreshPendingApprovalFromRuntimeEvent(event, state.pendingApproval);
    // Messages travel in no event. Of several refreshes the last one counts.
    if (isOutdated || lacksApproval) void refreshHaltedWork(event.sessionId);
    announceManualCompaction(event);
    void refreshCompletedCompaction(event);
    void refreshSettledSubmission(event);
  } else if (projection.queue) {
    syncSessionQueue(projection.queue);
  }
  if (state.bootstrap) state.bootstrap = projectBootstrapLifecycle(state.bootstrap);
  settleTurn(event);
}
