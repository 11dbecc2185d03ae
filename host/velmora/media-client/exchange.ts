// One authorized request to the gateway, under one deadline until its body is read. Nothing is ever retried here.
import { isNonBlank } from "../../../shared/rules.ts";
import { readBlob, readCappedBody } from "../../core/http/read-body.ts";
import { memberAt } from "../media/media-failure.ts";
import { Deadline, declaredLength, type Fetch, isRedirect } from "../media/media-http.ts";
import { jsonBody } from "./json-body.ts";
import { invalidInput, VelmoraMediaError } from "./media-error.ts";
import { parseJsonObject } from "./parse-json.ts";
import { supportInfo } from "./support-info.ts";

/** Holds the largest image in base64. */
const MAX_JSON_BYTES = 48 * 1024 * 1024;
const MAX_ERROR_BYTES = 16_384;

export interface GatewayLine {
  origin: string;
  fetchImpl: Fetch;
  timeoutMs: number;
  imageHost?: string;
}

export interface Exchange {
  response: Response;
  /** To be ended when the body is read or no longer wanted. */
  deadline: Deadline;
  /** The error of a failure while the body is read. */
  failure(code: string): VelmoraMediaError;
}

/** With a body the request is a submission. A form goes as it is, anything else as JSON. */
export async function open(line: GatewayLine, key: string, path: string, body?: object): Promise<Exchange> {
  if (!isNonBlank(key) || key.length > 8_192 || /[\r\n]/.test(key)) throw invalidInput();
  const submitted = body !== undefined;
  const isJson = submitted && !(body instanceof FormData);
  const deadline = new Deadline(line.timeoutMs);
  try {
    const response = await line.fetchImpl(line.origin + path, {
      method: submitted ? "POST" : "GET",
      headers: { Authorization: `Bearer ${key}`, ...(isJson && { "Content-Type": "application/json" }) },
      body: isJson ? await jsonBody(body) : body,
      redirect: "manual",
      signal: deadline.signal,
    });
    const { status: httpStatus, headers } = response;
    const failure = (code: string) =>
      new VelmoraMediaError(code, { submitted, httpStatus, support: supportInfo(null, headers) });
    if (isRedirect(response)) throw failure("redirect_rejected");
    if (!response.ok) throw await refusal(response, submitted, deadline);
    return { response, deadline, failure };
  } catch (error) {
    deadline.end();
    throw error instanceof VelmoraMediaError ? error : new VelmoraMediaError(deadline.failureCode, { submitted });
  }
}

async function refusal(response: Response, submitted: boolean, deadline: Deadline): Promise<VelmoraMediaError> {
  // The status tells what happened; a body that can't be read only costs the details.
  const bytes = await readCappedBody(response, MAX_ERROR_BYTES, deadline.signal).catch(() => null);
  const body = bytes && parseJsonObject(bytes);
  return new VelmoraMediaError("http_error", {
    submitted,
    httpStatus: response.status,
    support: supportInfo(body, response.headers),
    upstreamCode: memberAt(body, "error.code") === "model_not_found" ? "model_not_found" : undefined,
  });
}

export function contentLength({ response, failure }: Exchange, maximum: number): number | null {
  const length = declaredLength(response.headers);
  if (length === "invalid") throw failure("invalid_content_length");
  if (length !== null && length > maximum) throw failure("response_too_large");
  return length;
}

export function responseError({ deadline, failure }: Exchange, error: unknown): VelmoraMediaError {
  return error instanceof VelmoraMediaError ? error : failure(deadline.failureCode);
}

/** The whole text of a JSON answer. */
export async function readJsonText(exchange: Exchange): Promise<Blob> {
  const { response, deadline, failure } = exchange;
  try {
    const declared = contentLength(exchange, MAX_JSON_BYTES);
    if (!response.body) throw failure("invalid_json");
    const text = await readBlob(response.body, MAX_JSON_BYTES, deadline.signal);
    if (!text) throw failure("response_too_large");
    if (declared !== null && text.size !== declared) throw failure("truncated_content");
    return text;
  } catch (error) {
    throw responseError(exchange, error);
  } finally {
    deadline.end();
  }
}

export interface JsonAnswer {
  body: Record<string, unknown>;
  headers: Headers;
}

export async function json(line: GatewayLine, key: string, path: string, request?: object): Promise<JsonAnswer> {
  const exchange = await open(line, key, path, request);
  const body = parseJsonObject(await (await readJsonText(exchange)).arrayBuffer());
  if (!body) throw exchange.failure("invalid_json");
  return { body, headers: exchange.response.headers };
}
