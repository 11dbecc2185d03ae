/** How full a session's context is; the numbers are null until a provider reported them. */
export interface ContextBudgetSnapshot {
  status: "healthy" | "near_limit" | "compacting" | "paused" | "unknown";
  source: "provider_usage" | "count_tokens" | "estimate" | "unknown";
  usedTokens: number | null;
  totalTokens: number | null;
  usedPercent: number | null;
  remainingPercent: number | null;
  shouldCompact: boolean;
}
