// Images from the provider of the reasoning model, on the image endpoints of the OpenAI protocol.
import { readFile } from "node:fs/promises";
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { readBlob } from "../../core/http/read-body.ts";
import { parseLongText } from "../../core/workers/parse-long-text.ts";
import type { ProviderRequestRecord } from "../../velmora/media/provider-diagnostics.ts";
import type { ProviderService } from "../service/provider-service.ts";
import { resolveRoute } from "../service/route-resolution.ts";
import { applyBearerHeader } from "../settings/provider-headers.ts";
import { failureMessage, failureWithoutKey, requestFailure } from "../transport/http/http-failure.ts";
import { providerAddress } from "../wire/provider-address.ts";
import { readImageAnswer } from "./image-answer.ts";

export const imageModel = "gpt-image-2";
/**
 * Five minutes, for the headers and the body together.
 */
const timeoutMs = 300_000;
/** Holds the largest image in base64. */
const MAX_ANSWER_BYTES = 48 * 1024 * 1024;
/**
 * Resolved against this module, so the working directory does not matter.
 */
const parser = new URL("./image-answer-worker.ts", import.meta.url);

/** The image itself or its address, as the provider chose. */
export interface ProviderImageResult {
  providerLabel: string;
  bytes?: Uint8Array;
  url?: string;
}

/**
 * A request reports `start` and then either `threw`, which ends it, or `http`. `provider_response`
 * follows `http`, for error statuses and unreadable bodies too.
 */
export type ImageRequestDiagnostic = { kind: "gen" | "edit" } & (
  | {
      phase: "start";
      url: string;
      model: string;
      size: string;
      /** Of the image that is edited. */
      bytes?: number;
      promptLen: number;
      timeoutMs: number;
    }
  | { phase: "threw"; url: string; elapsedMs: number; err: string }
  | { phase: "http"; url: string; status: number; elapsedMs: number }
  | { phase: "provider_response"; providerRequests: ProviderRequestRecord[] }
);
type Report = (diagnostic: ImageRequestDiagnostic) => void;

interface ImageRoute {
  provider: ProviderConfig;
  providerLabel: string;
}

interface ImageRequest {
  kind: ImageRequestDiagnostic["kind"];
  /** Begins the messages of its failures. */
  name: string;
  path: "/images/generations" | "/images/edits";
  /**
   * Left out for a form, whose content type fetch has to write itself.
   */
  headers?: Record<string, string>;
  body: string | FormData;
  /** What is told of it in the log, where no prompt belongs. */
  told: { size: string; bytes?: number; promptLen: number };
}

export async function generateImage(
  service: ProviderService,
  prompt: string,
  size = "1536x864",
  report?: Report,
): Promise<ProviderImageResult> {
  const name = "Image generation";
  const route = await imageRoute(service, name);
  // One image is asked for, as only the first entry of the answer is read. An address is accepted
  // too, though base64 is requested.
  const request = { model: imageModel, prompt, size, n: 1, response_format: "b64_json" };
  return requestImage(
    route,
    {
      kind: "gen",
      name,
      path: "/images/generations",
      headers: { "content-type": "application/json" },
      body: JSON.stringify(request),
      told: { size, promptLen: prompt.length },
    },
    report,
  );
}

export async function editImage(
  service: ProviderService,
  imagePath: string,
  prompt: string,
  size = "1024x1024",
  report?: Report,
): Promise<ProviderImageResult> {
  const name = "Image edit";
  const route = await imageRoute(service, name);
  // Read after the route is known, so a missing provider fails before the file is touched.
  const image = await readFile(imagePath);
  // fetch sets the content type of a form along with the boundary between its fields; a header
  // given by hand would lack that boundary.
  const body = new FormData();
  for (const [field, value] of Object.entries({ model: imageModel, prompt, size, response_format: "b64_json" })) {
    body.append(field, value);
  }
  // The fixed name keeps the local path out of the request.
  body.append("image", new Blob([image], { type: "image/png" }), "input.png");
  const told = { size, bytes: image.length, promptLen: prompt.length };
  return requestImage(route, { kind: "edit", name, path: "/images/edits", body, told }, report);
}

/** The provider need not be enabled or have a model of its own. */
async function imageRoute(service: ProviderService, name: string): Promise<ImageRoute> {
  const { provider, providerLabel } = resolveRoute(service.getSettings(), "reasoning");
  // Also covers a route without a provider. The check comes first, so nothing is materialized for
  // a route that cannot be used.
  if (!provider?.baseUrl.trim()) throw new Error(`${name} route is not configured (no active provider baseUrl).`);
  return { provider: await service.materializeProvider(provider), providerLabel };
}

async function requestImage(
  { provider, providerLabel }: ImageRoute,
  { kind, name, path, headers, body, told }: ImageRequest,
  report: Report = () => {},
): Promise<ProviderImageResult> {
  const url = providerAddress(provider.baseUrl, `/v1${path}`);
  // This clock does not jump when the system time is changed.
  const startedAt = performance.now();
  const elapsed = () => Math.round(performance.now() - startedAt);
  const log = (line: string) => console.error(`[IMG][${kind}] ${line}`);

  // A prompt of 12 characters gives `model=gpt-image-2 size=1536x864 promptLen=12
  // timeoutMs=300000`. `bytes` appears for edits only, since `told` lacks it otherwise.
  const facts = Object.entries({ model: imageModel, ...told, timeoutMs }).map(([fact, value]) => `${fact}=${value}`);
  log(`POST ${url} ${facts.join(" ")}`);
  report({ phase: "start", kind, url, model: imageModel, ...told, timeoutMs });
  let response: Response;
  try {
    // Resolves for any status, so the catch below sees only requests that got no response, among
    // them those that ran out of time. The signal stays in force while the body is read.
    response = await fetch(url, {
      method: "POST",
      headers: applyBearerHeader({ accept: "application/json", ...headers }, provider),
      body,
      signal: AbortSignal.timeout(timeoutMs),
    });
  } catch (error) {
    const elapsedMs = elapsed();
    // The name of the error goes first: a passed deadline reads `TimeoutError: ` and then the
    // message.
    const err = `${error instanceof Error ? `${error.name}: ` : ""}${failureMessage(error, provider.apiKey)}`;
    log(`FETCH-THREW after ${elapsedMs}ms url=${url} err=${err}`);
    report({ phase: "threw", kind, url, elapsedMs, err });
    throw failureWithoutKey(error, provider.apiKey);
  }
  const { status } = response;
  // Taken when the headers are there, so the time for the body is not in it.
  const elapsedMs = elapsed();
  log(`HTTP ${status} ${elapsedMs}ms url=${url}`);
  report({ phase: "http", kind, url, status, elapsedMs });
  // Runs once for each response, with its text or with an empty Blob. It reports before the answer
  // is judged, so that failed requests leave their record as well.
  const read = async (text: Blob) => {
    const raw = { text, providerId: provider.id, status, headers: [...response.headers] };
    const { providerRequest, ...answer } = await parseLongText(raw, readImageAnswer, parser);
    report({ phase: "provider_response", kind, providerRequests: [providerRequest] });
    return answer;
  };
  // When the body is too large or breaks off, an empty text stands in for it. That is no JSON, so
  // only the report comes of it, and the first error is passed on.
  const text = await readText(response, name).catch(async (error) => {
    // The headers may still tell the provider's request id.
    await read(new Blob());
    throw error;
  });
  // `isJson` is split off here, so the result carries the image alone.
  const { isJson, ...image } = await read(text);
  // The status is judged first: an error page that is no JSON should be told as the failed
  // request, not as invalid JSON. The Blob can be read a second time, which the body of the
  // response could not.
  if (!response.ok) throw requestFailure(`${name} failed`, response, await text.text(), provider.apiKey);
  if (!isJson) throw new Error(`${name} failed: invalid JSON returned from ${path}`);
  if (!image.bytes && !image.url) throw new Error(`${name} failed: response did not contain image data.`);
  return { providerLabel, ...image };
}

async function readText({ body }: Response, name: string): Promise<Blob> {
  // The limit is 50,331,648 bytes. An empty Blob is still an object and passes here; its text then
  // fails as JSON.
  const text = await readBlob(body, MAX_ANSWER_BYTES);
  if (!text) throw new Error(`${name} failed: the response is too large.`);
  return text;
}
