// Loose word tests on a prompt. They only steer what is suggested, so a hit inside a word does no harm.
import type { TaskMode } from "../../../shared/agent/execution-outline.ts";
import { words } from "../../../shared/text/words.ts";

const modeSigns: [TaskMode, RegExp][] = [
  ["review", /review|audit/i],
  ["debug", /bug|fix|error/i],
  ["refactor", /refactor|cleanup|restructure/i],
  ["implement", /build|implement|create|develop|add /i],
];

const stopWords = new Set(
  words(`
    the and for with this that from into have will
    need make please about repo project work continue next step
  `),
);

export const deriveTaskMode = (prompt: string): TaskMode =>
  modeSigns.find(([, sign]) => sign.test(prompt))?.[0] ?? "plan";

export const formatModeLabel = (mode: TaskMode): string => mode.charAt(0).toUpperCase() + mode.slice(1);

export function extractKeywords(prompt: string): string[] {
  // A pasted log has millions of words.
  const words =
    prompt
      .slice(0, 20_000)
      .toLowerCase()
      .match(/[a-z0-9_-]{3,}/g) ?? [];
  return words.filter((word) => !stopWords.has(word)).slice(0, 12);
}
