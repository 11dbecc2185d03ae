export interface ModelUsage {
  modelId: string;
  amount: number | null;
  quota: number;
  tokens: number;
  requests: number;
}

export interface HourlyUsage {
  startedAt: string;
  amount: number | null;
  quota: number;
  tokens: number;
  requests: number;
  successfulRequests: number;
  models: ModelUsage[];
}

/** Amounts are money, quotas the gateway's own units; null stands for what the gateway doesn't tell. */
export interface UsageBalance {
  displayRemainingQuota: number | null;
  /** Whether the balance shown is that of the key or of the account behind it. */
  displaySource: "token" | "account" | null;
  tokenRemainingQuota: number | null;
  tokenUnlimited: boolean | null;
  accountRemainingQuota: number | null;
  currency: string | null;
  displayRemainingAmount: number | null;
  accountRemainingAmount: number | null;
  totalUsedAmount: number | null;
  totalUsedQuota: number | null;
  totalUsedTokens: number | null;
}

/** The last 24 hours. */
export interface UsageWindow {
  requestCount: number;
  successfulRequestCount: number;
  consumedAmount: number | null;
  consumedQuota: number;
  consumedTokens: number;
  windowStartedAt: string | null;
  windowEndedAt: string | null;
  coverage: "complete" | "partial" | "unavailable";
  /** One for each hour, oldest first. */
  hourlyBuckets: HourlyUsage[];
}

export interface VelmoraUsageSnapshot extends UsageBalance, UsageWindow {
  status: "available" | "unavailable";
  source: "remote" | "none";
  message: string;
  refreshedAt: string | null;
}

/** What stands in place of a balance that the gateway has not told. */
export const unknownBalance: UsageBalance = {
  displayRemainingQuota: null,
  displaySource: null,
  tokenRemainingQuota: null,
  tokenUnlimited: null,
  accountRemainingQuota: null,
  currency: null,
  displayRemainingAmount: null,
  accountRemainingAmount: null,
  totalUsedAmount: null,
  totalUsedQuota: null,
  totalUsedTokens: null,
};

const hour = 3_600_000;

export function emptyHour(startedAt: string): HourlyUsage {
  return { startedAt, amount: null, quota: 0, tokens: 0, requests: 0, successfulRequests: 0, models: [] };
}

/** The 24 whole UTC hours that end with the current one. */
export function lastHours(now: string): HourlyUsage[] {
  const current = Math.floor(Date.parse(now) / hour) * hour;
  return Array.from({ length: 24 }, (_, index) => emptyHour(new Date(current - (23 - index) * hour).toISOString()));
}

/** The snapshot for when there is no usage to show: a day of empty hours. */
export function emptyUsage(message: string, source: VelmoraUsageSnapshot["source"], now: string): VelmoraUsageSnapshot {
  const hourlyBuckets = lastHours(now);
  return {
    status: "unavailable",
    source,
    message,
    refreshedAt: null,
    ...unknownBalance,
    requestCount: 0,
    successfulRequestCount: 0,
    consumedAmount: null,
    consumedQuota: 0,
    consumedTokens: 0,
    windowStartedAt: hourlyBuckets[0]?.startedAt ?? null,
    // The start of the last hour, not its end.
    windowEndedAt: hourlyBuckets.at(-1)?.startedAt ?? null,
    coverage: "unavailable",
    hourlyBuckets,
  };
}
