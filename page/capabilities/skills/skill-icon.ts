/*
 * Gives each skill a catalog mark made of a glyph and a tint. The glyph comes from the skill's id
 * if it is listed, else from words in its text, else it is "sparkles"; the tint is picked by the
 * id alone, so rewording a skill can't change it.
 */
import type { TemplateResult } from "lit-html";
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { catalogMark, pickFor, tints } from "../drawings/mark.ts";

const glyphsById: Readonly<Record<string, string>> = {
  "skill-creator": "wand",
  "skill-installer": "package-import",
  imagegen: "photo",
  "workspace-memory": "brain",
  "verification-agent": "shield-check",
  "recovery-toolkit": "lifebuoy",
  "command-hud": "terminal-2",
  "game-live-demo": "device-gamepad-2",
  "website-cloner": "world-www",
  "task-planner": "list-check",
  "kol-reply-drafter": "message-reply",
  "doc-process": "files",
  "dashboard-builder": "layout-dashboard",
  "code-generator": "code",
  "game-guide-writer": "map-2",
  "doz-ariz": "books",
  "feishu-doc": "file-text",
  "clip-corvanta": "movie",
  "ppt-corvanta": "presentation",
  "wecom-doc": "messages",
};

/**
 * The first match wins, so a skill about "test data" gets the shield and not the dashboard. The
 * words also match inside longer ones: "profile" contains "file".
 */
const glyphsByMeaning: readonly [words: RegExp, glyph: string][] = [
  [/regression|test|verify|validation|qa\b/, "shield-check"],
  [/image|photo|visual|asset/, "photo"],
  [/wiki|knowledge|memory|note/, "brain"],
  [/dashboard|chart|ranking|metric|data/, "layout-dashboard"],
  [/document|pdf|excel|word|ppt|csv|file/, "files"],
  [/game|playable|prototype/, "device-gamepad-2"],
  [/code|script|developer/, "code"],
];

export function skillCatalogIconClass({ id, name, summary, description, tags }: SkillRegistryEntry): string {
  // Lower-cased because the patterns hold only lower-case letters.
  const meaning = [id, name, summary, description, ...tags].join(" ").toLowerCase();
  return `ti ti-${glyphsById[id] ?? glyphsByMeaning.find(([words]) => words.test(meaning))?.[1] ?? "sparkles"}`;
}

export function skillCatalogIcon(skill: SkillRegistryEntry): TemplateResult {
  return catalogMark(skillCatalogIconClass(skill), pickFor(skill.id, "tint", tints));
}
