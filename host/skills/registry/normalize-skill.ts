/*
 * Turns loosely shaped skill entries into complete registry entries. The schema swaps a bad field
 * for its default instead of rejecting the entry, so only a missing or non-text id makes it throw.
 * On top of the parsed fields, normalizeSkill derives the icon key, the management and whether the
 * skill may be invoked implicitly. The registry version filters by id first, so that one bad entry
 * can't fail the whole list.
 */
import { z } from "zod";
import { isNonBlank, isRecord, isText } from "../../../shared/rules.ts";
import { SkillPackageIdentity, SkillRuntimeRequirement } from "../../../shared/skills/skill-package.ts";
import type { SkillRegistry, SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { nowIso } from "../../core/clock.ts";
import { IMPLICIT_SYSTEM_SKILL_IDS } from "./system-skills.ts";

const MAX_LIST_LENGTH = 6;
const EXPERT_PACKAGE_PREFIX = "corvanta.expert.";

/**
 * Blanks go before the cut, so they don't use up any of the six places.
 */
export const shortList = (items: readonly unknown[]): string[] => items.filter(isNonBlank).slice(0, MAX_LIST_LENGTH);

const text = z.string().catch("");
const textOrNull = z.string().nullable().catch(null);
/**
 * Items are parsed as unknown on purpose: a stray number then drops out alone, whereas an array of
 * strings would fail as a whole and be caught as empty.
 */
const list = z.array(z.unknown()).catch([]).transform(shortList);

/** Every field has a default, since entries come from older releases and from the page. */
const StoredSkill = z.object({
  id: z.string(),
  name: text,
  summary: text,
  description: text,
  scope: z.enum(["system", "workspace", "personal"]).catch("system"),
  kind: z.enum(["tool", "memory", "skill", "runtime"]).catch("runtime"),
  status: z.enum(["enabled", "disabled", "draft"]).catch("enabled"),
  iconKey: text,
  sourceLabel: z.string().min(1).catch("Unknown source"),
  tags: list,
  triggerHints: list,
  outputs: list,
  commandHint: textOrNull,
  sourcePath: textOrNull,
  skillMarkdown: textOrNull,
  runnable: z.boolean().catch(false),
  removable: z.boolean().catch(false),
  useInConversation: z.boolean().catch(true),
  implicitInvocationOverride: z.boolean().optional().catch(undefined),
  managedBy: z.enum(["workspace-file", "personal-library", "system"]).catch("system"),
  lastUsedAt: textOrNull,
  usageCount: z.number().catch(0),
  management: z.enum(["system", "managed", "external", "historical"]).catch("historical"),
  packageIdentity: SkillPackageIdentity.optional().catch(undefined),
  runtimeRequirements: z.array(SkillRuntimeRequirement).catch([]),
});

export function normalizeSkill(entry: Partial<SkillRegistryEntry> & { id: string }): SkillRegistryEntry {
  const { implicitInvocationOverride, packageIdentity, ...skill } = StoredSkill.parse(entry);
  // System skills must be on the list to be implicit; others are unless their package id starts
  // with the expert prefix. "corvanta.expert.demo" gives false, and a skill without a package
  // gives true.
  const isImplicitByDefault =
    skill.scope === "system"
      ? IMPLICIT_SYSTEM_SKILL_IDS.has(skill.id)
      : !packageIdentity?.packageId.startsWith(EXPERT_PACKAGE_PREFIX);
  // Spreading the text splits it by code points, so the cut can't halve a surrogate pair; "figma"
  // becomes "FIG". The override is stored only when set, which keeps a user's choice
  // distinguishable from the default on the next pass.
  return {
    ...skill,
    iconKey: [...(skill.iconKey || skill.name || "SK")].slice(0, 3).join("").toUpperCase(),
    management: entry.scope === "system" ? "system" : skill.management,
    allowImplicitInvocation: implicitInvocationOverride ?? isImplicitByDefault,
    ...(implicitInvocationOverride !== undefined && { implicitInvocationOverride }),
    ...(packageIdentity && { packageIdentity }),
  };
}

export function normalizeSkillRegistry(input: unknown): SkillRegistry {
  const { skills, lastUpdatedAt } = isRecord(input) ? input : { skills: [], lastUpdatedAt: null };
  // The optional chaining lets null items through to the test, where they are dropped like entries
  // without a text id.
  const entries = Array.isArray(skills) ? skills.filter((entry) => isText(entry?.id)) : [];
  return { skills: entries.map(normalizeSkill), lastUpdatedAt: isText(lastUpdatedAt) ? lastUpdatedAt : nowIso() };
}
