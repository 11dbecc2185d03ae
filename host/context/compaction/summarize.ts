import type { CompactionReason } from "../../../shared/context/compaction-snapshot.ts";
import type { ContextItem } from "../../../shared/context/context-item.ts";
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import { executionAbortContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import { isProviderPlaceholderText } from "../../providers/wire/answer-text.ts";
import { estimateProviderRequestTokens } from "../../providers/wire/assembly/prompt-estimate.ts";
import { userTextItem } from "../../providers/wire/provider-items.ts";
import { accountProviderId } from "../../velmora/account/account-records.ts";
import { contextWindowForRoute } from "../budget/context-window.ts";
import { normalizeContextItems } from "../history/normalize-items.ts";
import {
  estimateContextItemsTokens,
  estimateContextItemTokens,
  estimateTokenCount,
} from "../history/token-estimates.ts";
import { materializeContextItems } from "../recording/materialize-items.ts";
import type { CompactionSummary, ContextSurface } from "./compaction-state.ts";

export interface SummaryRequest {
  sessionId: string;
  reason: CompactionReason;
  targetModelId: string;
  rawEvents: ContextItem[];
  surface: ContextSurface;
}

export const SESSION_GONE = "Session no longer available for context compaction.";

export const COMPACTION_INSTRUCTION = [
  "The conversation above is about to be replaced by a summary. Write that summary now, so that the same task can be continued from it alone.",
  "Include the user's goals and constraints, the decisions made, what has been done and found (with exact file paths, commands and values), what failed, and the next steps.",
  "Keep it under 1,500 words. Write in the user's language. Do not call tools and do not continue the task.",
].join("\n");

const SUMMARY_TOKENS = 4000;

const CUT_SUMMARY_NOTE =
  "[This summary was cut off here. Later work and the next steps may be missing: check the files before you repeat anything.]";

/** One request on the session's own route, without tools and without retries. */
export async function summarizeContext(
  host: CorvantaBackendHost,
  request: SummaryRequest,
  abortSignal = executionAbortContext.getStore(),
): Promise<CompactionSummary> {
  if (host.options.contextCompactionSummarizer) return host.options.contextCompactionSummarizer(request);
  const { sessionId, reason, targetModelId, rawEvents, surface } = request;
  const session = host.sessions.get(sessionId);
  if (!session) throw new Error(SESSION_GONE);
  const frozenRoute = host.contextCompactionCoordinators.get(sessionId)?.frozenRoute;
  if (!frozenRoute) {
    throw new Error("Context compaction needs the session model route; retry after the session has run a request.");
  }

  // A message of its own: as a note it could become part of a tool result, which a model doesn't obey.
  const instruction = userTextItem(COMPACTION_INSTRUCTION);
  const window = contextWindowForRoute(host, frozenRoute) ?? 0;
  // A server with a small window refuses a request that leaves no room for the answer.
  const ownTokens =
    SUMMARY_TOKENS +
    estimateProviderRequestTokens(COMPACTION_INSTRUCTION, session.workspacePath, { items: [instruction] });
  const capacity = Math.min(Math.floor(window * 0.9), window - ownTokens);
  const items = materializeContextItems(newestThatFit(rawEvents, capacity), host.contextImageStore);
  const context = { items: [...items, instruction] };
  const options = {
    frozenRoute,
    toolDefinitions: [],
    maxOutputTokens: SUMMARY_TOKENS,
    retryDelaysMs: [],
    ...(frozenRoute.providerId === accountProviderId && {
      reasoningEffort: host.resolveSessionAccountModelOptions(sessionId).reasoningEffort,
      openaiWire: host.accountOpenAIWire(frozenRoute),
    }),
  };
  const sources = { reason, targetModelId, surfaceRevision: surface.revision };
  const ask = (signal: AbortSignal) =>
    host.providerService.completePrompt(
      COMPACTION_INSTRUCTION,
      session.workspacePath,
      host.developerSettings,
      context,
      {
        ...options,
        abortSignal: signal,
      },
    );
  const inspected = host.inspectContextForSession(sessionId, "compaction", sources, () =>
    host.runProviderRequest(sessionId, abortSignal, ask),
  );
  const completion = (await inspected) as ProviderCompletion;

  recordUsage(host, sessionId, frozenRoute, completion);
  const text = completion.content.trim();
  if (completion.mode === "fallback" || !completion.healthy || !text || isProviderPlaceholderText(text)) {
    throw new Error(completion.errorDetail || "The compaction Provider request returned no summary.");
  }
  return {
    text: completion.earlyEnd ? markedAsCut(text) : text,
    source: "provider_summary",
    itemCount: rawEvents.length,
  };
}

/**
 * A few words must not replace a history, as when the model has spent the limit on thinking. A long summary is kept:
 * another try would be cut too, and the thread could never go on.
 */
function markedAsCut(summary: string): string {
  if (estimateTokenCount(summary) >= SUMMARY_TOKENS / 4) return `${summary}\n\n${CUT_SUMMARY_NOTE}`;
  throw new Error("The summary was cut off near its beginning. Lower the reasoning effort, or try another model.");
}

/** Keeps a running sum: estimating the rest anew after each dropped item would freeze the host on a long thread. */
function newestThatFit(items: readonly ContextItem[], capacity: number): ContextItem[] {
  let tokens = estimateContextItemsTokens(items);
  let start = 0;
  for (const item of items.slice(0, -1)) {
    if (tokens <= capacity) break;
    tokens -= estimateContextItemTokens(item);
    start += 1;
  }
  return normalizeContextItems(items.slice(start));
}

function recordUsage(
  host: CorvantaBackendHost,
  sessionId: string,
  route: FrozenProviderRoute,
  { usage }: ProviderCompletion,
): void {
  const operationId =
    host.operationIdBySession.get(sessionId) ?? host.pendingCompactionsBySession.get(sessionId)?.operationId;
  const requestId = host.contextCompactionCoordinators.get(sessionId)?.current.requestId;
  if (!usage || !operationId || !requestId) return;
  const mutationId = `compaction-usage:${operationId}:${requestId}`;
  host.appendSessionEvent(sessionId, "compaction.provider_usage", mutationId, { operationId, requestId, route, usage });
  host.recordProviderUsage(route.providerId, "success");
}
