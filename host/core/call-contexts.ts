// Values that follow a call through awaits and timers, so that work of several sessions never mixes them up.
import { AsyncLocalStorage } from "node:async_hooks";
import type { FrozenProviderRoute } from "../../shared/providers/frozen-provider-route.ts";

/** The session in whose name the running code acts. */
export const executionContext = new AsyncLocalStorage<string>();

/** Aborted when the running work is to end. */
export const executionAbortContext = new AsyncLocalStorage<AbortSignal>();

/** One token for each bridge request, timer and job: two calls with the same token belong to one piece of work. */
export const executionOwnerContext = new AsyncLocalStorage<object>();

/** The route that all model calls of the running turn take. */
export const providerRouteContext = new AsyncLocalStorage<FrozenProviderRoute | null>();
