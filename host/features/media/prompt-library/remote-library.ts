// Loads the public library: a manifest, then the chunks that it names.
import { setTimeout as wait } from "node:timers/promises";
import { z } from "zod";
import { originOf } from "../../../../shared/media/origins.ts";
import { count } from "../../../../shared/schemas.ts";
import type { ServiceFetch } from "../service-fetch.ts";

/**
 * Worked out once, when the module loads. A later change of the origin has no effect here.
 */
export const PROMPT_LIBRARY_REMOTE_PREFIX = `${originOf("promptLibrary")}/prompt-library/v1/`;
/** Of versions, chunks and shards. They become parts of addresses, so none has a slash or two dots in a row. */
export const PLAIN_NAME = /^[\w-]+(?:\.[\w-]+)*$/;

/**
 * The wait after the first and after the second failed try, so a file is asked for three times at
 * most.
 */
const RETRY_DELAYS_MS = [500, 1500];
const RETRYABLE_STATUSES = [408, 425, 429, 500, 502, 503, 504];
const CONCURRENCY = 4;

const plainName = z.string().max(128).regex(PLAIN_NAME);
/**
 * The counts must add up to `caseCount`: chunks of 6 and 4 with a `caseCount` of 11 make the whole
 * manifest invalid.
 */
const PromptLibraryManifest = z
  .object({
    schemaVersion: z.literal(1),
    version: plainName,
    caseCount: count.min(1),
    metadata: z.looseObject({}),
    chunks: z.array(z.object({ file: plainName, count })).min(1),
  })
  .refine(({ chunks, caseCount }) => chunks.reduce((sum, chunk) => sum + chunk.count, 0) === caseCount);
/**
 * The cases themselves are not checked here, only that they form a list.
 */
const Chunk = z.object({ version: z.string(), cases: z.array(z.unknown()) });

/**
 * `status` is set for HTTP failures only. `attempts` counts the tries of the file that failed, and
 * `receivedChunks` includes chunks taken from the cache.
 */
export interface RemoteFailure {
  phase: "manifest" | "chunk";
  kind: "aborted" | "http" | "invalid" | "network";
  status?: number;
  attempts: number;
  receivedChunks: number;
}

export class PromptLibraryRemoteError extends Error {
  override readonly name = "PromptLibraryRemoteError";
  readonly failure: RemoteFailure;

  constructor(failure: RemoteFailure) {
    super("prompt library remote load failed");
    this.failure = failure;
  }
}

interface LoadOptions {
  fetch: ServiceFetch;
  signal: AbortSignal;
  /** By version and file. It outlives a failed load, so that the next fetches only what is missing. */
  chunkCache: Map<string, unknown[]>;
}

export async function loadPromptLibraryRemote({ fetch, signal, chunkCache }: LoadOptions) {
  let receivedChunks = 0;

  /** `read` returns undefined for a document that is not what it should be. */
  async function load<Value>(
    phase: RemoteFailure["phase"],
    file: string,
    read: (document: unknown) => Value | undefined,
  ) {
    // Ends only by returning a value or throwing. With three 503 answers it waits 500 ms, then
    // 1500 ms, then finds no third delay and throws with `attempts` at 3.
    for (let attempts = 1; ; attempts++) {
      const outcome = await fetchJson(fetch, PROMPT_LIBRARY_REMOTE_PREFIX + file, signal);
      const value = "document" in outcome ? read(outcome.document) : undefined;
      if (value !== undefined) return value;
      const failure = "document" in outcome ? ({ kind: "invalid" } as const) : outcome;
      const delayMs = isWorthRetrying(failure) && RETRY_DELAYS_MS[attempts - 1];
      // An abort makes the wait reject, which becomes false, so the load ends at once and not
      // after the delay.
      if (delayMs && (await wait(delayMs, true, { signal }).catch(() => false))) continue;
      // `fetchJson` reports an abort as a network failure. Only the signal shows that the time
      // limit was the cause.
      throw new PromptLibraryRemoteError({
        ...(signal.aborted ? { kind: "aborted" } : failure),
        phase,
        attempts,
        receivedChunks,
      });
    }
  }

  const manifest = await load(
    "manifest",
    "manifest.json",
    (document) => PromptLibraryManifest.safeParse(document).data,
  );
  const { version, metadata, chunks } = manifest;
  // The colon cannot occur in a version, so `v2:` does not match an entry of `v2.1`. Deleting a
  // key while going through a Map is allowed.
  for (const key of chunkCache.keys()) if (!key.startsWith(`${version}:`)) chunkCache.delete(key);

  const loaded = await withConcurrency(chunks, CONCURRENCY, async ({ file, count }) => {
    const readCases = (document: unknown) => {
      const chunk = Chunk.safeParse(document).data;
      // A chunk of another version or length is refused, so that one index does not mix two
      // releases.
      return chunk?.version === version && chunk.cases.length === count ? chunk.cases : undefined;
    };
    const cached = chunkCache.get(`${version}:${file}`);
    // The length is compared again, because a new manifest may give another count under the same
    // version.
    const cases = cached?.length === count ? cached : await load("chunk", file, readCases);
    chunkCache.set(`${version}:${file}`, cases);
    receivedChunks++;
    return cases;
  });
  // In the manifest's order, whichever chunk arrived first.
  return { version, metadata, cases: loaded.flat() };
}

type Failed = Pick<RemoteFailure, "kind" | "status">;

export async function fetchJson(
  fetch: ServiceFetch,
  url: string,
  signal: AbortSignal,
): Promise<{ document: unknown } | Failed> {
  try {
    const response = await fetch(url, { headers: { accept: "application/json" }, signal });
    // Awaited inside the `try`, so that a parse error or a body that breaks off is caught below.
    if (response.ok) return { document: await response.json() };
    // The body of a refusal is not read, and cancelling it frees the connection.
    await response.body?.cancel();
    return { kind: "http", status: response.status };
  } catch (error) {
    // `json()` throws a SyntaxError for text that is not JSON. Everything else, an abort included,
    // counts as the network.
    return { kind: error instanceof SyntaxError ? "invalid" : "network" };
  }
}

/**
 * An invalid document has no status, so it counts as 0 and is not retried.
 */
const isWorthRetrying = ({ kind, status = 0 }: Failed) => kind === "network" || RETRYABLE_STATUSES.includes(status);

/** Fails with the first failure, while the other workers go on. */
async function withConcurrency<Item, Result>(items: Item[], limit: number, work: (item: Item) => Promise<Result>) {
  const results: Result[] = [];
  // One iterator for all the workers: each takes the next pair from it, so no item is done twice.
  const waiting = items.entries();
  const worker = async () => {
    // Stored by index, because the work may finish in another order than it began.
    for (const [index, item] of waiting) results[index] = await work(item);
  };
  // With fewer items than workers, the surplus workers find the iterator empty and end.
  await Promise.all(Array.from({ length: limit }, worker));
  return results;
}
