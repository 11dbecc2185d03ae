// How requests travel to the operator relay and how its answers are read.
import type { ConnectionTestResult } from "../../../shared/providers/connection-test-result.ts";
import type { WebToolSettings } from "../../../shared/providers/provider-settings.ts";
import { isRecord } from "../../../shared/rules.ts";
import type { WalletCredentials } from "../../velmora/stores/wallet-store.ts";
import { fetchWithKey } from "../transport/http/keyed-fetch.ts";
import {
  type RelayFailureReport,
  RelayUnavailableError,
  readRelayFailure,
  relayRequestFailureCategory,
} from "./relay-errors.ts";

/** Where the relay is; the settings of the web tools tell it. */
export type Relay = Pick<WebToolSettings, "relayBaseUrl" | "relayToken">;

export interface RelayOptions {
  timeoutMs?: number;
  /** Used in place of `fetch`, such as one that also ends with the caller's work. */
  fetchImpl?: typeof fetch;
}

/** A credit that was reserved for one image. */
export interface ReservedCredit {
  wallet: WalletCredentials;
  batchId: string;
  itemId: string;
}

interface RelayRequest extends RelayOptions {
  /** Begins the message of every failure. */
  label: string;
  headers?: Record<string, string>;
}

/** The categories of a request that was given up. */
const endedEarly = new Set(["timeout", "aborted"]);

export function relayHeaders({ relayToken }: Relay): Record<string, string> {
  return relayToken ? { authorization: `Bearer ${relayToken}` } : {};
}

/** Tells whose credits a request is about, and which reserved one it uses. */
export function buildPromptWalletHeaders(
  { walletId, walletSecret }: WalletCredentials,
  credit?: Pick<ReservedCredit, "batchId" | "itemId">,
): Record<string, string> {
  return {
    "x-prompt-wallet-id": walletId,
    "x-prompt-wallet-secret": walletSecret,
    ...(credit && { "x-prompt-credit-batch-id": credit.batchId, "x-prompt-credit-item-id": credit.itemId }),
  };
}

/** Any answer counts; that there is none is the only failure here. */
export async function post(
  relay: Relay,
  path: string,
  body: string | FormData,
  { label, headers, timeoutMs = 20_000, fetchImpl = fetch }: RelayRequest,
): Promise<Response> {
  try {
    const request = {
      method: "POST",
      headers: { ...relayHeaders(relay), ...headers },
      body,
      signal: AbortSignal.timeout(timeoutMs),
    };
    return await fetchWithKey(relayBase(relay) + path, request, fetchImpl);
  } catch (error) {
    throw unavailable(label, relayRequestFailureCategory(error));
  }
}

/** Returns the record that the relay sent. */
export async function postJson(
  relay: Relay,
  path: string,
  body: object,
  request: RelayRequest,
): Promise<Record<string, unknown>> {
  const { label } = request;
  const headers = { ...request.headers, "content-type": "application/json" };
  const response = await post(relay, path, JSON.stringify(body), { ...request, headers });
  if (!response.ok) {
    const report = await readRelayFailure(response);
    const { upstreamStatus, failureKind } = report;
    const origin = [
      ...(upstreamStatus === undefined ? [] : [`upstream ${upstreamStatus}`]),
      ...(failureKind ? [`kind ${failureKind}`] : []),
    ];
    const suffix = origin.length > 0 ? ` (${origin.join(", ")})` : "";
    throw unavailable(label, `HTTP ${response.status}${suffix}`, report);
  }
  const answer: unknown = await response.json().catch((error) => {
    const category = relayRequestFailureCategory(error);
    throw unavailable(label, endedEarly.has(category) ? category : "malformed JSON response");
  });
  return recordOf(answer, label);
}

export function recordOf(answer: unknown, label: string): Record<string, unknown> {
  if (!isRecord(answer)) throw unavailable(label, "missing response body");
  return answer;
}

export function unavailable(label: string, reason: string, report?: RelayFailureReport): RelayUnavailableError {
  return new RelayUnavailableError(`${label}: ${reason}`, report);
}

/** Needs no token, so none is sent to an address that may be mistyped. */
export async function relayHealthCheck(
  relay: Relay,
  { timeoutMs = 10_000, fetchImpl = fetch }: RelayOptions = {},
): Promise<ConnectionTestResult> {
  const base = relayBase(relay);
  if (!base) return { ok: false, latencyMs: 0, error: "network" };
  const startedAt = performance.now();
  const latencyMs = () => Math.round(performance.now() - startedAt);
  try {
    const { status, body } = await fetchImpl(`${base}/health`, { signal: AbortSignal.timeout(timeoutMs) });
    const result = { ok: status < 400, statusCode: status, latencyMs: latencyMs() };
    body?.cancel().catch(() => {});
    return result;
  } catch (error) {
    const isTimeout = endedEarly.has(relayRequestFailureCategory(error));
    return { ok: false, latencyMs: latencyMs(), error: isTimeout ? "timeout" : "network" };
  }
}

export function relayBase({ relayBaseUrl }: Relay): string {
  return relayBaseUrl.trim().replace(/\/+$/, "");
}
