// Which failures of a request may be gone when it is made again.
import { isRecord } from "../../shared/rules.ts";
import { errorMessage } from "../../shared/text/error-message.ts";
import { StructuredProviderError } from "./provider-errors.ts";
import { AnswerBrokeOffError, AnswerFailedError } from "./transport/usable-answer.ts";

export interface FailedCall {
  /** The caller's: after it fired nothing is tried again. */
  abortSignal?: AbortSignal;
  /** A piece of the answer has reached the caller, who would get it twice. */
  hasDelivered?: boolean;
}

/** A model call that ran into its time limit is not made again: the user would wait for several of them. */
export function isTransientModelFailure(failure: unknown, { abortSignal, hasDelivered }: FailedCall = {}): boolean {
  if (abortSignal?.aborted || hasDelivered) return false;
  if (failure instanceof AnswerBrokeOffError) return true;
  const words = errorMessage(failure);
  if (failure instanceof AnswerFailedError) return !lastingFailure.test(words);
  const status = failedRequestStatus(failure);
  // The details of a refusal can hold any number, so its status decides.
  if (status === 429) return !/\binsufficient_(?:\w+_)?quota\b/.test(words);
  // Some servers answer whatever they don't like with 500.
  if (status === 500) return !lastingFailure.test(words);
  if (status !== undefined) return status === 408 || (status > 500 && status !== 501);
  return looksLikeTransientGatewayError(failure) || isConnectionFailure(failure);
}

/** The words of a server that would refuse the same request again. */
const lastingFailure =
  /invalid[_ ]request|context|too (?:long|large)|quota|billing|credit|policy|safety|filter|unsupported|tool[-_ ]?calls?|not (?:support|found|allowed)|only supports|unauthori[sz]ed|authentication|permission|api[_ ]key/i;

export function isTransientWebFailure(failure: unknown, call: FailedCall = {}): boolean {
  return isTransientModelFailure(failure, call) || (!call.abortSignal?.aborted && isTimeout(failure));
}

export function shouldRetryStructuredError(failure: unknown): boolean {
  if (!(failure instanceof StructuredProviderError) || failure.code !== "provider_request_failed") return false;
  return failure.status === undefined || failure.status === 429 || failure.status >= 500;
}

export function looksLikeTransientGatewayError(failure: unknown): boolean {
  return (
    failure instanceof Error &&
    /502|503|504|bad gateway|gateway timeout|service unavailable/i.test(`${failure.name} ${failure.message}`)
  );
}

/** The HTTP status that the message of a failed request names. */
export function failedRequestStatus(failure: unknown): number | undefined {
  const status = failure instanceof Error && /\bfailed: (\d{3})\b/.exec(failure.message)?.[1];
  return status ? Number(status) : undefined;
}

const connectionFailureCodes = new Set([
  "ECONNREFUSED",
  "ECONNRESET",
  "EAI_AGAIN",
  "EHOSTUNREACH",
  "ENETUNREACH",
  "ENOTFOUND",
  "EPIPE",
  "ETIMEDOUT",
  "UND_ERR_CONNECT_TIMEOUT",
  "UND_ERR_SOCKET",
]);

/** The HTTP client names what happened in the cause of its error. */
export function isConnectionFailure(failure: unknown): boolean {
  const cause = failure instanceof Error ? failure.cause : undefined;
  return isRecord(cause) && connectionFailureCodes.has(String(cause.code));
}

function isTimeout(failure: unknown): boolean {
  return failure instanceof Error && failure.name === "TimeoutError";
}
