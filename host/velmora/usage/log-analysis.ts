/*
 * Sorts the gateway's log entries into hourly buckets and sums them up. readEntry turns raw values
 * into entries, addEntry adds those within the window to their hour and model, and priceHour sets
 * amounts once the sums are final. The buckets from lastHours are changed in place, and the totals
 * of the window are sums over them.
 */
import type { HourlyUsage, UsageWindow } from "../../../shared/account/usage.ts";
import { lastHours } from "../../../shared/account/usage.ts";
import { isNonBlank, isRecord } from "../../../shared/rules.ts";
import { numberValue, quotaAmount } from "./values.ts";

const hour = 3_600_000;
/** The gateway never returns more entries than this. */
const mostEntries = 1_000;
/**
 * Entries of another type count as requests, but not as successful ones.
 */
const consumption = 2;

export interface LogAnalysis extends UsageWindow {
  /** Of all readable entries, older ones included. */
  totalTokens: number;
}

/** Null for an answer without a list of entries. */
export function parseLogs(answer: unknown, quotaPerUnit: number | null, now: string): LogAnalysis | null {
  return isRecord(answer) && Array.isArray(answer.data) ? analyseLogs(answer.data, quotaPerUnit, now) : null;
}

export function analyseLogs(log: readonly unknown[], quotaPerUnit: number | null, now: string): LogAnalysis {
  const buckets = lastHours(now);
  const start = Date.parse(buckets[0]?.startedAt ?? now);
  // Drops unreadable entries, so one bad entry doesn't spoil the rest.
  const entries = log.flatMap((entry) => readEntry(entry) ?? []);
  let oldest = Number.POSITIVE_INFINITY;
  for (const entry of entries) {
    // One millisecond before the start gives index -1, 24 hours after it gives 24; neither has a
    // bucket. 90 minutes after it gives 1.
    const bucket = buckets[Math.floor((entry.at - start) / hour)];
    if (!bucket) continue;
    oldest = Math.min(oldest, entry.at);
    addEntry(bucket, entry);
  }
  for (const bucket of buckets) priceHour(bucket, quotaPerUnit);

  const total = (member: "requests" | "successfulRequests" | "quota" | "tokens") =>
    buckets.reduce((sum, bucket) => sum + bucket[member], 0);
  // A full answer may lack older entries. If its oldest entry in the window lies after the start,
  // the hours before that may be incomplete: 1,000 entries from one hour in are partial. The
  // length of `log` counts, not that of `entries`, as unreadable ones fill the answer too.
  const isCutOff = log.length === mostEntries && oldest > start && oldest < Number.POSITIVE_INFINITY;
  return {
    requestCount: total("requests"),
    successfulRequestCount: total("successfulRequests"),
    consumedAmount: quotaAmount(total("quota"), quotaPerUnit),
    consumedQuota: total("quota"),
    consumedTokens: total("tokens"),
    windowStartedAt: new Date(start).toISOString(),
    windowEndedAt: new Date(start + 24 * hour).toISOString(),
    coverage: isCutOff ? "partial" : "complete",
    hourlyBuckets: buckets,
    totalTokens: entries.reduce((sum, { tokens }) => sum + tokens, 0),
  };
}

interface LogEntry {
  at: number;
  modelId: string;
  quota: number;
  tokens: number;
  isSuccess: boolean;
}

function readEntry(value: unknown): LogEntry | null {
  if (!isRecord(value) || typeof value.model_name !== "string") return null;
  const at = logTimestamp(value.created_at);
  const quota = numberValue(value.quota);
  const prompt = numberValue(value.prompt_tokens);
  const completion = numberValue(value.completion_tokens);
  if (at === null || quota === null || prompt === null || completion === null) return null;
  // Number also accepts the type as text.
  const isSuccess = Number(value.type) === consumption;
  return { at, modelId: value.model_name, quota, tokens: prompt + completion, isSuccess };
}

/** In milliseconds. The gateway writes seconds, milliseconds or a date, as a number or as text. */
export function logTimestamp(value: unknown): number | null {
  let time = numberValue(value);
  // Blank text is left out, as Number would make it 0. Digits are tried before a date.
  if (isNonBlank(value)) time = numberValue(Number(value)) ?? numberValue(Date.parse(value));
  if (time === null) return null;
  // Smaller numbers are seconds: 1,767,225,600 becomes 1,767,225,600,000, which itself would stay
  // as it is.
  return time < 10_000_000_000 ? time * 1_000 : time;
}

function addEntry(bucket: HourlyUsage, { modelId, quota, tokens, isSuccess }: LogEntry): void {
  let model = bucket.models.find((known) => known.modelId === modelId);
  if (!model) {
    model = { modelId, amount: null, quota: 0, tokens: 0, requests: 0 };
    bucket.models.push(model);
  }
  // Both get the same values added, so an hour's models add up to the hour.
  for (const sum of [bucket, model]) {
    sum.quota += quota;
    sum.tokens += tokens;
    sum.requests += 1;
  }
  if (isSuccess) bucket.successfulRequests += 1;
}

function priceHour(bucket: HourlyUsage, quotaPerUnit: number | null): void {
  for (const sum of [bucket, ...bucket.models]) sum.amount = quotaAmount(sum.quota, quotaPerUnit);
  // One ratio prices them all, so the largest quota is also the largest amount.
  bucket.models.sort((left, right) => right.quota - left.quota);
}
