// A compaction inside a turn, right before a request that would not fit.
import type { ContextItem } from "../../../shared/context/context-item.ts";
import type { TurnFailure } from "../../../shared/session/turn-failure.ts";
import { buildContextBudgetSnapshot } from "../../context/budget/budget-snapshot.ts";
import { reportedContextTokens } from "../../context/budget/context-budget.ts";
import { littleContext } from "../../context/budget/context-window.ts";
import { getContextCompactionCoordinator } from "../../context/compaction/records.ts";
import { contextCompactionTargetModel } from "../../context/compaction/route.ts";
import { isCompactable } from "../../context/history/compacted-items.ts";
import { normalizeContextItems } from "../../context/history/normalize-items.ts";
import { contextUpdatesFor } from "../../context/recording/context-updates.ts";
import { materializeContextItems, withoutImageData } from "../../context/recording/materialize-items.ts";
import type { HistoryRequest } from "../../context/recording/prepare-request.ts";
import { getCorvantaToolDefinitions } from "../../context/tools/tool-catalogue.ts";
import { providerRouteContext } from "../../core/call-contexts.ts";
import { hostPlatform } from "../../core/platform.ts";
import { PromptExecutionPausedError } from "../../core/prompt-paused-error.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { estimateProviderRequestTokens } from "../../providers/wire/assembly/prompt-estimate.ts";
import { requireSession } from "../admission/session-operation.ts";
import { buildAttempt, completeCompaction, failCompaction, isAbandoned } from "./attempt.ts";
import { isCompactionSafeBoundary } from "./safe-boundary.ts";

/** Also runs a compaction that was waiting for the turn to end. When it fails, the turn pauses. */
export async function compactSessionHistoryIfNeeded(
  host: CorvantaBackendHost,
  sessionId: string,
  request: HistoryRequest,
): Promise<void> {
  const operationId = host.operationIdBySession.get(sessionId);
  // Without an operation there is no turn to compact in. At an unsafe boundary the request goes
  // ahead unchanged.
  if (!operationId || !isCompactionSafeBoundary(host, sessionId, operationId)) return;
  const items = host.contextManager.normalizedItems(sessionId);
  if (!isCompactable(items)) return;

  // The route frozen for the request comes first, then the one in the surrounding call context.
  // Window, ratio and target model are all taken from it, so they belong to the same model.
  const route = request.frozenRoute ?? providerRouteContext.getStore() ?? null;
  const contextWindow = host.contextWindowForRoute(route);
  const autoCompactRatio = host.autoCompactRatioForModel(route?.model);
  const isTooLarge = (estimatedTokens: number) =>
    buildContextBudgetSnapshot({ contextWindow, autoCompactRatio, estimatedTokens }).shouldCompact;
  const pending = host.pendingCompactionsBySession.get(sessionId);
  // What the request weighs with an empty history, the least that any summary could bring it down
  // to.
  const ownTokens = leastRequestTokens(request);
  // No summary would help. The server decides: it may have more room by now.
  if (!pending && isTooLarge(ownTokens)) return;
  // A pending compaction runs whatever the size. Otherwise the reported token count decides, and
  // the estimate is made only where none is reported.
  if (!pending && !isTooLarge(reportedContextTokens(host, sessionId, route, items) ?? estimate(request, items))) return;

  const coordinator = getContextCompactionCoordinator(host, requireSession(host, sessionId));
  const reason = pending ? (coordinator.current.reason ?? "manual") : "threshold";
  // The model switch waits for its own job.
  if (reason === "model_switch" || coordinator.active) return;
  const targetModelId = route?.model ?? contextCompactionTargetModel(host, sessionId);
  // The waiting compaction has a job of its own. It is cancelled because the turn does the work
  // now, and its request already stands in the coordinator, so only the other branch makes one.
  if (pending) host.inferenceScheduler.cancel(pending.operationId);
  else coordinator.request({ reason, targetModelId, frozenRoute: route, safeBoundary: true });

  // Set by `verify` alone, so a compaction that fails for another reason pauses the turn without
  // it.
  let lack: TurnFailure | undefined;
  // Measures the request as it would go out, with the context updates that the compacted history
  // needs again. Both sides are estimates, so they compare like with like. It must shrink and also
  // fit: if 3,000 tokens became 4,000, the summary is rejected even in a window of 60,000.
  function verify(compacted: ContextItem[]): void {
    const restored = [...compacted, ...contextUpdatesFor(compacted, null, request.context)];
    const after = estimate(request, normalizeContextItems(restored));
    if (after >= estimate(request, items) || isTooLarge(after)) {
      lack = littleContext(contextWindow ?? Infinity, ownTokens);
      throw new Error("Compacted request still exceeds the safe context budget; task remains paused.");
    }
  }

  // The flag returns the session to "executing" after success, so that the turn goes on.
  const run = { sessionId, operationId, coordinator, continuingOperation: true };
  const result = await coordinator.compactAtSafeBoundary(buildAttempt(host, run, { reason, targetModelId, verify }));
  // The thread may have gone while the summary was awaited, so this comes before either outcome is
  // recorded.
  if (isAbandoned(host, sessionId)) throw new Error("Session no longer available after context compaction.");
  if (result.status === "completed") return completeCompaction(host, run);
  failCompaction(host, run);
  const message = result.error ?? "Context compaction failed.";
  // Thrown after the failure is recorded. The error keeps the caller from sending the request that
  // didn't fit.
  throw new PromptExecutionPausedError("context_compaction_failed", message, false, lack);
}

/** Of the request without its history. */
export const leastRequestTokens = (request: HistoryRequest): number =>
  estimate(request, contextUpdatesFor([], null, request.context));

function estimate({ prompt, workspacePath, context, options }: HistoryRequest, items: readonly ContextItem[]): number {
  const toolDefinitions =
    options.toolDefinitions ??
    getCorvantaToolDefinitions(hostPlatform(), { suppressNetworkSearch: context.suppressNetworkSearch === true });
  // The given items replace those of the context, so one request can be measured with the old, the
  // compacted or an empty history. Image data is left out of the measure.
  const measured = { ...context, items: materializeContextItems(items, withoutImageData) };
  return estimateProviderRequestTokens(prompt, workspacePath, measured, { ...options, toolDefinitions });
}
