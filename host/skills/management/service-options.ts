import { resolve } from "node:path";
import type { SkillFrozenInstall, SkillInstallScope } from "../../../shared/skills/skill-install.ts";
import type { SkillRuntimeRequirement } from "../../../shared/skills/skill-package.ts";
import type { SkillRegistry } from "../../../shared/skills/skill-registry.ts";
import { findSkill, mergeSkill, withSkill } from "../registry/skill-entries.ts";

export interface SkillTarget {
  scope: SkillInstallScope;
  root: string;
}

/** The proof that the user consented to these plans: in the host's dialog, or by approving a task's request. */
export type SkillInstallAuthority = { previews: SkillFrozenInstall[] } & (
  | { kind: "ui-confirmation"; confirmationId: string }
  | {
      kind: "task-approval";
      approvalId: string;
      sessionId: string;
      operationId: string;
      submissionId: string;
      turnMessageId: string;
    }
);

export interface SkillRemovalAuthority {
  kind: "ui-removal";
  confirmationId: string;
  skillId: string;
  targetPath: string;
  digest: string;
}

/** What the management service needs of the host. */
export interface SkillServiceOptions {
  /** The skill roots that may be changed. */
  roots(): string[];
  /** Composes the registry anew from the disk. */
  refresh(): SkillRegistry;
  registry(): SkillRegistry;
  persist(registry: SkillRegistry): Promise<void>;
  /** Whether the host really granted the authority. */
  validateAuthority(authority: SkillInstallAuthority, preview: SkillFrozenInstall): boolean;
  validateRemoval(authority: SkillRemovalAuthority): boolean;
  runtimeReady?(requirements: SkillRuntimeRequirement[]): Promise<boolean>;
}

export function isTrustedRoot(options: SkillServiceOptions, root: string): boolean {
  return options.roots().some((trusted) => resolve(trusted) === resolve(root));
}

/** The registry as it is on disk now, with the choices that the user had made for the skill in `before`. */
export function refreshWithChoices(
  options: SkillServiceOptions,
  before: SkillRegistry,
  skillId: string,
): SkillRegistry {
  return withSkill(options.refresh(), skillId, (skill) => mergeSkill(skill, findSkill(before, skillId)));
}

export function restoreSkillOverlay(options: SkillServiceOptions, before: SkillRegistry, skillId: string) {
  return options.persist(refreshWithChoices(options, before, skillId));
}
