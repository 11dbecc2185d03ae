// Installing a skill takes two steps: the host prepares a plan that the user sees, then applies exactly that plan.
import { z } from "zod";
import { nonEmptyText } from "../schemas.ts";
import { type SkillPackageFile, SkillPackageIdentity, SkillRuntimeRequirement } from "./skill-package.ts";

export const SkillInstallScope = z.enum(["personal", "workspace"]);
export type SkillInstallScope = z.infer<typeof SkillInstallScope>;

export type SkillSourceKind = "directory" | "zip";

/** A folder or archive that the user picked. Only the host knows its path. */
export interface SkillSelection {
  selectionId: string;
  label: string;
}

export interface SkillPreviewRequest {
  source: { kind: "draft"; markdown: string } | { kind: "selection"; selectionId: string };
  scope: SkillInstallScope;
  /** The skill that is being updated. */
  replaceSkillId?: string;
}

/** `requestId` is a UUID of the page's choice; the same id always gets the same answer. */
export interface SkillApplyRequest {
  planId: string;
  requestId: string;
}

export interface SkillRemoveRequest {
  skillId: string;
  requestId: string;
}

/** What a consent covers of a plan. */
export const SkillFrozenInstall = z.strictObject({
  planId: nonEmptyText,
  identity: SkillPackageIdentity,
  scope: SkillInstallScope,
  targetRoot: nonEmptyText,
  targetPath: nonEmptyText,
  operation: z.enum(["install", "update"]),
  needsEnable: z.boolean(),
  runtimeRequirements: z.array(SkillRuntimeRequirement),
});
export type SkillFrozenInstall = z.infer<typeof SkillFrozenInstall>;

export interface SkillInstallPreview extends SkillFrozenInstall {
  expiresAt: string;
  skillId: string;
  name: string;
  description: string;
  fileCount: number;
  totalBytes: number;
  files: SkillPackageFile[];
  warnings: string[];
  /** Texts for the user. A plan with any can't be applied. */
  conflicts: string[];
}

export const isSkillFrozenInstall = (value: unknown): value is SkillFrozenInstall =>
  SkillFrozenInstall.safeParse(value).success;

export function freezeSkillPreview(preview: SkillFrozenInstall): SkillFrozenInstall {
  const { planId, identity, scope, targetRoot, targetPath, operation, needsEnable, runtimeRequirements } = preview;
  const frozen = { planId, identity, scope, targetRoot, targetPath, operation, needsEnable, runtimeRequirements };
  return structuredClone(frozen);
}

/** Equal for two copies of one plan, in whatever order they list their requirements and modules. */
export function canonicalSkillFrozenInstall(plan: SkillFrozenInstall): string {
  const { packageId, version, digest } = plan.identity;
  const runtimeRequirements = plan.runtimeRequirements
    .map(({ kind, modules }) => JSON.stringify({ kind, modules: [...new Set(modules)].sort() }))
    .sort()
    .map((text) => JSON.parse(text));
  return JSON.stringify({ ...freezeSkillPreview(plan), identity: { packageId, version, digest }, runtimeRequirements });
}

export function isSameFrozenInstall(left: SkillFrozenInstall, right: SkillFrozenInstall): boolean {
  return canonicalSkillFrozenInstall(left) === canonicalSkillFrozenInstall(right);
}
