/*
 * Sends one prompt to the model and gives back a complete, non-blank answer or throws a message
 * for the user. The route decides which time limits apply, the stream observer feeds both the log
 * and the watchdogs, and one joined signal lets either a watchdog or the end of the host break off
 * the call. What comes back is checked for the host's end first, and only then for the provider's
 * failures.
 */
import { getProviderDefinition } from "../../../../shared/providers/provider-definitions.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { ProviderCompletion } from "../../../providers/service/provider-completion.ts";
import type { ProviderStreamObserver } from "../../../providers/transport/streams/stream-observer.ts";
import { reasoningProvider } from "../../../velmora/routing/language-models.ts";
import type { AuthoringJob } from "./run-task.ts";
import { authoringLimits, startWatchdogs } from "./watchdogs.ts";

export type AuthoringLabel = "AI拆场" | "AI连续性检查" | "AI编剧" | "AI镜头修改" | "AI创作补全";

/**
 * An answer that ends early is refused below, not saved in part.
 */
const MOST_OUTPUT_TOKENS = 16_384;

/** The one model call of an authoring task. Its failures begin with the label and are meant for the user. */
export async function completeDramaAuthoringPrompt(
  host: CorvantaBackendHost,
  prompt: string,
  label: AuthoringLabel,
  { append }: AuthoringJob,
): Promise<ProviderCompletion> {
  const { signal: hostEnds } = host.dramaAuthoringController;
  const options = host.resolveSessionAccountModelOptions();
  const { protocol, modelId } = routeOf(host, options);
  // Over the "anthropic" protocol the answer is awaited as a whole, so the limits on the first
  // response and on pauses are logged as null and only the overall one counts.
  const comesInPieces = protocol !== "anthropic";

  // Kept apart from the host's signal, so that a failure can later be told to be a timeout.
  const late = new AbortController();
  const watchdogs = startWatchdogs(comesInPieces, (reason) => {
    append("timeout", { reason });
    late.abort(new DOMException(reason, "TimeoutError"));
  });
  // Only the prompt's length is logged, not its text.
  append("request_started", {
    inputCharacterCount: prompt.length,
    modelId: safeModelId(modelId),
    protocol,
    reasoningEffort: options.reasoningEffort ?? undefined,
    firstResponseTimeoutMs: comesInPieces ? authoringLimits.first_response_timeout : null,
    streamIdleTimeoutMs: comesInPieces ? authoringLimits.stream_idle_timeout : null,
    waitMode: comesInPieces ? "streaming" : "nonstream",
    overallTimeoutMs: authoringLimits.overall_timeout,
  });
  let completion: ProviderCompletion;
  try {
    completion = await host.providerService.completePrompt(
      prompt,
      host.activeProject.path,
      host.developerSettings,
      null,
      {
        ...options,
        openaiWire: host.accountOpenAIWire(null, options.modelOverride),
        toolDefinitions: [],
        timeoutMs: authoringLimits.overall_timeout,
        maxOutputTokens: MOST_OUTPUT_TOKENS,
        retryDelaysMs: [],
        abortSignal: AbortSignal.any([hostEnds, late.signal]),
        streamObserver: observeAnswer(append, watchdogs),
      },
    );
  } finally {
    // Runs after a throw as well; a watchdog left running could still log a timeout for a call
    // that is over.
    watchdogs.stop();
  }
  // A call broken off by the host may still return a fallback. Throwing here keeps it from being
  // logged and reported as a failure of the provider.
  hostEnds.throwIfAborted();

  if (completion.mode === "fallback") throw providerFailure(label, completion, late.signal.aborted, append);
  if (completion.content.trim() === "") throw new Error(`${label}未返回文字内容，请重试。当前剧本已保留。`);
  if (completion.earlyEnd) throw new Error("AI返回内容不完整，请重试。当前剧本已保留。");
  return completion;
}

function routeOf(
  host: CorvantaBackendHost,
  { requestProtocol, modelOverride }: { requestProtocol?: string; modelOverride?: string },
) {
  const settings = host.providerService.getSettings();
  const provider = reasoningProvider(settings);
  // The request's own protocol wins, then the provider's style, then "openai". The model id uses
  // `||`, so an empty override or binding falls through to the next choice; with no id at all it
  // becomes "", which the log shows as "custom".
  return {
    protocol: requestProtocol ?? (provider && getProviderDefinition(provider.kind).compatibleStyle) ?? "openai",
    modelId: modelOverride || settings.modelBindings.reasoning.model || (provider?.model ?? ""),
  };
}

function observeAnswer(
  append: AuthoringJob["append"],
  watchdogs: ReturnType<typeof startWatchdogs>,
): ProviderStreamObserver {
  const characters = { text: 0, reasoning: 0 };
  // Makes the handler for one kind of text. The pieces "", "ab" and "c" log one start event and
  // count 3 characters.
  const count = (kind: keyof typeof characters) => (piece: string) => {
    // An empty piece is no progress, so it neither starts the count nor reaches the watchdogs.
    if (piece === "") return;
    if (characters[kind] === 0) append(`${kind}_progress_started`);
    characters[kind] += piece.length;
    watchdogs.pieceCame();
  };
  return {
    onTextDelta: count("text"),
    onReasoningDelta: count("reasoning"),
    onResponseProgress(progress) {
      if (progress.phase === "complete") {
        // The provider's own count is preferred; if it is 0 or absent, the characters counted here
        // stand in.
        append("response_complete", {
          finishReason: safeAuthoringFinishReason(progress.finishReason),
          outputCharacters: progress.outputCharacters || characters.text,
          reasoningCharacters: characters.reasoning,
        });
        return;
      }
      const { phase, ...fields } = progress;
      append(phase, fields);
      // A JSON body brings no pieces, so waiting for them would break off a good call.
      if (progress.format === "json") watchdogs.expectWholeAnswer();
    },
  };
}

function providerFailure(
  label: AuthoringLabel,
  { reason, errorDetail = "" }: ProviderCompletion,
  wasLate: boolean,
  append: AuthoringJob["append"],
): Error {
  // Finds the status in texts such as "request failed: 503" or "HTTP 503". Without a match, the
  // log field and the bracket in the message are left out.
  const status = /(?:request failed:|HTTP)\s*(\d{3})/i.exec(errorDetail)?.[1];
  append("provider_failure", { reason, ...(status && { httpStatus: Number(status) }) });
  // Tested before the timeout, because here waiting and trying again would not help the user.
  if (reason === "provider_not_selected" || reason === "provider_incomplete") {
    return new Error(`${label}暂不可用，请检查文本模型配置后重试。`);
  }
  if (wasLate || /timeout|timed out|超时/i.test(errorDetail)) {
    return new Error(`${label}请求超时，请稍后重试。当前剧本已保留。`);
  }
  return new Error(`${label}服务请求失败${status ? `（HTTP ${status}）` : ""}，请稍后重试。当前剧本已保留。`);
}

/**
 * These reasons may stand in the log as they are. Others are written as "other", and an absent one
 * stays absent.
 */
const knownFinishReasons: readonly unknown[] = [
  "stop",
  "done",
  "completed",
  "end_turn",
  "length",
  "max_tokens",
  "incomplete",
  "content_filter",
  "refusal",
  "transport_eof",
];

/** A server may write anything there, and the log goes to the support. */
const safeAuthoringFinishReason = (reason: string | undefined) =>
  reason === undefined || knownFinishReasons.includes(reason) ? reason : "other";

/**
 * Allows 1 to 128 characters, beginning with a letter or digit. An id with a slash or a blank is
 * logged as "custom".
 */
const safeModelId = (modelId: string) => (/^[A-Za-z0-9][A-Za-z0-9._:-]{0,127}$/.test(modelId) ? modelId : "custom");
