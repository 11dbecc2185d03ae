import { ModelCallError } from "../provider-errors.ts";
import { isTransientModelFailure } from "../transient-failure.ts";
import type { RequestAssembly, ToolDefinition } from "../wire/provider-items.ts";
import { readReply } from "../wire/written/read-reply.ts";
import { ReplyReader } from "../wire/written/reply-reader.ts";
import type { ModelCallOptions, ModelCallResult } from "./call-options.ts";
import { abortableDelay, MODEL_RETRY_DELAYS_MS, retryWait } from "./http/request-time.ts";
import { deliver, type ProviderStreamObserver } from "./streams/stream-observer.ts";

type ModelCall = (options: ModelCallOptions) => Promise<ModelCallResult>;

/** Nobody has to be told of it. */
const shortWaitMs = 1_000;

/** Makes a model call again after a failure that may have passed, as long as nothing of the answer was shown. */
export async function callWithRetries(
  options: ModelCallOptions,
  tools: readonly ToolDefinition[],
  assembly: RequestAssembly,
  call: ModelCall,
  isWorthAnother: (failure: unknown) => boolean = () => false,
): Promise<ModelCallResult> {
  const { retryDelaysMs = MODEL_RETRY_DELAYS_MS, abortSignal } = options;
  let hasDelivered = false;
  const streamObserver = noteDeliveries(options.streamObserver, () => {
    hasDelivered = true;
  });
  for (let attempt = 0; ; attempt += 1) {
    try {
      return await callReadingReply({ ...options, streamObserver }, tools, assembly, call);
    } catch (failure) {
      const delay = retryWait(failure, retryDelaysMs[attempt]);
      const mayPass = isTransientModelFailure(failure, { abortSignal, hasDelivered }) || isWorthAnother(failure);
      if (delay === undefined || !mayPass) throw failure;
      const tell = (isWaiting: boolean) => {
        if (delay > shortWaitMs) deliver(() => options.streamObserver?.onRetryWait?.(isWaiting));
      };
      tell(true);
      await abortableDelay(delay, abortSignal).finally(() => tell(false));
    }
  }
}

/** Some servers leave thinking and tool calls in the text, where nobody should see them, not even while it arrives. */
async function callReadingReply(
  options: ModelCallOptions,
  tools: readonly ToolDefinition[],
  assembly: RequestAssembly,
  call: ModelCall,
): Promise<ModelCallResult> {
  const { streamObserver: observer } = options;
  const shown = new ReplyReader(observer);
  const streamObserver = observer && { ...observer, onTextDelta: (text: string) => shown.push(text) };
  const answer = await call({ ...options, streamObserver }).catch((failure): ModelCallResult => {
    if (failure instanceof ModelCallError && failure.failure.code === "silent") return { content: "", toolCalls: [] };
    throw failure;
  });
  const { text: content, toolCalls, hasUnknownCall } = readReply(answer.content, tools, assembly.items);
  const { calls: held } = shown.end();
  if (answer.toolCalls.length > 0) return { ...answer, content };
  if (toolCalls.length === 0 && held) deliver(() => observer?.onTextDelta?.(held));
  // A call in a code block was shown as such until its end.
  if (toolCalls.length > 0 && !held) {
    deliver(() => observer?.onTextWithdrawn?.());
    deliver(() => observer?.onTextDelta?.(content));
  }
  // The output limit ended the reply inside its last call.
  const wasCut = answer.earlyEnd && toolCalls.at(-1)?.unreadable;
  const calls = wasCut ? toolCalls.map((made) => ({ ...made, unreadable: "output_limit" as const })) : toolCalls;
  return { ...answer, content, toolCalls: calls, ...(hasUnknownCall && !answer.earlyEnd && { hasUnknownCall }) };
}

/** Reasoning that is told twice does no harm, and a server can fail after minutes of it. */
export function noteDeliveries(
  observer: ProviderStreamObserver | undefined,
  note: () => void,
): ProviderStreamObserver | undefined {
  const noting = <Piece>(handOn: ((piece: Piece) => void) | undefined) =>
    handOn &&
    ((piece: Piece) => {
      note();
      handOn.call(observer, piece);
    });
  return (
    observer && {
      onTextDelta: noting(observer.onTextDelta),
      onTextWithdrawn: () => observer.onTextWithdrawn?.(),
      onReasoningDelta: (text) => observer.onReasoningDelta?.(text),
      onToolArgsDelta: noting(observer.onToolArgsDelta),
      onResponseProgress: (progress) => observer.onResponseProgress?.(progress),
      onRetryWait: (isWaiting) => observer.onRetryWait?.(isWaiting),
    }
  );
}
