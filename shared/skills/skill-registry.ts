import type { SkillPackageIdentity, SkillRuntimeRequirement } from "./skill-package.ts";

/** A skill as the host lists it for the page and the model. */
export interface SkillRegistryEntry {
  id: string;
  name: string;
  /** One line. */
  summary: string;
  description: string;
  scope: "system" | "workspace" | "personal";
  /** "skill" has a SKILL.md; "tool" is a workspace's tool file. */
  kind: "tool" | "memory" | "skill" | "runtime";
  status: "enabled" | "disabled" | "draft";
  /** A badge of at most three characters. */
  iconKey: string;
  sourceLabel: string;
  tags: string[];
  triggerHints: string[];
  outputs: string[];
  /** The word that calls the skill, usually after "$". */
  commandHint: string | null;
  /** The SKILL.md or the tool file; null for a system skill. */
  sourcePath: string | null;
  skillMarkdown: string | null;
  runnable: boolean;
  removable: boolean;
  /** Only such a skill can be chosen for a prompt. */
  useInConversation: boolean;
  /** Whether the model may pick the skill unasked. Derived: the page sets `implicitInvocationOverride`. */
  allowImplicitInvocation: boolean;
  implicitInvocationOverride?: boolean;
  managedBy: "workspace-file" | "personal-library" | "system";
  lastUsedAt: string | null;
  usageCount: number;
  /** Only a "managed" package was installed by the host and can be updated or removed. */
  management: "system" | "managed" | "external" | "historical";
  packageIdentity?: SkillPackageIdentity;
  runtimeRequirements: SkillRuntimeRequirement[];
}

export interface SkillRegistry {
  skills: SkillRegistryEntry[];
  lastUpdatedAt: string;
}
