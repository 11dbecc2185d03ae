import { readCappedBody } from "../../core/http/read-body.ts";
import { VelmoraAccessError } from "./account-errors.ts";

/** The most that a whole model list and a usage answer take. */
export const MODEL_BYTES = 16 * 1024 * 1024;
export const USAGE_BYTES = 256 * 1024;

export interface GatewayRequestOptions {
  fetchImpl?: typeof fetch;
  /** For one request with the reading of its body. */
  timeoutMs?: number;
}

export interface GatewayAnswer {
  response: Response;
  /** Aborted when the time is over; reading the body has to heed it. */
  deadline: AbortSignal;
}

/** Starts an authorised GET. It never follows a redirect, which could carry the key elsewhere. */
export async function openGatewayRequest(
  url: string,
  key: string,
  { fetchImpl = fetch, timeoutMs = 15_000 }: GatewayRequestOptions,
): Promise<GatewayAnswer> {
  const deadline = AbortSignal.timeout(timeoutMs);
  const headers = { accept: "application/json", authorization: `Bearer ${key}` };
  return { response: await fetchImpl(url, { headers, redirect: "error", signal: deadline }), deadline };
}

/** The parsed body of an answer that may have at most `limit` bytes. */
export async function boundedJson(response: Response, limit: number, signal: AbortSignal): Promise<unknown> {
  const bytes = await readCappedBody(response, limit, signal);
  if (!bytes) throw new VelmoraAccessError("catalog_invalid");
  try {
    return JSON.parse(new TextDecoder().decode(bytes));
  } catch {
    throw new VelmoraAccessError("catalog_invalid");
  }
}
