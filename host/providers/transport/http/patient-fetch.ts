interface Dispatcher {
  dispatch(options: object, handler: unknown): boolean;
}

/** Where Node keeps the connection pool behind `fetch`, once that is loaded. */
export const fetchPoolKey = Symbol.for("undici.globalDispatcher.1");

const dispatcher: Dispatcher = {
  dispatch: (options, handler) =>
    (Reflect.get(globalThis, fetchPoolKey) as Dispatcher).dispatch(
      { ...options, headersTimeout: 0, bodyTimeout: 0 },
      handler,
    ),
};

/** Like `fetch`, which by itself gives up after 300 s of silence; here only the request's signal ends the wait. */
export function patientFetch(address: string | URL, request: RequestInit): Promise<Response> {
  return fetch(address, { ...request, dispatcher } as RequestInit);
}
