/*
 * Fetches embeddings for a list of texts with a single POST and hands them back only once they are
 * checked. The body is read as text before the status is looked at, because a refusal quotes it
 * and a success is parsed from it. Whatever order the server answers in, the vectors are sorted
 * before they are matched to the texts by place.
 */
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { isRecord } from "../../../shared/rules.ts";
import { applyAttributionHeaders, applyBearerHeader } from "../settings/provider-headers.ts";
import { providerAddress } from "../wire/provider-address.ts";
import { failureWithoutKey, requestFailure } from "./http/http-failure.ts";
import { type RequestTime, requestSignal } from "./http/request-time.ts";

/** One vector for each text, in the order of the texts. */
export async function requestOpenAICompatibleEmbeddings(
  provider: ProviderConfig,
  model: string,
  texts: readonly string[],
  options: RequestTime = {},
): Promise<number[][]> {
  if (texts.length === 0) return [];
  const headers = { "content-type": "application/json", accept: "application/json" };
  const response = await fetch(providerAddress(provider.baseUrl, "/v1/embeddings"), {
    method: "POST",
    headers: applyAttributionHeaders(applyBearerHeader(headers, provider), provider),
    body: JSON.stringify({ model, input: texts }),
    signal: requestSignal(options),
  }).catch((error) => {
    throw failureWithoutKey(error, provider.apiKey);
  });
  const body = await response.text();
  if (!response.ok) throw requestFailure("Embedding request failed", response, body, provider.apiKey);
  const vectors = readVectors(body);
  // Entries that aren't records were dropped on reading, so they show here as a count that is too
  // small.
  if (vectors.length !== texts.length || !vectors.every(isVector)) {
    throw new Error("Embedding request returned an invalid vector payload.");
  }
  return vectors;
}

function readVectors(body: string): unknown[] {
  let answer: unknown;
  try {
    answer = JSON.parse(body);
  } catch {
    throw new Error("Embedding request failed: invalid JSON response.");
  }
  const data = isRecord(answer) && Array.isArray(answer.data) ? answer.data.filter(isRecord) : [];
  // An entry without a numeric index keeps its place in the list as its position. Entries with the
  // indexes 1 and 0 come back swapped.
  return data
    .map(({ index, embedding }, place) => ({ position: typeof index === "number" ? index : place, embedding }))
    .sort((one, other) => one.position - other.position)
    .map(({ embedding }) => embedding);
}

function isVector(value: unknown): value is number[] {
  return Array.isArray(value) && value.every((part) => typeof part === "number");
}
