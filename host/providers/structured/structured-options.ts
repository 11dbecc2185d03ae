/*
 * Defines what a caller may ask of a structured request, along with the defaults and ceilings for
 * it. The check runs over the options as given, throws invalid_options at the first bad one and
 * fills in nothing. Options left out pass, because their defaults are applied where the request is
 * made.
 */
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import { StructuredProviderError } from "../provider-errors.ts";
import type { TokenUsage } from "../transport/token-usage.ts";

export const STRUCTURED_TIMEOUT_MAX_MS = 600_000;
/**
 * Both the default and the ceiling: a caller can only lower it.
 */
export const STRUCTURED_RESPONSE_MAX_BYTES = 1024 * 1024;
export const STRUCTURED_MAX_TOKENS = 4_096;
export const STRUCTURED_MAX_TOKENS_LIMIT = 32_768;
export const STRUCTURED_RETRY_COUNT_MAX = 5;
export const STRUCTURED_RETRY_DELAY_MAX_MS = 60_000;

/** A request for exactly one JSON document. */
export interface StructuredRequestOptions<Value = unknown> {
  /** Gives the value that the caller goes on with, or fails with what is wrong about the document. */
  validate(value: unknown): Value;
  /** For each attempt. */
  timeoutMs?: number;
  maxResponseBytes?: number;
  /** Of the answer. */
  maxTokens?: number;
  /** A request that is estimated to cost more is not sent. */
  maxInputTokens?: number;
  /**
   * One wait for each retry, in order, so the length sets how many retries the list provides for.
   */
  retryDelaysMs?: readonly number[];
  /**
   * Spans all attempts and the waits between them, unlike timeoutMs.
   */
  abortSignal?: AbortSignal;
  frozenRoute?: FrozenProviderRoute | null;
  /**
   * Called before the text is read out of the answer. If it throws, the request fails with
   * usage_reporting_failed.
   */
  onUsage?(usage: TokenUsage): void;
}

export function validateStructuredOptions(options: StructuredRequestOptions): void {
  const { timeoutMs, maxResponseBytes, maxTokens, maxInputTokens, retryDelaysMs } = options;
  requireWithin("timeoutMs", timeoutMs, STRUCTURED_TIMEOUT_MAX_MS);
  requireWithin("maxResponseBytes", maxResponseBytes, STRUCTURED_RESPONSE_MAX_BYTES);
  requireWithin("maxTokens", maxTokens, STRUCTURED_MAX_TOKENS_LIMIT);
  // Has no ceiling of its own, hence the separate message.
  if (maxInputTokens !== undefined && !isWithin(maxInputTokens, Number.MAX_SAFE_INTEGER)) {
    throw invalidOptions("maxInputTokens must be a positive safe integer.");
  }
  if (retryDelaysMs === undefined) return;
  // An empty list is valid.
  if (!Array.isArray(retryDelaysMs) || retryDelaysMs.length > STRUCTURED_RETRY_COUNT_MAX) {
    throw invalidOptions(`retryDelaysMs must contain at most ${STRUCTURED_RETRY_COUNT_MAX} delays.`);
  }
  // Each wait must be at least 1 ms; 0 is refused.
  for (const delay of retryDelaysMs) requireWithin("retryDelaysMs entry", delay, STRUCTURED_RETRY_DELAY_MAX_MS);
}

function requireWithin(name: string, value: number | undefined, most: number): void {
  if (value === undefined || isWithin(value, most)) return;
  throw invalidOptions(`${name} must be a positive safe integer no greater than ${most}.`);
}

/**
 * isSafeInteger also turns away NaN, Infinity and fractions such as 1.5.
 */
function isWithin(value: number, most: number): boolean {
  return Number.isSafeInteger(value) && value > 0 && value <= most;
}

function invalidOptions(message: string): StructuredProviderError {
  return new StructuredProviderError("invalid_options", message);
}
