// A library as large as a public one, made by varying the shipped cases. The same count always gives the same cases.

import { promptCorvantaSeededRandom } from "../../page/features/prompt-studio/library/model/seeded-order.ts";
import { promptLibraryTaxonomyOptions } from "../../page/features/prompt-studio/library/model/taxonomy.ts";
import type { PromptLibraryCase } from "../../shared/media/library.ts";

/**
 * Each inner list is taken whole as one case's recommendedModels. The video lists spell some names
 * in two ways, such as "MiniMax H3" and "MiniMax-H3", and the cases carry them as they stand.
 */
const MODELS: Record<PromptLibraryCase["category"], string[][]> = {
  image: [["GPT Image 2"], ["Nano Banana Pro", "GPT Image 1.5"], ["Nano Banana 2"], ["GPT Image 2", "Seedream 5"]],
  video: [["Seedance 2.5"], ["Seedance 2.0", "MiniMax H3"], ["seedance"], ["MiniMax-H3"]],
};
/**
 * A fixed day, not the clock, so that the dates don't depend on when this runs.
 */
const NEWEST = Date.parse("2026-12-01T00:00:00Z");
const DAY_MS = 86_400_000;

export function generateCases(shipped: readonly PromptLibraryCase[], count: number): PromptLibraryCase[] {
  // One stream serves all the draws below, so adding, removing or moving a draw changes what the
  // later ones give.
  const random = promptCorvantaSeededRandom(count);
  const below = (limit: number) => Math.floor(random() * limit);
  const oneOf = <Item>(items: readonly Item[]) => items[below(items.length)]!;
  return Array.from({ length: count }, (_, number) => {
    // Shipped cases are taken in turn: with 30 of them, number 31 varies the one at index 1. The
    // number at the end keeps the slugs apart.
    const original = shipped[number % shipped.length]!;
    const { category } = original;
    const value = (dimension: "useCases" | "styles" | "subjects") =>
      oneOf(promptLibraryTaxonomyOptions(category, dimension)).value;
    // The fourth power makes high heat rare: a draw of 0.5 gives 625, and 0.9 gives 6561.
    const heat = Math.round(random() ** 4 * 10_000);
    return {
      ...original,
      slug: `${original.slug}-${number}`,
      title: `${original.title} ${number}`,
      english: original.english && { ...original.english, title: `${original.english.title} ${number}` },
      sourceHeatScore: heat,
      sourceInteractionCount: heat + below(500),
      sourcePublishedAt: new Date(NEWEST - below(900) * DAY_MS).toISOString(),
      recommendedModels: oneOf(MODELS[category]),
      taxonomy: { useCases: [value("useCases")], styles: [value("styles")], subjects: [value("subjects")] },
      // One in a hundred tells how to work, and isn't shown.
      tags: below(100) === 0 ? ["workflow-method"] : [],
    };
  });
}
