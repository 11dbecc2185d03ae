// The work of one attempt on a session's history: have it summed up, then put the summary in its place.

import type { CompactionReason } from "../../../shared/context/compaction-snapshot.ts";
import type { ContextItem } from "../../../shared/context/context-item.ts";
import { isText } from "../../../shared/rules.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { contextWindowForRoute, forgetGuessedWindow } from "../budget/context-window.ts";
import { buildCompactedItems, COMPACT_USER_MESSAGE_MAX_TOKENS } from "../history/compacted-items.ts";
import { normalizeContextItems } from "../history/normalize-items.ts";
import { ensureContextHistory } from "../recording/history-loading.ts";
import { newItemId } from "../recording/items.ts";
import type { LocalCompactionSnapshot } from "./compaction-state.ts";
import type { ContextCompactionCoordinator } from "./coordinator.ts";
import { persistCompactionProjection, storeCompactionState } from "./records.ts";
import { SESSION_GONE, summarizeContext } from "./summarize.ts";
import type { CompactionTransaction } from "./transaction.ts";

export interface CompactionPlan {
  reason: CompactionReason;
  targetModelId: string;
  abortSignal?: AbortSignal;
  /** Throws to refuse the compacted history before anything is written. */
  verify?(compacted: ContextItem[]): void;
}

export function buildCompactionTransaction(
  host: CorvantaBackendHost,
  sessionId: string,
  { reason, targetModelId, abortSignal, verify }: CompactionPlan,
): CompactionTransaction {
  ensureContextHistory(host, sessionId);
  host.recordCheckpointResults(sessionId);
  const covered = host.contextManager.items(sessionId);
  const forgetGuess = () => {
    const route = host.contextCompactionCoordinators.get(sessionId)?.frozenRoute;
    if (route) forgetGuessedWindow(host, route);
  };
  return {
    reason,
    targetModelId,
    rawEvents: normalizeContextItems(covered),
    async summarize(rawEvents, surface) {
      // Asked to sum up nothing, as in a thread that only made pictures, a model would invent something.
      if (covered.length === 0) return { text: "Nothing was said yet.", source: "host", itemCount: 0 };
      // A restart must find the attempt under way, or it would pay for the summary again unasked.
      await host.saved();
      const request = { sessionId, reason, targetModelId, rawEvents, surface };
      return summarizeContext(host, request, abortSignal).catch((error) => {
        forgetGuess();
        throw error;
      });
    },
    persist: (completed) => commitCompactedHistory(host, sessionId, covered, completed, verify).finally(forgetGuess),
  };
}

async function commitCompactedHistory(
  host: CorvantaBackendHost,
  sessionId: string,
  covered: readonly ContextItem[],
  completed: LocalCompactionSnapshot,
  verify: CompactionPlan["verify"],
): Promise<void> {
  const summary = completed.surface.summary?.text;
  if (!isText(summary) || !summary.trim()) throw new Error("Context compaction produced an empty summary.");
  const coordinator = liveCoordinator(host, sessionId);
  const compacted = buildCompactedItems(covered, summary.trim(), newItemId, keptTokens(host, coordinator));
  const coveredIds = new Set(covered.map(({ id }) => id));
  const withLaterItems = () => [
    ...compacted,
    ...host.contextManager.items(sessionId).filter(({ id }) => !coveredIds.has(id)),
  ];
  verify?.(withLaterItems());

  try {
    await persistCompactionCandidate(host, sessionId, completed);
    host.contextManager.replace(sessionId, withLaterItems(), `compaction:${completed.requestId}`);
  } catch (error) {
    // The coordinator has not adopted the new state yet, so it still holds the one to go back to.
    if (host.sessions.has(sessionId)) persistCompactionProjection(host, sessionId, coordinator);
    host.schedulePersist();
    throw error;
  }
  // They measured the old history; kept, they would have the next prompt compact again.
  host.providerUsageTokensBySession.delete(sessionId);
  host.providerUsageRouteBySession.delete(sessionId);
  host.providerRequestEstimateBySession.delete(sessionId);
}

/** The completed state is on disk before the history is swapped. */
async function persistCompactionCandidate(
  host: CorvantaBackendHost,
  sessionId: string,
  snapshot: LocalCompactionSnapshot,
): Promise<void> {
  storeCompactionState(host, sessionId, { ...liveCoordinator(host, sessionId).snapshotForPersistence(), snapshot });
  await host.saved();
  if (host.disposed || !host.sessions.has(sessionId)) throw new Error(SESSION_GONE);
}

function liveCoordinator(host: CorvantaBackendHost, sessionId: string): ContextCompactionCoordinator {
  if (host.disposed || !host.sessions.has(sessionId)) throw new Error(SESSION_GONE);
  const coordinator = host.contextCompactionCoordinators.get(sessionId);
  if (!coordinator) throw new Error("Context compaction coordinator is unavailable.");
  return coordinator;
}

/** In a small window the user's own messages could fill it alone, and no compaction would ever help again. */
function keptTokens(host: CorvantaBackendHost, { frozenRoute, pendingTargetModelId }: ContextCompactionCoordinator) {
  const target = frozenRoute && { ...frozenRoute, model: pendingTargetModelId ?? frozenRoute.model };
  const window = Math.min(...[frozenRoute, target].map((route) => contextWindowForRoute(host, route) ?? Infinity));
  return Math.min(COMPACT_USER_MESSAGE_MAX_TOKENS, Math.floor(window / 4));
}
