import type { ContextBudgetSnapshot } from "../../../shared/context/context-budget.ts";
import { isCount } from "../../../shared/rules.ts";

/** How full a context may get before it is compacted, unless the user chose otherwise for the model. */
export const AUTO_COMPACT_RATIO = 0.9;
const nearLimitPercent = 75;

export interface ContextBudgetInput {
  /** In tokens, like all counts here. */
  contextWindow?: number;
  /** Counted by the provider for the last request. */
  providerUsageTokens?: number;
  /** Counted before a request. */
  countTokens?: number;
  estimatedTokens?: number;
  compactionState?: "paused" | "compacting";
  autoCompactRatio?: number;
}

/** An estimate is enough to warn and to compact, but only a real count is shown as a number. */
export function buildContextBudgetSnapshot(input: ContextBudgetInput): ContextBudgetSnapshot {
  const { compactionState, autoCompactRatio = AUTO_COMPACT_RATIO } = input;
  const window = input.contextWindow && isCount(input.contextWindow) ? input.contextWindow : null;
  const provided = isCount(input.providerUsageTokens) ? input.providerUsageTokens : null;
  const counted = isCount(input.countTokens) ? input.countTokens : null;
  const measured = provided ?? counted;
  const tokens = measured ?? Math.max(0, input.estimatedTokens || 0);

  const usedTokens = window !== null && measured !== null ? Math.min(window, measured) : null;
  const usedPercent = window !== null && usedTokens !== null ? percentOf(usedTokens, window) : null;
  const isNearLimit = window !== null && percentOf(tokens, window) > nearLimitPercent;
  return {
    status: compactionState ?? (window === null ? "unknown" : isNearLimit ? "near_limit" : "healthy"),
    source:
      provided !== null
        ? "provider_usage"
        : counted !== null
          ? "count_tokens"
          : window !== null
            ? "estimate"
            : "unknown",
    usedTokens,
    totalTokens: usedTokens === null ? null : window,
    usedPercent,
    remainingPercent: usedPercent === null ? null : 100 - usedPercent,
    shouldCompact: window !== null && tokens >= Math.floor(window * autoCompactRatio),
  };
}

function percentOf(tokens: number, window: number): number {
  return Math.min(100, Math.round((tokens / window) * 100));
}
