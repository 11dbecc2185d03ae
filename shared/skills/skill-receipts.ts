// The outcome of an install or removal request. The first one stored under a request id is final.
import { z } from "zod";
import { isRecord } from "../rules.ts";
import { nonEmptyText } from "../schemas.ts";
import { SkillDigest, SkillPackageIdentity, SkillRuntimeRequirement } from "./skill-package.ts";
import type { SkillRegistry } from "./skill-registry.ts";

/** Request and operation ids have the length of a UUID, and are safe as file names. */
export const SkillRequestId = z.string().regex(/^[a-z0-9-]{36}$/i);

export const SkillRegistrySnapshot = z.custom<SkillRegistry>((value) => isRecord(value) && Array.isArray(value.skills));

export const SkillLoadEvidence = z.object({
  skillId: nonEmptyText,
  digest: SkillDigest,
  /** Of the skill's markdown as the registry holds it. */
  markdownSha256: SkillDigest,
  loadedAt: nonEmptyText,
});
export type SkillLoadEvidence = z.infer<typeof SkillLoadEvidence>;

export const SkillInstallReceipt = z.object({
  requestId: nonEmptyText,
  operationId: nonEmptyText,
  status: z.enum(["installed", "updated", "unchanged", "failed", "cancelled"]),
  identity: SkillPackageIdentity,
  skillId: nonEmptyText,
  targetPath: nonEmptyText,
  stage: z.custom<string>().optional(),
  /** A code that begins with "SKILL_". */
  error: z.custom<string>().optional(),
  filesVerified: z.boolean(),
  registryVerified: z.boolean(),
  loaded: z.boolean(),
  runtimeRequirements: z.array(SkillRuntimeRequirement),
  loadEvidence: SkillLoadEvidence.nullable(),
  snapshot: SkillRegistrySnapshot,
});
export type SkillInstallReceipt = z.infer<typeof SkillInstallReceipt>;

export const SkillRemoveReceipt = z.object({
  requestId: SkillRequestId,
  operationId: SkillRequestId,
  skillId: nonEmptyText,
  status: z.enum(["removed", "failed", "cancelled"]),
  targetPath: nonEmptyText,
  stage: nonEmptyText,
  error: z.custom<string>().optional(),
  snapshot: SkillRegistrySnapshot,
});
export type SkillRemoveReceipt = z.infer<typeof SkillRemoveReceipt>;

export type SkillReceipt = SkillInstallReceipt | SkillRemoveReceipt;

export const isSkillRequestId = (value: unknown): value is string => SkillRequestId.safeParse(value).success;

export const isSkillInstallReceipt = (value: unknown): value is SkillInstallReceipt =>
  SkillInstallReceipt.safeParse(value).success;

export const isSkillRemoveReceipt = (value: unknown): value is SkillRemoveReceipt =>
  isRecord(value) && !("identity" in value) && SkillRemoveReceipt.safeParse(value).success;
