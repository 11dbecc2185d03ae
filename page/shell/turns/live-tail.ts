// Draws the live tail above the composer, and lets it go a while after its turn has ended.

import type { RuntimeEvent } from "../../../shared/session/progress/runtime-event.ts";
import { operationBelongsToTurn, unresolvedApprovalForTurn } from "../../conversation/turn/viewed-turns.ts";
import { LIVE_TAIL_COMPLETED_VISIBLE_MS, LIVE_TAIL_REFRESH_MS } from "../../runtime/constants.ts";
import { createThreadLiveTail } from "../../runtime/live/live-tail.ts";
import { liveTailRecordsByTurn } from "../../runtime/live/live-tail-records.ts";
import { mountConversationLiveSourceHost } from "../../runtime/live/source/live-source-panel.ts";
import { createThrottledRefresh } from "../../runtime/projection/throttled-refresh.ts";
import { chainKeepsOperationAlive, resolveChainLiveTailAnchor } from "../../runtime/task-chain.ts";
import { currentLanguage } from "../../texts/texts.ts";
import { el } from "../elements.ts";
import { renderPlace } from "../render.ts";
import { currentSessionUserPaused, isViewedSession, latestUserMessageId } from "../selectors.ts";
import { chainLogView, logSettlementDecision } from "../start/diagnostics.ts";
import { state } from "../state.ts";
import { sessionProcessVizStore } from "../stores.ts";
import { scheduleStreamingRender } from "./render-schedule.ts";

/**
 * Work shorter than this leaves no completed tail; see endedQuickly.
 */
const LONG_WORK_MS = 30_000;

const buildThreadLiveTail = createThreadLiveTail({
  state,
  argumentStreams: sessionProcessVizStore,
  language: currentLanguage,
  operationBelongsToTurn: isAtWork,
  unresolvedApprovalForTurn,
});

/**
 * While a command runs, only the turn of the page's operation is at work, whatever
 * operationBelongsToTurn would say.
 */
function isAtWork(turnMessageId: string): boolean {
  const { runningCommandId, operationTurnMessageId } = state;
  return runningCommandId ? operationTurnMessageId === turnMessageId : operationBelongsToTurn(turnMessageId);
}

/** A tail that has ended leaves its room, so that the answer stays where it is being read. */
export function renderComposerLiveTail(): void {
  const host = el.composerPlace.querySelector<HTMLElement>("[data-conversation-live-source-host]");
  const chain = state.session && state.taskChainBySession[state.session.id];
  // Without an operation the tail falls back to the latest user message, so a turn that has just
  // ended can still show its completed tail.
  const anchorTurnId = resolveChainLiveTailAnchor(chain, state.operationTurnMessageId ?? latestUserMessageId());
  const tail = currentSessionUserPaused() || endedQuickly(anchorTurnId) ? null : buildThreadLiveTail(anchorTurnId);
  if (tail) {
    // An identical tail leaves the page untouched, so frequent refreshes don't replace nodes for
    // nothing.
    if (tail.isEqualNode(host?.firstChild ?? null)) return;
    const mounted = mountConversationLiveSourceHost(el.submissionQueue, tail);
    if (mounted) mounted.dataset.sessionId = state.session?.id;
  } else if (host) {
    if (host.firstChild && chainKeepsOperationAlive(chain))
      logSettlementDecision("live-tail-unmount", { anchorTurnId, chain: chainLogView(chain) });
    // The emptied host stays as long as it belongs to the viewed thread, which keeps its room. One
    // left from another thread is removed.
    host.replaceChildren();
    if (host.dataset.sessionId !== state.session?.id) host.remove();
  }
}

/** That a turn is complete is news only to someone who has had time to look away. */
function endedQuickly(turnMessageId: string | null): boolean {
  const completedAt = turnMessageId ? state.liveTailCompletedAtByTurn[turnMessageId] : undefined;
  if (!turnMessageId || completedAt === undefined || isAtWork(turnMessageId)) return false;
  // Visible from 100,000 to 112,000 makes 12,000 ms, which is under the limit, so no tail is
  // drawn; until 145,000 it would be. Without a recorded start the difference is 0 and the turn
  // counts as quick.
  return completedAt - (state.liveTailVisibleStartedAtByTurn[turnMessageId] ?? completedAt) < LONG_WORK_MS;
}

const runThreadLiveTailRefresh = (): void => renderPlace("liveTail");

/**
 * Shared by the clock tick and the streamed arguments, so both together draw no more often than
 * the interval allows. It is cancelled when the thread is left.
 */
export const liveTailRefreshThrottle = createThrottledRefresh({
  run: runThreadLiveTailRefresh,
  intervalMs: LIVE_TAIL_REFRESH_MS,
});

export const refreshThreadLiveTailOnly = (): void => liveTailRefreshThrottle.schedule();

/**
 * Streams are kept for threads in the background too, but only the viewed one is redrawn. Clearing
 * comes before ingesting, so arguments in the same event survive.
 */
export function ingestSessionProcessVizEvent(event: RuntimeEvent): void {
  const { sessionId, toolArgsDelta, assistantDelta, actionResult } = event;
  // A model call without any text never ends its stream; it is over once one of its tools runs.
  if (actionResult) sessionProcessVizStore.clearTurn(sessionId, actionResult.turnMessageId);
  if (toolArgsDelta) sessionProcessVizStore.ingest(sessionId, toolArgsDelta);
  // An answer that is done redraws the tail only if finish reports that it ended a stream.
  const hasEnded =
    assistantDelta?.done &&
    sessionProcessVizStore.finish(sessionId, assistantDelta.turnMessageId, assistantDelta.streamId);
  if ((toolArgsDelta || hasEnded) && isViewedSession(sessionId)) refreshThreadLiveTailOnly();
}

/**
 * One timer serves the completed turns of the page; each new completion restarts it.
 */
let pruneTimer: ReturnType<typeof setTimeout> | undefined;

/**
 * Records the end by the wall clock, which both endedQuickly and the pruning measure against.
 */
export function markThreadLiveTailCompleted(turnMessageId: string | null | undefined): void {
  if (!turnMessageId) return;
  state.liveTailCompletedAtByTurn[turnMessageId] = Date.now();
  scheduleLiveTailCompletionPrune();
}

function scheduleLiveTailCompletionPrune(): void {
  clearTimeout(pruneTimer);
  // A timer may fire a moment before the wall clock has got as far.
  pruneTimer = setTimeout(pruneLiveTailCompletionState, LIVE_TAIL_COMPLETED_VISIBLE_MS + 10);
}

/**
 * Each turn is judged by its own completion time. As the timer is set by the latest completion,
 * earlier ones are due by then as well and need no timer of their own.
 */
export function pruneLiveTailCompletionState(): void {
  const over = Object.entries(state.liveTailCompletedAtByTurn).filter(
    ([, completedAt]) => Date.now() - completedAt >= LIVE_TAIL_COMPLETED_VISIBLE_MS,
  );
  if (over.length === 0) return;
  // The turn is deleted from each record that liveTailRecordsByTurn yields, not just from the
  // completion times, so that none keeps an entry for a turn that the others have dropped.
  for (const [turn] of over) for (const record of liveTailRecordsByTurn(state)) delete record[turn];
  scheduleStreamingRender(true);
  runThreadLiveTailRefresh();
}
