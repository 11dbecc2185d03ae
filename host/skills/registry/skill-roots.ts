/*
 * Decides where skills lie on disk: personal ones in a given library folder, the others below the
 * workspace's own `.corvanta` folder.
 */
import { homedir } from "node:os";
import { join } from "node:path";
import type { SkillInstallScope } from "../../../shared/skills/skill-install.ts";
import type { SkillTarget } from "../management/service-options.ts";

export const workspaceSkillRoot = (workspacePath: string): string => join(workspacePath, ".corvanta", "skills");
export const workspaceToolFolder = (workspacePath: string): string => join(workspacePath, ".corvanta", "tools");
export const defaultSkillLibraryRoot = (): string => join(homedir(), ".corvanta", "skills");

export function skillTarget(
  { skillLibraryRoot }: { skillLibraryRoot: string },
  scope: SkillInstallScope,
  workspacePath = "",
): SkillTarget {
  if (scope === "personal") return { scope, root: skillLibraryRoot };
  // Joining an empty path would give a relative folder, and the skill would land wherever the
  // process happens to run.
  if (!workspacePath) throw new Error("SKILL_WORKSPACE_REQUIRED");
  return { scope, root: workspaceSkillRoot(workspacePath) };
}
