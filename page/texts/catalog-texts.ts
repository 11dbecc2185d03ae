// Experts, skills and apps in the reader's language. The copies are for showing: never send one back to the host.
import type { PluginEntry } from "../../shared/session/workbench-records.ts";
import type { ExpertCatalogEntry } from "../../shared/skills/expert-catalog.ts";
import type { SkillRegistryEntry } from "../../shared/skills/skill-registry.ts";
import { catalogEnglish } from "./catalog-english.ts";
import { currentLanguage } from "./texts.ts";

export const shownText = (text: string): string => (currentLanguage() === "en-US" && catalogEnglish.get(text)) || text;

export function shownExpert(expert: ExpertCatalogEntry): ExpertCatalogEntry {
  return {
    ...expert,
    name: shownText(expert.name),
    profession: shownText(expert.profession),
    summary: shownText(expert.summary),
    category: shownText(expert.category),
    tags: expert.tags.map(shownText),
    starterPrompts: expert.starterPrompts.map(shownText),
  };
}

/** The user's own skill keeps its name; one that an expert installed has the expert's summary. */
export function shownSkill(skill: SkillRegistryEntry): SkillRegistryEntry {
  const name = skill.scope === "system" ? shownText(skill.name) : skill.name;
  return { ...skill, name, summary: shownText(skill.summary) };
}

export function shownPlugin(plugin: PluginEntry): PluginEntry {
  const { name, description, capabilities } = plugin;
  return {
    ...plugin,
    name: shownText(name),
    description: shownText(description),
    capabilities: capabilities.map(shownText),
  };
}
