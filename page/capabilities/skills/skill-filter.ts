/*
 * Narrows the skill catalog by scope and by a text search, which must both match for a skill to
 * stay.
 */
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";

export const scopeFilters = ["all", "system", "workspace", "personal"] as const;
export type ScopeFilter = (typeof scopeFilters)[number];

export const isInScope = (skill: SkillRegistryEntry, scope: ScopeFilter): boolean =>
  scope === "all" || skill.scope === scope;

/** Searches only what a user reads of a skill: not its id or its command. */
export function filterSkillCatalog(
  skills: readonly SkillRegistryEntry[],
  scope: ScopeFilter,
  query: string,
): SkillRegistryEntry[] {
  // A blank query becomes an empty string, which every text includes, so the whole scope is
  // returned.
  const wanted = query.trim().toLowerCase();
  return skills.filter((skill) => {
    const { name, summary, description, tags, triggerHints, outputs } = skill;
    // The query must occur as one run of characters, so "pdf report" does not find "report pdf".
    const text = [name, summary, description, ...tags, ...triggerHints, ...outputs].filter(Boolean).join(" ");
    return isInScope(skill, scope) && text.toLowerCase().includes(wanted);
  });
}
