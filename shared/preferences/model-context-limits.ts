import { isRecord } from "../rules.ts";

/** A user's own limits for a model, in place of those of its route. */
export interface ModelContextLimit {
  /** In tokens. */
  contextWindow?: number;
  /** How full the context may get before it is compacted. */
  autoCompactPercent?: number;
}

export const MODEL_CONTEXT_WINDOW_RANGE = { least: 8_000, most: 4_000_000 } as const;
export const AUTO_COMPACT_PERCENT_RANGE = { least: 50, most: 95 } as const;

/** The valid members of a limit, or null when there is none. */
export function normalizeModelContextLimit(value: unknown): ModelContextLimit | null {
  if (!isRecord(value)) return null;
  const limit: ModelContextLimit = {};
  if (isWholeWithin(value.contextWindow, MODEL_CONTEXT_WINDOW_RANGE)) limit.contextWindow = value.contextWindow;
  if (isWholeWithin(value.autoCompactPercent, AUTO_COMPACT_PERCENT_RANGE)) {
    limit.autoCompactPercent = value.autoCompactPercent;
  }
  return Object.keys(limit).length > 0 ? limit : null;
}

/** The valid entries under their trimmed model ids; the member is left out when none remains. */
export function normalizedModelContextLimits(value: unknown): {
  modelContextLimits?: Record<string, ModelContextLimit>;
} {
  if (!isRecord(value)) return {};
  const entries = Object.entries(value).flatMap(([id, entry]) => {
    const limit = normalizeModelContextLimit(entry);
    return id.trim() && limit ? [[id.trim(), limit] as const] : [];
  });
  return entries.length > 0 ? { modelContextLimits: Object.fromEntries(entries) } : {};
}

function isWholeWithin(value: unknown, range: { least: number; most: number }): value is number {
  return Number.isSafeInteger(value) && (value as number) >= range.least && (value as number) <= range.most;
}
