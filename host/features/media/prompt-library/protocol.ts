// Answers the page's requests for the prompt library: from the public library, and from the offline one when that fails.
import {
  PROMPT_LIBRARY_BASELINE_RESOURCE,
  PROMPT_LIBRARY_INDEX_RESOURCE,
  PROMPT_LIBRARY_PREFIX,
} from "../../../../shared/media/library.ts";
import { isRecord } from "../../../../shared/rules.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import type { ServiceFetch } from "../service-fetch.ts";
import { recoverRemotePreviews } from "./preview-repair.ts";
import {
  fetchJson,
  loadPromptLibraryRemote,
  PLAIN_NAME,
  PROMPT_LIBRARY_REMOTE_PREFIX,
  PromptLibraryRemoteError,
  type RemoteFailure,
} from "./remote-library.ts";

/**
 * For the whole load: the manifest, the chunks and the waits between tries share one signal.
 */
const PROMPT_LIBRARY_REMOTE_TIMEOUT_MS = 15_000;
/**
 * Counted from the end of the failed load, not from its start.
 */
const PROMPT_LIBRARY_REMOTE_RETRY_COOLDOWN_MS = 60_000;
const PROMPT_LIBRARY_DETAIL_TIMEOUT_MS = 10_000;
const PROMPT_LIBRARY_DETAIL_CACHE_LIMIT = 64;
const ALLOWED_METHODS = ["GET", "HEAD"];

type RequestPlan = { kind: "index" | "baseline" } | { kind: "detail"; shardName: string };

export interface PromptLibraryDependencies {
  readBaselineFile(): Promise<string>;
  fetch: ServiceFetch;
  now?(): number;
  /**
   * Phase, kind and counts are there only when the download itself failed. Other errors give just
   * the reason and the time taken.
   */
  reportRemoteFailure?(report: Partial<RemoteFailure> & { reason: string; elapsedMs: number }): void;
}

export type PromptLibraryProtocol = ReturnType<typeof createPromptLibraryProtocol>;

export function createPromptLibraryProtocol(dependencies: PromptLibraryDependencies) {
  const { readBaselineFile, fetch, now = Date.now, reportRemoteFailure } = dependencies;
  // There is one index, so the key is `undefined` and requests that arrive during a load wait for
  // that same load.
  const loads = new SingleFlight<void>();
  const chunkCache = new Map<string, unknown[]>();
  const details = new Map<string, string>();
  let baseline: Record<string, unknown> | undefined;
  // Kept as text for the protocol's lifetime. Once it is set, no request for the index goes to the
  // network.
  let remoteIndex: string | undefined;
  // Minus infinity makes the first request see an endless time since the last failure, so it may
  // load at once.
  let failure = { reason: "network", at: Number.NEGATIVE_INFINITY };

  // Parsed once and then shared by the offline answers and the preview repair. `baseline` is set
  // only after the check, so a failed read is tried again on the next request.
  async function readBaselineIndex(): Promise<Record<string, unknown>> {
    const index: unknown = baseline ?? JSON.parse(await readBaselineFile());
    if (!isRecord(index)) throw new Error("invalid offline prompt library baseline");
    baseline = index;
    return index;
  }

  async function baselineIndexResponse(librarySourceReason: string): Promise<Response> {
    try {
      // The two source fields come after the spread and so win over fields of the same name in the
      // file.
      return jsonText(
        JSON.stringify({ ...(await readBaselineIndex()), librarySource: "baseline", librarySourceReason }),
      );
    } catch (error) {
      return refusal(500, `Prompt library baseline unavailable: ${errorMessage(error)}`);
    }
  }

  async function resolveIndex(): Promise<Response> {
    const isCoolingDown = now() - failure.at <= PROMPT_LIBRARY_REMOTE_RETRY_COOLDOWN_MS;
    // A failed load leaves its reason in `failure`, so what follows looks at `remoteIndex` and not
    // at a result.
    if (!remoteIndex && !isCoolingDown) await loads.run(undefined, startRemoteLoad);
    return remoteIndex ? jsonText(remoteIndex) : baselineIndexResponse(failure.reason);
  }

  async function startRemoteLoad(): Promise<void> {
    const startedAt = now();
    try {
      const signal = AbortSignal.timeout(PROMPT_LIBRARY_REMOTE_TIMEOUT_MS);
      const { version, metadata, cases: loaded } = await loadPromptLibraryRemote({ fetch, signal, chunkCache });
      const cases = await recoverRemotePreviews(loaded, readBaselineIndex);
      // The count is taken from the cases that are sent, after the repair.
      remoteIndex = JSON.stringify({ version, caseCount: cases.length, metadata, cases, librarySource: "remote" });
      // The text now holds everything. After a failure the chunks stay, which lets the next load
      // resume.
      chunkCache.clear();
    } catch (error) {
      const remote = error instanceof PromptLibraryRemoteError ? error.failure : undefined;
      // An error of another class did not come from the download but from a later step such as
      // `JSON.stringify`, hence `serialize`.
      failure = { reason: remote ? reasonOf(remote) : "serialize", at: now() };
      // The system clock can be set back during a load, which would give a negative time.
      reportRemoteFailure?.({ ...remote, reason: failure.reason, elapsedMs: Math.max(0, now() - startedAt) });
    }
  }

  // Only a shard that parsed to an object is stored, so after a failure the next request asks the
  // server again.
  async function proxyDetail(shardName: string): Promise<Response> {
    const cached = details.get(shardName);
    if (cached) return jsonText(cached);
    // The limit covers the body too: the page shares one request for a shard, and would wait for ever.
    const signal = AbortSignal.timeout(PROMPT_LIBRARY_DETAIL_TIMEOUT_MS);
    const outcome = await fetchJson(fetch, `${PROMPT_LIBRARY_REMOTE_PREFIX}details/${shardName}.json`, signal);
    if (!("document" in outcome)) {
      // Any HTTP refusal becomes 404, whatever its status. A broken connection, the time limit or
      // bad JSON becomes 503.
      return outcome.kind === "http"
        ? refusal(404, "Prompt library shard not available")
        : refusal(503, "Prompt library shard unavailable");
    }
    if (!isRecord(outcome.document)) return refusal(502, "Prompt library shard is malformed");
    const text = JSON.stringify(outcome.document);
    details.set(shardName, text);
    // A Map keeps the order of insertion, so its first key is the oldest entry. The 65th shard
    // pushes it out. Reading an entry does not move it back.
    if (details.size > PROMPT_LIBRARY_DETAIL_CACHE_LIMIT) details.delete(details.keys().next().value!);
    return jsonText(text);
  }

  return {
    async handle(url: string, method: string): Promise<Response> {
      const plan = planPromptLibraryRequest(url);
      if (!plan || !ALLOWED_METHODS.includes(method)) {
        return refusal(plan ? 405 : 404, "Prompt library resource not available");
      }
      if (plan.kind === "detail") return proxyDetail(plan.shardName);
      return plan.kind === "index" ? resolveIndex() : baselineIndexResponse("baseline");
    },
  };
}

/**
 * Null means an unknown path. The address is compared after parsing, when dot segments are already
 * resolved.
 */
function planPromptLibraryRequest(address: string): RequestPlan | null {
  const url = URL.parse(address);
  if (!url?.href.startsWith(PROMPT_LIBRARY_PREFIX)) return null;
  if (url.pathname === `/${PROMPT_LIBRARY_INDEX_RESOURCE}`) return { kind: "index" };
  if (url.pathname === `/${PROMPT_LIBRARY_BASELINE_RESOURCE}`) return { kind: "baseline" };
  // `.+` would also take slashes, and the test of the plain name refuses them. No match gives an
  // empty name, which fails that test too.
  const shardName = /^\/details\/(.+)\.json$/.exec(url.pathname)?.[1] ?? "";
  return PLAIN_NAME.test(shardName) ? { kind: "detail", shardName } : null;
}

/**
 * Only an HTTP failure names its phase: a refused chunk gives `chunk-http`, while a timeout is
 * `timeout` in either phase.
 */
function reasonOf({ phase, kind }: RemoteFailure): string {
  return { aborted: "timeout", invalid: "invalid-payload", network: "network", http: `${phase}-http` }[kind];
}

/**
 * Refusals carry it as well, so that a page of another origin can read their status and not just a
 * failed fetch.
 */
const headers = { "access-control-allow-origin": "*" };
const jsonText = (text: string) => new Response(text, { headers: { ...headers, "content-type": "application/json" } });
const refusal = (status: number, message: string) => new Response(message, { status, headers });
