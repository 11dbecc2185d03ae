// How long a request to a provider may take, and how long the next attempt waits.
import { setTimeout as wait } from "node:timers/promises";
import { isCount, isRecord } from "../../../../shared/rules.ts";
import { isPrivateHost, plainHostName } from "../../web/native/private-hosts.ts";

/** How long a server may stay silent in a model call that names no limit of its own. */
export const REASONING_REQUEST_TIMEOUT_MS = 180_000;

/** An answer that is not streamed arrives only when the model has written all of it. */
export const UNSTREAMED_REQUEST_TIMEOUT_MS = 600_000;

/** The longest time that a timer takes, some 25 days. */
const AS_LONG_AS_IT_TAKES_MS = 2 ** 31 - 1;

/**
 * The time for a call that names no limit. A server on this machine or its network may have to load a model or to read a
 * long prompt on a processor first: there only a lost connection ends the wait, or the user.
 */
export async function patienceWith(address: string, usualMs = REASONING_REQUEST_TIMEOUT_MS): Promise<number> {
  const url = URL.parse(address);
  return url && (await isPrivateHost(plainHostName(url))) ? AS_LONG_AS_IT_TAKES_MS : usualMs;
}

/** The waits before the second and the third attempt. */
export const ROUTE_RETRY_DELAYS_MS: readonly number[] = [1_000, 3_000];

export const MODEL_RETRY_DELAYS_MS: readonly number[] = [...ROUTE_RETRY_DELAYS_MS, 8_000];

/** For a task under way, which nobody may be watching: a server that restarts is back after a minute or two. */
export const TASK_RETRY_DELAYS_MS: readonly number[] = [...MODEL_RETRY_DELAYS_MS, 30_000, 60_000];

const longestRetryAfterMs = 60_000;

/** As long as the server asks for. Where that is too long there is no wait at all: an earlier attempt would be refused. */
export function retryWait(failure: unknown, delayMs: number | undefined): number | undefined {
  const asked = isRecord(failure) && isCount(failure.retryAfterMs) ? failure.retryAfterMs : 0;
  return delayMs === undefined || asked > longestRetryAfterMs ? undefined : Math.max(delayMs, asked);
}

export interface RequestTime {
  abortSignal?: AbortSignal;
  timeoutMs?: number;
}

/** Ends one request, the reading of its answer included. */
export function requestSignal({ abortSignal, timeoutMs = REASONING_REQUEST_TIMEOUT_MS }: RequestTime): AbortSignal {
  const timeout = AbortSignal.timeout(timeoutMs);
  return abortSignal ? AbortSignal.any([abortSignal, timeout]) : timeout;
}

/** Sends a request and reads its answer, however long that takes: the time limit restarts with each piece. */
export async function whileAnswerFlows<Answer>(
  address: string,
  { abortSignal, timeoutMs }: RequestTime,
  send: (signal: AbortSignal) => Promise<Response>,
  read: (response: Response, signal: AbortSignal) => Promise<Answer>,
): Promise<Answer> {
  const longestSilenceMs = timeoutMs ?? (await patienceWith(address));
  const silence = new AbortController();
  const signal = abortSignal ? AbortSignal.any([abortSignal, silence.signal]) : silence.signal;
  const giveUp = () => silence.abort(new DOMException("The server went silent.", "TimeoutError"));
  const timer = setTimeout(giveUp, longestSilenceMs);
  const timed = new TransformStream<Uint8Array, Uint8Array>({
    transform(piece, next) {
      timer.refresh();
      next.enqueue(piece);
    },
  });
  try {
    const response = await send(signal);
    timer.refresh();
    return await read(new Response(response.body?.pipeThrough(timed), response), signal);
  } finally {
    clearTimeout(timer);
  }
}

/** Fails with the reason of the signal as soon as that fires. */
export async function abortableDelay(ms: number, signal?: AbortSignal): Promise<void> {
  if (ms <= 0) return;
  try {
    await wait(ms, undefined, { signal });
  } catch (error) {
    throw signal?.reason ?? error;
  }
}
