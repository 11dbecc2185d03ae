/*
 * Looks up, changes and merges the entries of a skill registry. Changes return a new registry and
 * leave the given one as it was, so a caller has to keep the result.
 */
import { dirname, resolve } from "node:path";
import { isConversationSkill } from "../../../shared/skills/skill-lookup.ts";
import type { SkillRegistry, SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { nowIso } from "../../core/clock.ts";
import { normalizeSkill } from "./normalize-skill.ts";

/**
 * A null id equals no entry's id and so gives undefined.
 */
export function findSkill({ skills }: SkillRegistry, skillId: string | null): SkillRegistryEntry | undefined {
  return skills.find(({ id }) => id === skillId);
}

/**
 * An unknown id is no error: the copy then holds the same entries.
 */
export function withSkill(
  registry: SkillRegistry,
  skillId: string,
  change: (skill: SkillRegistryEntry) => SkillRegistryEntry,
): SkillRegistry {
  return { ...registry, skills: registry.skills.map((skill) => (skill.id === skillId ? change(skill) : skill)) };
}

/** The definition that was discovered, with the choices and counters that were stored. */
export function mergeSkill(discovered: SkillRegistryEntry, persisted?: SkillRegistryEntry): SkillRegistryEntry {
  if (!persisted) return discovered;
  // Nothing else stored survives, so stored text can't replace a discovered document. Normalizing
  // again repairs stored values, such as an unknown status.
  const { status, implicitInvocationOverride, usageCount, lastUsedAt } = persisted;
  return normalizeSkill({ ...discovered, status, implicitInvocationOverride, usageCount, lastUsedAt });
}

export function touchSkillUsage(registry: SkillRegistry, skillId: string): SkillRegistry {
  return withSkill(registry, skillId, (skill) => ({
    ...skill,
    usageCount: skill.usageCount + 1,
    lastUsedAt: nowIso(),
  }));
}

/** True for a skill whose instructions the model may read. */
export function isReadableSkill(skill: SkillRegistryEntry): boolean {
  return isConversationSkill(skill) && Boolean(skill.skillMarkdown || skill.sourcePath);
}

/**
 * Null for an entry without a file, as with the system skills.
 */
export function packageFolderOf({ sourcePath }: SkillRegistryEntry): string | null {
  return sourcePath ? dirname(resolve(sourcePath)) : null;
}
