// Lets a user try a provider or the relay before relying on it. Nothing of the answers is kept.

import type { ConnectionTestResult } from "../../../shared/providers/connection-test-result.ts";
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { isRecord } from "../../../shared/rules.ts";
import { textStart } from "../../core/cut-text.ts";
import { readCappedBody } from "../../core/http/read-body.ts";
import { isUntrusted } from "../provider-errors.ts";
import { type Relay, relayHealthCheck } from "../relay/relay-request.ts";
import { applyAnthropicAuthHeaders, structuredHeaders } from "../settings/provider-headers.ts";
import { normalizeProviderConfig } from "../settings/provider-settings.ts";
import { isEventStream } from "../structured/streamed-envelope.ts";
import { failureMessage, isWebPage } from "../transport/http/http-failure.ts";
import { fetchWithKey } from "../transport/http/keyed-fetch.ts";
import { parseJson } from "../transport/parse-record.ts";
import { chatCompletionsAddress, providerAddress } from "../wire/provider-address.ts";
import type { ProviderService } from "./provider-service.ts";
import { hasOpenAIStyle } from "./route-resolution.ts";

/**
 * One signal with this limit covers both the request and the reading of its body, so a server that
 * sends headers at once and then stalls is given up after the same ten seconds.
 */
const CONNECTION_TEST_TIMEOUT_MS = 10_000;
const longestError = 200;
const longestAnswer = 16 * 1024 * 1024;

/** Tests a provider as it stands in the form. Where no list of models tells, a chat of one token decides. */
export async function testConnection(
  service: ProviderService,
  edited: ProviderConfig,
  { forceChatProbe = false }: { forceChatProbe?: boolean } = {},
): Promise<ConnectionTestResult> {
  // This stands outside any try: a failure to materialize the provider rejects the returned
  // promise, while a failed request becomes a result in runConnectionProbe.
  const provider = await service.materializeProvider(normalizeProviderConfig(edited));
  const isAnthropic = !hasOpenAIStyle(provider);
  if (!forceChatProbe) {
    const headers = isAnthropic
      ? applyAnthropicAuthHeaders({ accept: "application/json" }, provider)
      : structuredHeaders(provider);
    const address = providerAddress(provider.baseUrl, "/v1/models");
    const isList = (answer: unknown) => isModelList(answer, provider.model);
    const models = await service.runConnectionProbe(address, { headers }, provider.apiKey, isList);
    // Only the absence of a list leads on to the chat. A 401 is returned as it is, and so is a
    // failed connection, which has no status at all, so a dead server is not made to time out
    // twice. A 200 whose JSON names no models counts like a 404.
    const hasList = models.statusCode !== 404 && models.statusCode !== 405 && models.mistaken !== "no_model_server";
    if (hasList) return models;
  }
  return service.runChatCompletionProbe(provider, isAnthropic);
}

export function runChatCompletionProbe(
  service: ProviderService,
  provider: ProviderConfig,
  isAnthropic: boolean,
): Promise<ConnectionTestResult> {
  const { baseUrl, model, apiKey } = provider;
  const request = {
    method: "POST",
    headers: isAnthropic
      ? applyAnthropicAuthHeaders({ "content-type": "application/json" }, provider)
      : structuredHeaders(provider),
    body: JSON.stringify({ model, max_tokens: 1, messages: [{ role: "user", content: "ping" }] }),
  };
  // The two styles differ in address, headers and the shape of the reply, but isReply takes either
  // shape, so the probe needs no style of its own.
  const address = isAnthropic ? providerAddress(baseUrl, "/v1/messages") : chatCompletionsAddress(baseUrl);
  return service.runConnectionProbe(address, request, apiKey, isReply);
}

/**
 * Turns whatever the request comes to into a result: a refusal keeps its status, and an error
 * thrown on the way gets a short text instead of one.
 */
export async function runConnectionProbe(
  { testFetchImpl = fetch }: ProviderService,
  address: string,
  request: RequestInit,
  apiKey: string,
  isExpected: (answer: unknown) => boolean,
): Promise<ConnectionTestResult> {
  const startedAt = performance.now();
  const latencyMs = () => Math.round(performance.now() - startedAt);
  try {
    const signal = AbortSignal.timeout(CONNECTION_TEST_TIMEOUT_MS);
    const response = await fetchWithKey(address, { ...request, signal }, testFetchImpl);
    const { status, body } = response;
    // A redirect that comes back here leads to another site, which no request with the key follows.
    const result = { ok: status < 300, statusCode: status, latencyMs: latencyMs() };
    // The latency was taken when the headers came, so reading a long list doesn't add to it. A
    // login page sent with status 200 ends as ok false, statusCode 200 and mistaken "web_page".
    if (result.ok) {
      const mistaken = mistakenAnswer(await readCappedBody(response, longestAnswer, signal), isExpected);
      return mistaken ? { ...result, ok: false, mistaken } : result;
    }
    // The body of a refusal is not read, so it is cancelled to release the connection. Nobody
    // waits for that, and without the catch a failing cancel would be an unhandled rejection.
    body?.cancel().catch(() => {});
    return result;
  } catch (error) {
    const failed = { ok: false, latencyMs: latencyMs(), error: classifyConnectionTestError(error, apiKey) };
    return isUntrusted(error) ? { ...failed, mistaken: "untrusted" } : failed;
  }
}

function mistakenAnswer(
  body: Buffer | null,
  isExpected: (answer: unknown) => boolean,
): ConnectionTestResult["mistaken"] {
  // Only a list of very many models is longer than what is read.
  if (!body) return undefined;
  const text = body.toString("utf8");
  if (isWebPage(text)) return "web_page";
  // Some servers stream a reply although nobody asked.
  return isEventStream(text) || isExpected(parseJson(text)) ? undefined : "no_model_server";
}

/** Many services answer with lists of something: these records say that they are models, or name the one in question. */
function isModelList(answer: unknown, model: string): boolean {
  // An empty list names no model and so doesn't count: `{"data": []}` becomes "no_model_server",
  // and testConnection goes on to the chat.
  const rows = isRecord(answer) ? (answer.data ?? answer.models) : answer;
  const isModel = (row: unknown) =>
    isRecord(row) && (row.object === "model" || row.type === "model" || [row.id, row.name, row.model].includes(model));
  return Array.isArray(rows) && rows.some(isModel);
}

/**
 * One shape for each style: `choices` with at least one record, or a `content` list told by the
 * assistant. That list may be empty, since a single token need not yield any text.
 */
function isReply(answer: unknown): boolean {
  if (!isRecord(answer)) return false;
  const { choices, content, role } = answer;
  return (Array.isArray(choices) && choices.some(isRecord)) || (Array.isArray(content) && role === "assistant");
}

export function testWebRelay(service: ProviderService, relay: Relay): Promise<ConnectionTestResult> {
  return relayHealthCheck(relay, { fetchImpl: service.testFetchImpl });
}

export function classifyConnectionTestError(error: unknown, apiKey: string): string {
  if (!(error instanceof Error)) return "network";
  // AbortSignal.timeout fails with a "TimeoutError", which the pattern finds in the name; other
  // errors may speak of a timeout only in their message. This comes before the general text, so
  // that the form gets one fixed word for it.
  if (error.name === "AbortError" || /timeout/i.test(`${error.name} ${error.message}`)) return "timeout";
  return textStart(failureMessage(error, apiKey).trim(), longestError) || "network";
}
