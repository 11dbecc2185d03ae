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
