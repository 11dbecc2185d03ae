/*
 * Turns a session's history into one summary by asking the provider on the route that the
 * coordinator holds. The window is first shared out by roomOnRoute; a history that fits goes in
 * one request, and a longer one is divided, each part being sent with the summary so far in front.
 * Parts therefore run one after another, in order. A request refused as too long leads to a new
 * division of what remains, while an unusable answer throws and ends the whole summary.
 */
import type { CompactionReason } from "../../../shared/context/compaction-snapshot.ts";
import type { ContextItem } from "../../../shared/context/context-item.ts";
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import { executionAbortContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import { TASK_RETRY_DELAYS_MS } from "../../providers/transport/http/request-time.ts";
import { isProviderPlaceholderText } from "../../providers/wire/answer-text.ts";
import { estimateProviderRequestTokens } from "../../providers/wire/assembly/prompt-estimate.ts";
import { userTextItem } from "../../providers/wire/provider-items.ts";
import { accountProviderId } from "../../velmora/account/account-records.ts";
import { contextWindowForRoute, noteRefusedLength } from "../budget/context-window.ts";
import { buildCompactedItems } from "../history/compacted-items.ts";
import { estimateContextItemsTokens, estimateTokenCount } from "../history/token-estimates.ts";
import { newItemId } from "../recording/items.ts";
import { materializeContextItems } from "../recording/materialize-items.ts";
import type { CompactionSummary, ContextSurface } from "./compaction-state.ts";
import { divideHistory } from "./summary-parts.ts";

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

/** A message of its own: as a note it could become part of a tool result, which a model doesn't obey. */
const instruction = userTextItem(COMPACTION_INSTRUCTION);

/**
 * The cap on one answer; windows below 16,000 tokens give it a quarter of their size instead.
 */
const SUMMARY_TOKENS = 4000;
/** A window in which less is left can't take a turn either. */
const LEAST_PART_TOKENS = 200;

const CUT_SUMMARY_NOTE =
  "[This summary was cut off here. Later work and the next steps may be missing: check the files before you repeat anything.]";

/** Nobody may be watching a task that runs out of room. A compaction that the user asked for is theirs to repeat. */
const retryDelaysFor = (reason: CompactionReason): readonly number[] =>
  reason === "threshold" || reason === "overflow" ? TASK_RETRY_DELAYS_MS : [];

/** On the session's own route, without tools. A history that is too long takes several requests. */
export async function summarizeContext(
  host: CorvantaBackendHost,
  request: SummaryRequest,
  abortSignal = executionAbortContext.getStore(),
): Promise<CompactionSummary> {
  // A summarizer from the options replaces everything below, including the checks of session and
  // route, and gets no abort signal.
  if (host.options.contextCompactionSummarizer) return host.options.contextCompactionSummarizer(request);
  const { sessionId, rawEvents } = request;
  if (!host.sessions.has(sessionId)) throw new Error(SESSION_GONE);
  // The route stored with the request is used as it stands and isn't resolved again here, so a
  // missing one ends the attempt.
  const frozenRoute = host.contextCompactionCoordinators.get(sessionId)?.frozenRoute;
  if (!frozenRoute) {
    throw new Error("Context compaction needs the session model route; retry after the session has run a request.");
  }

  let room = roomOnRoute(host, frozenRoute);
  let parts = estimateContextItemsTokens(rawEvents) <= room.history ? [rawEvents] : divideHistory(rawEvents, room.part);
  let summary = "";
  // Each round either takes one part off or divides the rest again, and the loop ends when none is
  // left.
  while (parts[0]) {
    const [part, ...later] = parts;
    // Whatever part it comes in, each request says what the user wants.
    const earlier = summary ? buildCompactedItems(rawEvents, summary, newItemId, room.kept) : [];
    const items = [...earlier, ...part];
    const completion = await requestSummary(host, request, frozenRoute, items, room.summary, abortSignal);
    // At the least part size a refusal is no longer divided and goes on to summaryOf like any
    // other answer.
    if (completion.tooLong && room.part > LEAST_PART_TOKENS) {
      // The refused length is noted before the room is worked out again, because the loop gets on
      // only if the route's window now comes out smaller.
      noteRefusedLength(host, frozenRoute, room.own + estimateContextItemsTokens(items), completion.tooLong);
      room = roomOnRoute(host, frozenRoute);
      // Only the refused part and those after it are divided again; what the earlier parts gave
      // stays in the summary.
      parts = divideHistory(parts.flat(), room.part);
      continue;
    }
    // Comes before summaryOf, which may throw, so that the tokens of an unusable answer are
    // counted too.
    recordUsage(host, sessionId, frozenRoute, completion, later.length);
    summary = summaryOf(completion, room.summary);
    parts = later;
  }
  return { text: summary, source: "provider_summary", itemCount: rawEvents.length };
}

/** How the window is shared out, in tokens. A server refuses a request that leaves no room for the answer. */
function roomOnRoute(host: CorvantaBackendHost, route: FrozenProviderRoute) {
  const window = contextWindowForRoute(host, route) ?? 0;
  const summary = Math.min(SUMMARY_TOKENS, Math.floor(window / 4));
  // The instruction is counted twice because requestSummary sends it twice, as the prompt and as
  // the last item.
  const own = summary + estimateProviderRequestTokens(COMPACTION_INSTRUCTION, null, { items: [instruction] });
  // Either limit can be the lower one. A window of 200,000 gives nine tenths, 180,000, as long as
  // own stays under 20,000; with 8,000 the answer alone takes 2,000, so less than 6,000 is left,
  // below the nine tenths of 7,200.
  const history = Math.min(Math.floor(window * 0.9), window - own);
  const kept = Math.floor(history / 8);
  // Later parts travel with the kept items and the earlier summary, so both are taken off: 180,000
  // less 22,500 less 4,000 leaves 153,500.
  return { summary, own, history, kept, part: Math.max(LEAST_PART_TOKENS, history - kept - summary) };
}

async function requestSummary(
  host: CorvantaBackendHost,
  { sessionId, reason, targetModelId, surface }: SummaryRequest,
  frozenRoute: FrozenProviderRoute,
  items: readonly ContextItem[],
  maxOutputTokens: number,
  upstream: AbortSignal | undefined,
): Promise<ProviderCompletion> {
  const context = { items: [...materializeContextItems(items, host.contextImageStore), instruction] };
  const options = {
    frozenRoute,
    toolDefinitions: [],
    maxOutputTokens,
    retryDelaysMs: retryDelaysFor(reason),
    ...(frozenRoute.providerId === accountProviderId && {
      reasoningEffort: host.resolveSessionAccountModelOptions(sessionId).reasoningEffort,
      openaiWire: host.accountOpenAIWire(frozenRoute),
    }),
  };
  const workspacePath = host.sessions.get(sessionId)?.workspacePath;
  // Uses the signal that runProviderRequest hands over; the caller's own goes in there as
  // upstream.
  const ask = (abortSignal: AbortSignal) =>
    host.providerService.completePrompt(COMPACTION_INSTRUCTION, workspacePath, host.developerSettings, context, {
      ...options,
      abortSignal,
    });
  const sources = { reason, targetModelId, surfaceRevision: surface.revision };
  const inspected = host.inspectContextForSession(sessionId, "compaction", sources, () =>
    host.runProviderRequest(sessionId, upstream, ask),
  );
  return (await inspected) as ProviderCompletion;
}

function summaryOf({ content, mode, healthy, errorDetail, earlyEnd }: ProviderCompletion, limit: number): string {
  const text = content.trim();
  // Throwing here keeps a history from being replaced by an empty or made-up answer. In a divided
  // history it also gives up the summary of the parts already done.
  if (mode === "fallback" || !healthy || !text || isProviderPlaceholderText(text)) {
    throw new Error(errorDetail || "The compaction Provider request returned no summary.");
  }
  return earlyEnd ? markedAsCut(text, limit) : text;
}

/**
 * A few words must not replace a history, as when the model has spent the limit on thinking. A long summary is kept:
 * another try would be cut too, and the thread could never go on.
 */
function markedAsCut(summary: string, limit: number): string {
  // With a limit of 4,000 a cut summary is kept from 1,000 tokens on. The note becomes part of the
  // text, so the request for the next part carries it as well.
  if (estimateTokenCount(summary) >= limit / 4) return `${summary}\n\n${CUT_SUMMARY_NOTE}`;
  throw new Error("The summary was cut off near its beginning. Lower the reasoning effort, or try another model.");
}

function recordUsage(
  host: CorvantaBackendHost,
  sessionId: string,
  route: FrozenProviderRoute,
  { usage }: ProviderCompletion,
  partsLeft: number,
): void {
  // During a turn the usage belongs to that turn's operation, otherwise to the pending
  // compaction's.
  const operationId =
    host.operationIdBySession.get(sessionId) ?? host.pendingCompactionsBySession.get(sessionId)?.operationId;
  const requestId = host.contextCompactionCoordinators.get(sessionId)?.current.requestId;
  // Usage that is missing or can't be tied to an operation and a request is passed over without an
  // error.
  if (!usage || !operationId || !requestId) return;
  // For three parts accepted in turn the ids end in :2, then :1, and the last has no such ending,
  // just like a history sent in one piece.
  const mutationId = `compaction-usage:${operationId}:${requestId}${partsLeft ? `:${partsLeft}` : ""}`;
  host.appendSessionEvent(sessionId, "compaction.provider_usage", mutationId, { operationId, requestId, route, usage });
  host.recordProviderUsage(route.providerId, "success");
}
