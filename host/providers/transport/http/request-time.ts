// How long a request to a provider may take, and how long the next attempt waits.
import { setTimeout as wait } from "node:timers/promises";

/** Holds for every model call that names no limit of its own. */
export const REASONING_REQUEST_TIMEOUT_MS = 180_000;

/** The waits before the second and the third attempt. */
export const ROUTE_RETRY_DELAYS_MS: readonly number[] = [1_000, 3_000];

export interface RequestTime {
  abortSignal?: AbortSignal;
  timeoutMs?: number;
}

/** Ends one request, the reading of its answer included. */
export function requestSignal({ abortSignal, timeoutMs = REASONING_REQUEST_TIMEOUT_MS }: RequestTime): AbortSignal {
  const timeout = AbortSignal.timeout(timeoutMs);
  return abortSignal ? AbortSignal.any([abortSignal, timeout]) : timeout;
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
