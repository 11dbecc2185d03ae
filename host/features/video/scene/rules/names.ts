// The names that several rules share.

export const CODE_CONSTRUCTORS = ["Function", "AsyncFunction"];
export const NETWORK_CONSTRUCTORS = ["WebSocket", "EventSource", "XMLHttpRequest", "Worker", "SharedWorker"];
export const TIMERS = ["setTimeout", "setInterval", "queueMicrotask"];
export const NONDETERMINISTIC_MEMBERS = ["Math.random", "Date.now", "performance.now", "crypto.randomUUID"];
export const DANGEROUS_PROPERTIES = ["constructor", "prototype", "__proto__"];

export const forbiddenGlobalNames = new Set([
  ...["window", "document", "process", "global", "globalThis", "navigator", "location"],
  ...["localStorage", "sessionStorage", "indexedDB", "caches", "cookieStore"],
  ...["self", "importScripts", "postMessage", "Deno", "Bun"],
  // What may not be called may not be passed around either, as in `const go = fetch` or `(0, eval)(text)`.
  ...["eval", "fetch", "WebAssembly", ...CODE_CONSTRUCTORS, ...NETWORK_CONSTRUCTORS, ...TIMERS],
]);
