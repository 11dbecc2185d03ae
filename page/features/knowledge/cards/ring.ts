// The deck is a ring: past the last card comes the first.

export const normalizeLlmWikiPopularIndex = (index: number, count: number): number =>
  count === 0 ? 0 : ((index % count) + count) % count;

/** Measured the shorter way round and negative to the left; half way round counts to the right. */
export function llmWikiPopularCardDistance(index: number, current: number, count: number): number {
  const ahead = normalizeLlmWikiPopularIndex(index - current, count);
  return ahead > count / 2 ? ahead - count : ahead;
}

/** The indexes at most `reach` places from the current one, each once. */
export function indexesAround(current: number, reach: number, count: number): number[] {
  if (count === 0) return [];
  const steps = Array.from({ length: 2 * reach + 1 }, (_, step) => current - reach + step);
  return [...new Set(steps.map((index) => normalizeLlmWikiPopularIndex(index, count)))];
}
