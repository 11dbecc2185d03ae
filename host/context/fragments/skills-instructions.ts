import { shorten } from "../../core/cut-text.ts";
import { estimateTokenCount } from "../history/token-estimates.ts";

/** A skill that the model may read with `skills_read`, which takes its id. */
export interface SkillCatalogEntry {
  id: string;
  name: string;
  description: string;
}

/** What the entries of all skills may take together before their descriptions are shortened. */
export const CATALOG_BUDGET_TOKENS = 4_000;
const leastDescriptionLength = 40;

export function skillsInstructionsLines(catalog: readonly SkillCatalogEntry[] = []): string[] {
  if (catalog.length === 0) return [];
  return ["Skills for this turn. Read one with skills_read and its id before you follow it.", ...fitCatalog(catalog)];
}

/** One line for each skill. A catalogue that is too long loses the ends of its descriptions, and never a skill. */
export function fitCatalog(catalog: readonly SkillCatalogEntry[]): string[] {
  const entries = catalog.map(catalogEntry);
  if (estimateTokenCount(entries.join("\n")) <= CATALOG_BUDGET_TOKENS) return entries;
  const length = Math.max(leastDescriptionLength, Math.floor((2 * CATALOG_BUDGET_TOKENS) / catalog.length));
  return catalog.map((skill) => catalogEntry({ ...skill, description: shorten(skill.description, length) }));
}

function catalogEntry({ id, name, description }: SkillCatalogEntry): string {
  return `- ${id} (${name}): ${description}`;
}
