/*
 * Works out which context window and compaction percentage hold for a model, and turns them into
 * display text. `effectiveLimit` fills the gaps of a stored limit with defaults, and `customLimit`
 * goes the other way, reducing chosen values to what has to be stored.
 */
import type { ModelContextLimit } from "../../../../shared/preferences/model-context-limits.ts";
import { t } from "./texts.ts";

export type ContextLimits = Record<string, ModelContextLimit>;

export interface LimitedModel {
  id: string;
  displayName: string;
  /** What the catalog declares. */
  contextWindow?: number;
}

export const DEFAULT_CONTEXT_WINDOW = 272_000;
export const DEFAULT_AUTO_COMPACT_PERCENT = 90;
const WINDOW_PRESETS = [32_000, 64_000, 128_000, 200_000, 272_000, 1_000_000];

export const defaultContextWindow = (model: LimitedModel): number => model.contextWindow ?? DEFAULT_CONTEXT_WINDOW;

/**
 * The set drops the model's own window when it equals a preset.
 */
export const offeredWindows = (model: LimitedModel): number[] =>
  [...new Set([...WINDOW_PRESETS, defaultContextWindow(model)])].sort((one, other) => one - other);

export function effectiveLimit(
  model: LimitedModel,
  limit: ModelContextLimit = {},
): { window: number; percent: number } {
  return {
    window: limit.contextWindow ?? defaultContextWindow(model),
    percent: limit.autoCompactPercent ?? DEFAULT_AUTO_COMPACT_PERCENT,
  };
}

/** Only what differs from the model's defaults; null when nothing does. */
export function customLimit(model: LimitedModel, window: number, percent: number): ModelContextLimit | null {
  // Spreading `false` adds no key. For a declared window of 200,000, choosing 200,000 at 80% gives
  // only `autoCompactPercent: 80`; at 90% nothing is left and the result is null.
  const limit = {
    ...(window !== defaultContextWindow(model) && { contextWindow: window }),
    ...(percent !== DEFAULT_AUTO_COMPACT_PERCENT && { autoCompactPercent: percent }),
  };
  return Object.keys(limit).length > 0 ? limit : null;
}

export function formatTokenCount(tokens: number): string {
  // 1,000,000 becomes "1M", 1,500,000 becomes "1500K" and 1,234 stays "1,234".
  if (tokens >= 1_000_000 && tokens % 1_000_000 === 0) return `${tokens / 1_000_000}M`;
  return tokens % 1_000 === 0 ? `${tokens / 1_000}K` : tokens.toLocaleString("en-US");
}

export const compactionHint = (window: number, percent: number): string =>
  t("hint", { tokens: Math.floor((window * percent) / 100).toLocaleString("en-US") });
