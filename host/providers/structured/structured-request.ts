/*
 * Asks a provider for an answer without tools and gives back its text, freed of thinking but not
 * yet parsed as JSON. The outer function repeats a whole request after a wait; the inner one picks
 * the protocol's shape, checks the input size, sends, and reads the envelope. Each exchange has
 * its own time limit, while the caller's abort signal spans everything. Failures are turned into
 * StructuredProviderError, whose code separates an abort, a timeout and a refusal.
 */
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { estimateTokenCount } from "../../context/history/token-estimates.ts";
import { StructuredProviderError } from "../provider-errors.ts";
import { structuredHeaders } from "../settings/provider-headers.ts";
import { shouldRetryStructuredError } from "../transient-failure.ts";
import { sendAccepted } from "../transport/http/accepted-request.ts";
import { inspectProviderFetch } from "../transport/http/fetch-inspection.ts";
import { failureMessage, requestFailure } from "../transport/http/http-failure.ts";
import {
  abortableDelay,
  REASONING_REQUEST_TIMEOUT_MS,
  ROUTE_RETRY_DELAYS_MS,
  retryWait,
} from "../transport/http/request-time.ts";
import type { TokenUsage } from "../transport/token-usage.ts";
import { buildProviderPrompt } from "../wire/assembly/request-assembly.ts";
import type { ProviderPart } from "../wire/provider-items.ts";
import { withoutThinking } from "../wire/written/read-reply.ts";
import { parseProviderEnvelope } from "./answer-texts.ts";
import { type BoundedBody, readBoundedResponse } from "./bounded-response.ts";
import { type RequestShape, structuredRequestShape } from "./request-shapes.ts";
import { isEventStream, readStreamedEnvelope } from "./streamed-envelope.ts";
import {
  STRUCTURED_MAX_TOKENS,
  STRUCTURED_RESPONSE_MAX_BYTES,
  type StructuredRequestOptions,
} from "./structured-options.ts";

export interface StructuredAnswer {
  text: string;
  /** The size of the whole body that held the text. */
  rawResponseBytes: number;
}

/** Makes the request again, after a wait, when its failure may be gone by then. */
export async function requestStructuredProviderWithRetries(
  provider: ProviderConfig,
  prompt: string,
  workspacePath: string | null | undefined,
  options: StructuredRequestOptions,
  visionDataUrls?: readonly string[],
): Promise<StructuredAnswer> {
  const { retryDelaysMs = ROUTE_RETRY_DELAYS_MS, abortSignal } = options;
  // Ends only by return or throw. With delays [1, 1], attempts 0 and 1 find a wait, and attempt 2
  // reads past the end of the list.
  for (let attempt = 0; ; attempt += 1) {
    try {
      // Without the await a rejection would leave the function past this catch.
      return await requestStructuredProvider(provider, prompt, workspacePath, options, visionDataUrls);
    } catch (failure) {
      // Comes first, so that a canceled request is neither retried nor reported as some other
      // failure.
      throwIfStructuredAborted(options);
      // Gets the failure as well, since a refusal can carry the server's own wait in retryAfterMs.
      const delay = retryWait(failure, retryDelaysMs[attempt]);
      if (delay === undefined || !shouldRetryStructuredError(failure)) throw failure;
      // An abort during the wait rejects it, and is reported as provider_aborted like one during a
      // request.
      await abortableDelay(delay, abortSignal).catch(() => throwIfStructuredAborted(options));
    }
  }
}

/**
 * One request without the retries of the function above.
 */
export async function requestStructuredProvider(
  provider: ProviderConfig,
  prompt: string,
  workspacePath: string | null | undefined,
  options: StructuredRequestOptions,
  visionDataUrls: readonly string[] = [],
): Promise<StructuredAnswer> {
  // Without a limit the comparison with infinity never holds, so nothing is refused for its size.
  const { maxTokens = STRUCTURED_MAX_TOKENS, maxInputTokens = Number.POSITIVE_INFINITY, frozenRoute } = options;
  const content: ProviderPart[] = [
    { type: "text", text: buildProviderPrompt(prompt, workspacePath) },
    ...visionDataUrls.map((dataUrl): ProviderPart => ({ type: "image", dataUrl, width: 0, height: 0 })),
  ];
  // Handed to both the shape and the headers: the address and the way the key is sent must follow
  // the same protocol.
  const protocolHint = frozenRoute?.requestProtocol;
  const shape = structuredRequestShape(provider, { type: "message", role: "user", content }, maxTokens, protocolHint);
  // Measures the whole serialized body, instructions included, not just the caller's prompt.
  if (estimateTokenCount(JSON.stringify(shape.body)) > maxInputTokens) {
    throw new StructuredProviderError(
      "request_too_large",
      "Structured provider request exceeded the input token limit.",
    );
  }
  const headers = structuredHeaders(provider, protocolHint);
  // Serializes the body that the callback is handed, not shape.body. Each call of the callback
  // starts a new time limit.
  const raw = await sendAccepted(shape.address, shape.body, (accepted) =>
    exchange(provider, shape, { method: "POST", headers, body: JSON.stringify(accepted) }, options),
  );
  // No stream was requested, but the body itself decides how it is read.
  const answer = isEventStream(raw.text)
    ? await readStreamedEnvelope(shape.protocol, raw.text)
    : parseProviderEnvelope(raw.text);
  // Reported before the text is read, so the tokens of an answer that is then refused for calling
  // a tool are still counted.
  reportUsage(shape.readUsage(answer.usage), options);
  return { text: withoutThinking(shape.readText(answer)), rawResponseBytes: raw.byteCount };
}

/** Sends one request and reads its answer, all within the time limit. */
async function exchange(
  provider: ProviderConfig,
  { protocol, address }: RequestShape,
  request: RequestInit,
  options: StructuredRequestOptions,
): Promise<BoundedBody> {
  const { timeoutMs = REASONING_REQUEST_TIMEOUT_MS, maxResponseBytes = STRUCTURED_RESPONSE_MAX_BYTES } = options;
  // Kept apart from the combined signal, which alone could not tell a timeout from the caller's
  // abort.
  const timeout = AbortSignal.timeout(timeoutMs);
  const signal = options.abortSignal ? AbortSignal.any([options.abortSignal, timeout]) : timeout;
  // Wraps each of the two steps, so a failure names the step it came from. The check in finally
  // also runs after success: an answer that arrives together with an abort is dropped.
  const settle = async <Result>(step: Promise<Result>, lead: string): Promise<Result> => {
    try {
      return await step;
    } catch (error) {
      // Keeps a more exact code, such as response_too_large, from being replaced by the general
      // one.
      if (error instanceof StructuredProviderError) throw error;
      throw requestFailed(`${lead}: ${failureMessage(error, provider.apiKey)}`);
    } finally {
      // An abort wins over whatever it interrupted.
      throwIfStructuredAborted(options, timeout);
    }
  };
  const sending = inspectProviderFetch(protocol, address, { ...request, signal });
  const response = await settle(sending, "Structured provider request failed");
  // Uses the same signal, so sending and reading share one time limit.
  const reading = readBoundedResponse(response, maxResponseBytes, signal);
  const body = await settle(reading, "Structured provider response body failed");
  // The body is read before this, because the message of a refusal quotes it.
  if (response.ok) return body;
  const refusal = requestFailure("Structured provider request failed", response, body.text, provider.apiKey);
  // The wait is attached afterwards, as requestFailed takes only a message and a status; the retry
  // loop passes it on to retryWait.
  throw Object.assign(requestFailed(refusal.message, refusal.status), { retryAfterMs: refusal.retryAfterMs });
}

/** The caller's abort comes before the time limit. */
export function throwIfStructuredAborted({ abortSignal }: { abortSignal?: AbortSignal }, timeout?: AbortSignal): void {
  // The retry loop calls this without a timeout and so learns of the caller's abort alone.
  if (abortSignal?.aborted) {
    throw new StructuredProviderError("provider_aborted", "Structured provider request was canceled.");
  }
  if (timeout?.aborted) {
    throw new StructuredProviderError("provider_timeout", "Structured provider request timed out.");
  }
}

/**
 * Does nothing when the answer held no usage. An error of the callback is replaced by one with its
 * own code, so it does not look like a failure of the provider.
 */
function reportUsage(usage: TokenUsage | undefined, options: StructuredRequestOptions): void {
  try {
    if (usage) options.onUsage?.(usage);
  } catch {
    throw new StructuredProviderError("usage_reporting_failed", "Structured provider usage reporting failed.");
  }
}

function requestFailed(message: string, status?: number): StructuredProviderError {
  return new StructuredProviderError("provider_request_failed", message, status);
}
