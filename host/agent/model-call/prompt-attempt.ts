import type { ToolContinuation } from "../../../shared/agent/tool-records.ts";
import {
  forgetGuessedWindow,
  littleContext,
  noteAcceptedLength,
  noteRefusedLength,
} from "../../context/budget/context-window.ts";
import type { RequestEstimate } from "../../context/context-state.ts";
import { splitHostNudge } from "../../context/recording/host-nudge.ts";
import { getCorvantaToolDefinitions } from "../../context/tools/tool-catalogue.ts";
import { providerRouteContext } from "../../core/call-contexts.ts";
import { withOwnTags } from "../../core/foreign-text.ts";
import { hostPlatform } from "../../core/platform.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { inspectContextForSession } from "../../diagnostics/context-records.ts";
import { noteModelOutcome } from "../../diagnostics/model-health.ts";
import { contentReviewFacts } from "../../permissions/reviews/content-review.ts";
import { hasImages } from "../../providers/service/model-limits.ts";
import type { PromptRequestOptions } from "../../providers/service/prompt-completion.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import { isProviderPlaceholderText } from "../../providers/wire/answer-text.ts";
import { estimateProviderRequestTokens } from "../../providers/wire/assembly/prompt-estimate.ts";
import { leastRequestTokens } from "../../sessions/compaction/inline-compaction.ts";
import { accountProviderId } from "../../velmora/account/account-records.ts";
import { recoverToolCallsFromStreamedToolArgs, type StreamedToolArguments } from "../plans/streamed-calls.ts";
import { type ProviderPromptContext, usesHistory } from "../turn/prompt-context-record.ts";
import { withoutBlankOptionals } from "./blank-arguments.ts";
import { isModelReply, type ModelCall, type SessionRequestOptions } from "./model-call.ts";
import { openThreadStream } from "./thread-stream.ts";

/** Any model that can work here takes more. A shorter request was refused for the bytes of its pictures. */
const LEAST_REFUSED_TOKENS = 8_000;

/**
 * One answer of the provider. A failed request is a completion like any other; an aborted one throws the reason. One that
 * is refused as too long is made again with a compacted history, as long as that makes it shorter.
 */
export async function completePromptAttemptForSession(
  host: CorvantaBackendHost,
  call: ModelCall,
  refusedTokens = Infinity,
): Promise<ProviderCompletion> {
  const { sessionId, prompt, workspacePath, developerSettings } = call;
  const options = requestOptions(host, call);
  // Before the request is registered: a session that counts as busy is not compacted.
  const context = await prepareContext(host, call, options);
  const itemCount = context?.items?.length;

  const received = await host.runProviderRequest(sessionId, options.abortSignal, async (abortSignal) => {
    const { streamToThread } = options;
    const stream =
      streamToThread && openThreadStream(host, { ...call, options: { ...options, abortSignal } }, streamToThread);
    const request = { ...options, abortSignal, streamObserver: stream?.observer, language: host.preferences.language };
    try {
      const reply = await inspectContextForSession(host, sessionId, "reasoning", { prompt, context }, () =>
        host.providerService.completePrompt(prompt, workspacePath, developerSettings, context, request),
      );
      return withRecoveredCalls(reply, stream?.toolArguments() ?? [], options.forceToolName);
    } finally {
      stream?.close();
    }
  });

  const { frozenRoute } = options;
  if (received.tooLong && frozenRoute && context?.items && host.sessions.has(sessionId)) {
    const tokens = estimateProviderRequestTokens(prompt, workspacePath, context, options);
    const mayBeBytes = received.tooLong.windowTokens === undefined && tokens < LEAST_REFUSED_TOKENS;
    if (tokens < refusedTokens && !mayBeBytes) {
      noteRefusedLength(host, frozenRoute, tokens, received.tooLong);
      host.providerUsageTokensBySession.delete(sessionId);
      return completePromptAttemptForSession(host, call, tokens);
    }
    forgetGuessedWindow(host, frozenRoute);
    const ownTokens = leastRequestTokens({ context, prompt, workspacePath, options, frozenRoute });
    const lack = littleContext(received.tooLong.windowTokens ?? tokens, ownTokens);
    if (lack && !hasImages(context.items)) received.failure = { ...received.failure, ...lack };
  }

  const { unfinishedAnswer } = options;
  if (unfinishedAnswer && isModelReply(received)) {
    const rest = isProviderPlaceholderText(received.content) ? "" : received.content;
    received.content = unfinishedAnswer.text + (rest || unfinishedAnswer.lastWord);
  }
  const toolCalls = received.toolCalls?.map((made) =>
    withoutBlankOptionals(withOwnTags(made), options.toolDefinitions ?? []),
  );
  const completion = withUnusedCallIds(host, call, toolCalls ? { ...received, toolCalls } : received);
  noteModelOutcome(host, completion);
  // The account may no longer have the model. What goes on or begins next has to choose among those that are there.
  if (completion.failure?.code === "refused" && options.frozenRoute?.providerId === accountProviderId)
    await host.refreshAccountModels().catch(() => {});
  host.emitProviderTrace(sessionId, options.toolContinuation ? "continuation" : "initial", completion);
  if (context && itemCount !== undefined && isModelReply(completion) && host.sessions.has(sessionId)) {
    host.recordProviderResponse(sessionId, context, completion);
    const route = options.frozenRoute;
    const tokens = estimateProviderRequestTokens(prompt, workspacePath, context, options);
    if (route) noteAcceptedLength(host, route, tokens);
    if (route) rememberUsage(host, sessionId, completion, { tokens, itemCount, route });
  }
  return isProviderPlaceholderText(completion.content) ? { ...completion, content: "" } : completion;
}

type RequestOptions = SessionRequestOptions & PromptRequestOptions;

function requestOptions(host: CorvantaBackendHost, { sessionId, context, options }: ModelCall): RequestOptions {
  const frozenRoute =
    options.frozenRoute ?? providerRouteContext.getStore() ?? host.resolveFrozenProviderRoute(sessionId);
  const policy = context && host.providerToolPolicyContextByPromptContext.get(context);
  return {
    ...options,
    frozenRoute,
    toolDefinitions:
      options.toolDefinitions ?? getCorvantaToolDefinitions(hostPlatform(), policy, host.wecomCatalog?.toolDefinitions),
    promptCacheKey: sessionId,
    // This protocol demands a limit, and its default would cut a written file short.
    ...(frozenRoute?.requestProtocol === "anthropic" && { maxOutputTokens: 16_384 }),
    ...(frozenRoute?.providerId === accountProviderId && {
      reasoningEffort: host.resolveSessionAccountModelOptions(sessionId).reasoningEffort,
      openaiWire: host.accountOpenAIWire(frozenRoute),
    }),
  };
}

async function prepareContext(
  host: CorvantaBackendHost,
  { sessionId, prompt, workspacePath, context }: ModelCall,
  options: RequestOptions,
): Promise<ProviderPromptContext | null> {
  if (!context || !usesHistory(context) || !host.sessions.has(sessionId)) return context;
  const turnMessageId = options.streamToThread?.turnMessageId;
  const toolContinuation =
    options.toolContinuation && withoutKnownResults(host, sessionId, turnMessageId, options.toolContinuation);
  const request = { ...options, toolContinuation };
  const prepared = await host.prepareSessionHistoryContext(
    sessionId,
    context,
    prompt,
    workspacePath,
    request,
    options.frozenRoute,
  );
  return {
    ...context,
    ...prepared,
    stateMessage: stateMessageOf(host, sessionId, turnMessageId),
    unfinishedReply: options.unfinishedAnswer?.text,
  };
}

/** A repeated request would else tell the model its results twice: in the history, and again as notes. */
function withoutKnownResults(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId: string | undefined,
  continuation: ToolContinuation,
): ToolContinuation {
  const answered = host.contextManager.answeredCallIds(sessionId, turnMessageId);
  const toolResults = continuation.toolResults.map((result) =>
    answered.has(result.tool_use_id) ? { ...result, content: splitHostNudge(result.content).nudge ?? "" } : result,
  );
  return { ...continuation, toolResults };
}

/** What holds only at the moment of this request. */
function stateMessageOf(host: CorvantaBackendHost, sessionId: string, turnMessageId: string | undefined): string {
  const stageGate = turnMessageId && host.pptCorvantaStageGateFact(sessionId, turnMessageId);
  return stageGate || contentReviewFacts(host.sessions.get(sessionId)?.contentReview).join("\n");
}

/** A reply whose calls were streamed without their names would else count as an answer, and an empty one at that. */
function withRecoveredCalls(
  reply: ProviderCompletion,
  streamed: readonly StreamedToolArguments[],
  forcedName: string | undefined,
): ProviderCompletion {
  if (reply.mode !== "provider") return reply;
  // A named call that the reply lacks is no function call: the server has run that tool itself.
  const nameless = streamed.filter(({ name }) => !name);
  const toolCalls = recoverToolCallsFromStreamedToolArgs(nameless, forcedName);
  return toolCalls.length > 0 ? { ...reply, mode: "tool_use", toolCalls } : reply;
}

/** Some servers number their calls anew in every reply, but the history pairs calls and results by id. */
function withUnusedCallIds(
  host: CorvantaBackendHost,
  { sessionId, options }: ModelCall,
  completion: ProviderCompletion,
): ProviderCompletion {
  if (!completion.toolCalls) return completion;
  const used = host.contextManager.recordedCallIds(sessionId, options.streamToThread?.turnMessageId);
  const toolCalls = completion.toolCalls.map((call) =>
    used.has(call.id) ? { ...call, id: `${call.id}-${used.size}` } : call,
  );
  return { ...completion, toolCalls };
}

function rememberUsage(
  host: CorvantaBackendHost,
  sessionId: string,
  { usage }: ProviderCompletion,
  estimate: RequestEstimate,
): void {
  host.providerRequestEstimateBySession.set(sessionId, estimate);
  if (usage) {
    host.providerUsageTokensBySession.set(sessionId, usage.promptTokens + usage.completionTokens);
    host.providerUsageRouteBySession.set(sessionId, estimate.route);
  } else {
    // An older figure would pass for that of this response.
    host.providerUsageTokensBySession.delete(sessionId);
    host.providerUsageRouteBySession.delete(sessionId);
  }
}
