/*
 * Answers the calls of a reply that only gather information, and keeps in the loop state what
 * later rounds need. A call is first looked up among earlier results, then held against the limits
 * on repeats; what is left runs with staggered starts and is waited for together. A finished call
 * updates the failure counts and stored results that the next round's lookup reads. The round's
 * progress goes into a single step whose id lives in the loop state.
 */
import { toolErrorResult, toolInputString } from "../../../../shared/agent/tool-input.ts";
import type { ToolCallResult, ToolCallUse } from "../../../../shared/agent/tool-records.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { executionAbortContext } from "../../../core/call-contexts.ts";
import { timedId } from "../../../core/clock.ts";
import { PromptExecutionPausedError } from "../../../core/prompt-paused-error.ts";
import { letOthersRun } from "../../../core/time-slices.ts";
import { waitForAbortableProvider } from "../../../core/wait-for-abortable-provider.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { formatInformationalToolLoopStepDetail } from "../../loop-ending/forced-final.ts";
import { normalizeSearchWebTopicKey } from "../../texts/search-topic.ts";
import { toolCallCacheKey } from "../../tools/cache-keys.ts";
import { cachedToolCallResultFor, fileStamp } from "../../tools/cached-results.ts";
import { hasVerifiedVideoCorvantaMp4 } from "../../tools/media-results.ts";
import type { LoopingTurn, LoopState } from "../loop-state.ts";
import { summaryOf } from "../summaries.ts";

const mostFailuresOfOneCall = 2;
const mostSearchesOnOneTopic = 3;
const mostWikiSearches = 100;

/** Runs the calls side by side. An abort ends the wait at once and keeps what has come back by then. */
export async function runInformationalCalls(
  host: CorvantaBackendHost,
  turn: LoopingTurn,
  calls: readonly ToolCallUse[],
): Promise<ToolCallResult[]> {
  if (calls.length === 0) return [];
  const { loop } = turn;
  // This pass ends before any call starts, so two equal calls in one reply can both run: neither
  // finds the other's result. The cache comes first, which keeps an answer found there from
  // counting as another search on its topic.
  const known = calls.map((call) => cachedToolCallResultFor(call, loop) ?? refuseRepeat(loop, call));
  const toRun = calls.filter((_, index) => !known[index]);
  // Refusals are errors and sit in the same list, so they are left out of the cache hits.
  showRound(host, loop, { toRun, cacheHits: known.filter((result) => result && !result.is_error).length });
  const earlierSummary = summaryOf(turn);
  // They begin one by one: a reply can hold thousands, which would hold up every other thread.
  let begun = Promise.resolve();
  // The results keep the order of the calls, whichever finishes first. A failing call becomes an
  // error result in runCall; only a pause rejects, and that rejects the whole round.
  const results = await Promise.all(
    calls.map((call, index) => {
      if (known[index]) return known[index];
      // The chain holds the pauses but not the runs, so a slow call doesn't delay the start of the
      // next one.
      begun = begun.then(letOthersRun);
      return begun.then(() => runCall(host, turn, call));
    }),
  );
  const summary = summaryOf(turn);
  // Pushed only when this round brought the summary about, so later rounds don't announce it
  // again.
  if (summary && !earlierSummary) host.pushRuntimeStep("provider", summary.title, summary.detail, "active");
  return results;
}

interface Round {
  toRun?: readonly ToolCallUse[];
  cacheHits?: number;
  failedEdits?: number;
}

/** One step shows all the rounds of a turn. */
export function showRound(
  host: CorvantaBackendHost,
  loop: LoopState,
  { toRun = [], cacheHits = 0, failedEdits = 0 }: Round,
): void {
  // The id is made once and then reused, which lets later rounds update the same step.
  loop.progress.infoToolLoopStepId ??= timedId("step");
  const detail = formatInformationalToolLoopStepDetail(loop.toolLoopCount + 1, toRun, failedEdits, cacheHits);
  host.setRuntimeSummary("executing", {
    currentPhase: "Gathering information",
    nextStep: "Return the results to the model.",
  });
  host.pushRuntimeStepWithId(
    loop.progress.infoToolLoopStepId,
    "provider",
    "Provider information tools requested",
    detail,
    "active",
  );
}

/** A look at this machine costs little, and may succeed once a program has gone on. */
const localTools = ["run_command", "read_file", "view_image", "glob_search", "grep_search"];

/**
 * Returns an error for a call that isn't worth another try, or null to let it run. It also counts
 * searches, so it must be asked just once per call.
 */
function refuseRepeat(loop: LoopState, call: ToolCallUse): ToolCallResult | null {
  if (!localTools.includes(call.name) && (loop.failures.get(toolCallCacheKey(call)) ?? 0) >= mostFailuresOfOneCall) {
    return toolErrorResult(
      call,
      "This exact call has already failed twice in this turn. Change it, or go on without it.",
    );
  }
  const topic = call.name === "search_web" && normalizeSearchWebTopicKey(toolInputString(call, "query") ?? "");
  if (!topic) return null;
  const searches = loop.searchesByTopic.get(topic) ?? 0;
  // Counted before the search runs, so searches in the same reply count against each other. With
  // five on a new topic, those that find 0, 1 and 2 go ahead, and those that find 3 and 4 are
  // refused.
  loop.searchesByTopic.set(topic, searches + 1);
  if (searches < mostSearchesOnOneTopic) return null;
  return toolErrorResult(
    call,
    "This topic has been searched enough in this turn. Fetch one of the results, or answer.",
  );
}

async function runCall(host: CorvantaBackendHost, turn: LoopingTurn, call: ToolCallUse): Promise<ToolCallResult> {
  const { loop, providerPromptContext, evidenceLedger } = turn;
  const signal = executionAbortContext.getStore();
  const running = host.executeProviderInfoToolCall(call, providerPromptContext, evidenceLedger, loop.toolLoopCount + 1);
  const result = await (signal ? waitForAbortableProvider(running, signal) : running).catch((error: unknown) => {
    // A pause has to reach the caller; as an error result it would go to the model like a failed
    // call.
    if (error instanceof PromptExecutionPausedError) throw error;
    return toolErrorResult(call, errorMessage(error));
  });
  // An error after an abort says nothing about the call, so it isn't counted as a failure. A
  // success that still came in is kept.
  if (result.is_error && signal?.aborted)
    return toolErrorResult(call, "The turn was stopped before this call finished.");
  learnFrom(host, loop, call, result);
  return result;
}

/** Their results depend on what others or the turn have done meanwhile, or they leave something behind. */
const uncachedTools = ["run_command", "content_review", "prepare_skill", "video_corvanta_render"];

function learnFrom(host: CorvantaBackendHost, loop: LoopState, call: ToolCallUse, result: ToolCallResult): void {
  const { progress } = loop;
  const key = toolCallCacheKey(call);
  if (call.name !== "fetch_url" && call.name !== "search_web") loop.hasOtherFindings = true;
  if (call.name === "kb_search") {
    // A search with the same call id replaces its older entry and moves to the end; beyond 100 the
    // oldest entries drop out.
    const others = progress.wikiSearchEvidence.filter((search) => search.call.id !== call.id);
    progress.wikiSearchEvidence = [...others, { call, result }].slice(-mostWikiSearches);
  }
  if (call.name === "video_corvanta_render") {
    // Once a render has been verified, a later failed one doesn't take that back.
    progress.videoCorvantaVerifiedMp4 ||= hasVerifiedVideoCorvantaMp4(call, result);
    progress.videoCorvantaRenderMissing = !progress.videoCorvantaVerifiedMp4;
  }
  if (result.is_error) {
    // Errors aren't stored as results, so the same call can run again until refuseRepeat finds two
    // failures.
    loop.failures.set(key, (loop.failures.get(key) ?? 0) + 1);
    return;
  }

  if (uncachedTools.includes(call.name)) return;
  loop.calls.set(key, call);
  loop.results.set(key, result);
  // The targets are looked up by the result object, so the one that the host returned has to be
  // passed on here, not a copy.
  const targets = host.informationalFileResultTargets.get(result)?.targets;
  if (targets) loop.files.set(key, { targets, stamp: fileStamp(targets) });
}
