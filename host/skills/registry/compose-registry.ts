import type { SkillRegistry, SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { nowIso } from "../../core/clock.ts";
import type { ProjectFileReader } from "../../permissions/security/project-files.ts";
import { loadPersonalSkills, loadWorkspaceSkills } from "./discover-skills.ts";
import { normalizeSkill, normalizeSkillRegistry } from "./normalize-skill.ts";
import { mergeSkill } from "./skill-entries.ts";
import { SYSTEM_SKILLS } from "./system-skills.ts";

const systemSkills = SYSTEM_SKILLS.map(normalizeSkill);
const formerIds = new Map([["clip-corvanta", "video-corvanta"]]);

export interface SkillSources {
  /** Null when no folder is open. */
  workspace: { path: string; read: ProjectFileReader } | null;
  skillLibraryRoot: string;
  /** A stored registry or the page's settings, of any shape. Of two entries with one id the later counts. */
  persisted: unknown;
}

/** The system, workspace and personal skills as they are on disk now, with the user's stored choices. */
export function composeSkillRegistry({ workspace, skillLibraryRoot, persisted }: SkillSources): SkillRegistry {
  const stored = new Map(normalizeSkillRegistry(persisted).skills.map((skill) => [skill.id, skill]));
  const discovered = [
    ...systemSkills,
    ...(workspace ? loadWorkspaceSkills(workspace.path, workspace.read) : []),
    ...loadPersonalSkills(skillLibraryRoot),
  ].map((skill) => mergeSkill(skill, stored.get(skill.id) ?? stored.get(formerIds.get(skill.id) ?? skill.id)));

  const historical = [...stored.values()]
    .filter((skill) => isHistorical(skill) && !discovered.some(({ id }) => id === skill.id))
    .map((skill) => ({ ...skill, managedBy: "personal-library", management: "historical", removable: false }) as const);
  return { skills: [...discovered, ...historical], lastUpdatedAt: nowIso() };
}

/** True for a personal skill that exists only in the stored registry. */
export function isHistorical({ scope, sourcePath, management }: SkillRegistryEntry): boolean {
  return scope === "personal" && !sourcePath && management !== "managed";
}
