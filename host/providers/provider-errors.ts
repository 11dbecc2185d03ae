import type { Language } from "../../shared/preferences/desktop-preferences.ts";
import { isRecord } from "../../shared/rules.ts";
import { type FailureCode, failureSentence, type TurnFailure } from "../../shared/session/turn-failure.ts";
import { errorMessage } from "../../shared/text/error-message.ts";
import { readTooLongRequest, type TooLongRequest } from "./too-long-request.ts";

export type StructuredProviderErrorCode =
  | "invalid_options"
  | "provider_not_configured"
  | "provider_incomplete"
  | "request_too_large"
  | "provider_aborted"
  | "provider_timeout"
  | "provider_request_failed"
  | "response_too_large"
  | "unexpected_tool_use"
  | "usage_reporting_failed"
  | "response_invalid"
  | "invalid_attachments";

/** How the raw answer looked, for diagnostics. */
export interface StructuredResponseDiagnostics {
  responseShape?: "json" | "fenced_json" | "wrapped_json" | "invalid" | "empty" | "multiple_json";
  responseBytes?: number;
  repairCount?: number;
}

/** Why a request for one JSON document failed; callers tell by `code` and `status` what they can do about it. */
export class StructuredProviderError extends Error {
  override readonly name = "StructuredProviderError";
  readonly code: StructuredProviderErrorCode;
  /** Of an answer that reports a failure. */
  declare readonly status?: number;
  declare readonly responseShape?: StructuredResponseDiagnostics["responseShape"];
  declare readonly responseBytes?: number;
  declare readonly repairCount?: number;

  constructor(
    code: StructuredProviderErrorCode,
    message: string,
    status?: number,
    diagnostics: StructuredResponseDiagnostics = {},
  ) {
    super(message);
    this.code = code;
    if (status !== undefined) this.status = status;
    Object.assign(this, diagnostics);
  }
}

/** The most output tokens that a call may ask for. */
const providerOutputTokenLimit = 131_072;

export function validateProviderRequestOptions({ maxOutputTokens }: { maxOutputTokens?: number }): void {
  if (maxOutputTokens === undefined) return;
  if (Number.isSafeInteger(maxOutputTokens) && maxOutputTokens > 0 && maxOutputTokens <= providerOutputTokenLimit)
    return;
  throw new Error(`maxOutputTokens must be a positive safe integer no greater than ${providerOutputTokenLimit}.`);
}

const imageSubject =
  /image_url|input_image|image[ _-]?(?:input|images?)\b|\b0 image|vision|\bVLM\b|multimodal|多模态|图片|图像/i;
const refusal =
  /not support|unsupported|only supported|unknown variant|invalid content type|does not accept|not allowed|不支持|no endpoints found|at most 0 |not enabled|not an? (?:multimodal|vision|VLM)|missing data required/i;

/** The model takes no images, by the words of its provider. */
export function isImageUnsupportedError(failure: unknown): boolean {
  const message = errorMessage(failure);
  return imageSubject.test(message) && refusal.test(message);
}

/** What a refusal says beside its words. */
interface RefusalFacts {
  status: number;
  retryAfterMs?: number;
  tooLong?: TooLongRequest;
}

/** A model call without a usable answer. The code of its failure says why; the message is for logs. */
export class ModelCallError extends Error {
  readonly failure: TurnFailure;
  declare readonly status?: number;
  declare readonly retryAfterMs?: number;
  declare readonly tooLong?: TooLongRequest;

  constructor(failure: TurnFailure, message: string, facts?: RefusalFacts) {
    super(message);
    this.failure = failure;
    Object.assign(this, facts);
  }
}

/** The server reports its failure in an answer with status 200. */
export function answerFailed(reason: string): ModelCallError {
  return new ModelCallError({ code: codeOfRefusal(reason), reason }, `Provider response failed: ${reason}`);
}

/** Some causes are known only from the server's own words. */
export function codeOfRefusal(words: string, status?: number): FailureCode {
  if (status === 402 || /\binsufficient_(?:\w+_)?quota\b/.test(words)) return "unpaid";
  if (isImageUnsupportedError(words)) return "no_images";
  if (readTooLongRequest(words)) return "too_long";
  if (status === undefined) return "unanswered";
  if (status === 408 || status === 504) return "timed_out";
  if (status === 401) return "key_refused";
  if (status === 429) return "limited";
  return status < 500 ? "refused" : "broken";
}

const connectionFailures: Readonly<Record<string, "unreachable" | "interrupted">> = {
  ECONNREFUSED: "unreachable",
  EAI_AGAIN: "unreachable",
  EHOSTUNREACH: "unreachable",
  ENETUNREACH: "unreachable",
  ENOTFOUND: "unreachable",
  ETIMEDOUT: "unreachable",
  UND_ERR_CONNECT_TIMEOUT: "unreachable",
  ECONNRESET: "interrupted",
  EPIPE: "interrupted",
  UND_ERR_SOCKET: "interrupted",
};

/** The HTTP client names what happened in the cause of its error. */
function causeOf(failure: unknown): Record<string, unknown> | undefined {
  const cause = failure instanceof Error ? failure.cause : undefined;
  return isRecord(cause) ? cause : undefined;
}

export const connectionFailure = (failure: unknown): "unreachable" | "interrupted" | undefined =>
  connectionFailures[String(causeOf(failure)?.code)];

/** Also of a server that speaks no TLS at all. */
const tlsFailure = /CERT|^ERR_(?:SSL|TLS)_|^EPROTO$|LEAF_SIGNATURE|HOSTNAME_MISMATCH/;

export const isUntrusted = (failure: unknown): boolean => tlsFailure.test(String(causeOf(failure)?.code));

export function withoutKey(text: string, apiKey: string): string {
  return apiKey ? text.replaceAll(apiKey, "[redacted]") : text;
}

export function failureOfCall(error: unknown, apiKey = ""): TurnFailure {
  const { code, reason } = error instanceof ModelCallError ? error.failure : otherFailure(error);
  return { code, ...(reason && { reason: withoutKey(reason, apiKey) }) };
}

function otherFailure(error: unknown): TurnFailure {
  if (error instanceof Error && error.name === "TimeoutError") return { code: "timed_out" };
  const cause = causeOf(error);
  // A name with several addresses leaves only the code.
  const reason = String(cause?.message || cause?.code || errorMessage(error));
  return { code: connectionFailure(error) ?? (isUntrusted(error) ? "untrusted" : "timed_out"), reason };
}

/** What the user reads in place of an answer. */
export const buildFallbackContent = (error: unknown, language: Language = "zh-CN"): string =>
  failureSentence(failureOfCall(error), language);
