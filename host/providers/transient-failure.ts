// Which failures of a request may be gone when it is made again.
import { isCount, isRecord } from "../../shared/rules.ts";
import { errorMessage } from "../../shared/text/error-message.ts";
import { connectionFailure, ModelCallError, StructuredProviderError } from "./provider-errors.ts";

export interface FailedCall {
  /** The caller's: after it fired nothing is tried again. */
  abortSignal?: AbortSignal;
  /** A piece of the answer has reached the caller, who would get it twice. */
  hasDelivered?: boolean;
}

/** A model call that ran into its time limit is not made again: the user would wait for several of them. */
export function isTransientModelFailure(failure: unknown, { abortSignal, hasDelivered }: FailedCall = {}): boolean {
  if (abortSignal?.aborted || hasDelivered) return false;
  const words = errorMessage(failure);
  const status = failedRequestStatus(failure);
  if (failure instanceof ModelCallError) {
    const { code } = failure.failure;
    if (code === "unpaid") return false;
    if (status === undefined) return code === "interrupted" || (code === "unanswered" && !lastingFailure.test(words));
  }
  // The details of a refusal can hold any number, so its status decides.
  if (status === 429) return true;
  // Some servers answer whatever they don't like with 500.
  if (status === 500) return !lastingFailure.test(words);
  if (status !== undefined) return status === 408 || (status > 500 && status !== 501);
  return looksLikeTransientGatewayError(failure) || connectionFailure(failure) !== undefined;
}

/** The words of a server that would refuse the same request again. A call that the model wrote badly is another next time. */
const lastingFailure =
  /invalid[_ ]request|context|too (?:long|large)|quota|billing|credit|policy|safety|filter|unsupported|(?<!pars(?:e|ing) |processing (?:the )?)tool[-_ ]?calls?|not (?:support|found|allowed)|only supports|requires? --|unauthori[sz]ed|authentication|permission|api[_ ]key/i;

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

/** The status of the answer that refused a request. */
export function failedRequestStatus(failure: unknown): number | undefined {
  return isRecord(failure) && isCount(failure.status) ? failure.status : undefined;
}

function isTimeout(failure: unknown): boolean {
  return failure instanceof Error && failure.name === "TimeoutError";
}
