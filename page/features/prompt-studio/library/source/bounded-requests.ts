// Requests to the public library: few at a time, limited in time and size.

export type Fetcher = (url: string, init?: RequestInit) => Promise<Response>;

const CONCURRENCY = 4;
const TIME_LIMIT_MS = 30_000;

/** Returns a function that fetches a JSON document of at most `maximum` bytes. */
export function createBoundedRequests(fetcher: Fetcher): (path: string, maximum: number) => Promise<unknown> {
  let free = CONCURRENCY;
  const waiting: (() => void)[] = [];

  // Waiters are served in the order they came. One that has waited doesn't lower the count, since
  // it inherits a slot that was never given back.
  async function takeSlot(): Promise<void> {
    if (free === 0) return new Promise((resolve) => waiting.push(resolve));
    free--;
  }

  // With four running and one waiting, the first to end starts the fifth and the count stays 0.
  function passSlotOn(): void {
    const next = waiting.shift();
    if (next) next();
    else free++;
  }

  return async (path, maximum) => {
    await takeSlot();
    // The time in the queue doesn't count.
    const limit = new AbortController();
    // Also covers reading the body, as it is cleared only at the end.
    const timer = setTimeout(() => limit.abort(), TIME_LIMIT_MS);
    try {
      const response = await fetcher(path, {
        credentials: "omit",
        redirect: "error",
        signal: limit.signal,
        ...(path.endsWith("/manifest.json") && { cache: "no-cache" as const }),
      });
      // A prefix, so that a charset may follow the type.
      const isJson = response.headers.get("content-type")?.startsWith("application/json") === true;
      if (!response.ok || !isJson || !response.body) throw new Error("灵感数据暂不可用，请重试。");
      return JSON.parse(new TextDecoder().decode(await readCapped(response.body, maximum)));
    } finally {
      clearTimeout(timer);
      passSlotOn();
    }
  };
}

/**
 * Counts the bytes as they arrive: exactly the maximum passes, one more stops the reading.
 */
async function readCapped(body: ReadableStream<Uint8Array>, maximum: number): Promise<Uint8Array> {
  const reader = body.getReader();
  const chunks: Uint8Array[] = [];
  let size = 0;
  try {
    for (let part = await reader.read(); !part.done; part = await reader.read()) {
      size += part.value.byteLength;
      if (size > maximum) throw new Error("灵感数据超过读取限制。");
      chunks.push(part.value);
    }
  } finally {
    // Ends the download after an overflow. Its own failure is ignored, so that it can't replace
    // the first error.
    reader.cancel().catch(() => {});
    reader.releaseLock();
  }
  const whole = new Uint8Array(size);
  let offset = 0;
  for (const chunk of chunks) {
    whole.set(chunk, offset);
    offset += chunk.byteLength;
  }
  return whole;
}
