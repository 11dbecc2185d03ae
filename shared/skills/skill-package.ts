// What identifies a skill package and what it declares.
import { z } from "zod";
import { isNonBlank } from "../rules.ts";
import { count, nonEmptyText } from "../schemas.ts";

/** The name of a skill, and of its folder. */
export const SkillSlug = z
  .string()
  .max(64)
  .regex(/^[a-z0-9]+(?:-[a-z0-9]+)*$/);
export const SkillDigest = z.string().regex(/^sha256:[0-9a-f]{64}$/);
export const SkillFileHash = z.string().regex(/^[0-9a-f]{64}$/);

export const SkillPackageIdentity = z.object({
  packageId: z
    .string()
    .max(128)
    .regex(/^[a-z0-9]+(?:[.-][a-z0-9]+)*$/),
  version: z.string().regex(/^\d+\.\d+\.\d+$/),
  /** Of the sorted file list, so the same files give the same digest whatever their source. */
  digest: SkillDigest,
});
export type SkillPackageIdentity = z.infer<typeof SkillPackageIdentity>;

export const SkillRuntimeRequirement = z.object({
  kind: z.enum(["node", "python"]),
  modules: z.array(z.string().max(128).refine(isNonBlank)),
});
export type SkillRuntimeRequirement = z.infer<typeof SkillRuntimeRequirement>;

export const SkillPackageFile = z.object({ path: nonEmptyText, bytes: count, sha256: SkillFileHash });
export type SkillPackageFile = z.infer<typeof SkillPackageFile>;

export const isSkillSlug = (value: unknown): value is string => SkillSlug.safeParse(value).success;

export const isSkillPackageIdentity = (value: unknown): value is SkillPackageIdentity =>
  SkillPackageIdentity.safeParse(value).success;

export const isSkillRuntimeRequirements = (value: unknown): value is SkillRuntimeRequirement[] =>
  Array.isArray(value) && value.every((item) => SkillRuntimeRequirement.safeParse(item).success);

export function isSamePackage(left: SkillPackageIdentity, right: SkillPackageIdentity): boolean {
  return left.packageId === right.packageId && left.version === right.version && left.digest === right.digest;
}
