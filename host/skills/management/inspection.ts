/*
 * Answers whether a given package can be used from a given target, without changing the package.
 * It finds the registry entry, checks the folder and its manifest on disk, then the enabled state
 * and the runtime, and stops at the first check that fails. The order matters: a package that is
 * both edited and disabled is reported as tampered.
 */
import { dirname, resolve } from "node:path";
import {
  isSamePackage,
  type SkillPackageIdentity,
  type SkillRuntimeRequirement,
} from "../../../shared/skills/skill-package.ts";
import type { SkillLoadEvidence } from "../../../shared/skills/skill-receipts.ts";
import { nowIso } from "../../core/clock.ts";
import { readManifest, type SkillInstallManifest, SkillPackageTamperedError } from "../library/manifest.ts";
import { skillDigest } from "../packages/package-content.ts";
import { assertSkillTree } from "../packages/package-paths.ts";
import { packageFolderOf } from "../registry/skill-entries.ts";
import type { SkillServiceOptions, SkillTarget } from "./service-options.ts";

export interface SkillInspection {
  identity: SkillPackageIdentity;
  skillId: string | null;
  status: "missing" | "tampered" | "disabled" | "unsupported" | "ready";
  runtimeRequirements: SkillRuntimeRequirement[];
  /** Only of a package that is ready. */
  loadEvidence: SkillLoadEvidence | null;
  reason: string | null;
}

/** Whether exactly this package is installed in the target, intact, enabled and runnable. */
export async function inspectPackage(
  options: SkillServiceOptions,
  identity: SkillPackageIdentity,
  { scope, root }: SkillTarget,
): Promise<SkillInspection> {
  // Scope and package id alone could match an entry in another root, so the folder's parent must
  // be the target root too. An entry without a folder gives "." here, which never equals an
  // absolute path.
  const entry = options
    .refresh()
    .skills.filter((skill) => skill.scope === scope && skill.packageIdentity?.packageId === identity.packageId)
    .find((skill) => dirname(packageFolderOf(skill) ?? "") === resolve(root));
  // Builds the answers that stop early. Their requirements come from the registry entry, while a
  // ready package reports those of its verified manifest.
  const verdict = (status: SkillInspection["status"], reason: string | null = null): SkillInspection => ({
    identity,
    skillId: entry?.id ?? null,
    status,
    runtimeRequirements: entry?.runtimeRequirements ?? [],
    loadEvidence: null,
    reason,
  });
  const folder = entry && packageFolderOf(entry);
  if (!folder) return verdict("missing");

  let manifest: SkillInstallManifest;
  try {
    await assertSkillTree(root, folder);
    manifest = await readManifest(folder);
  } catch (error) {
    const file = error instanceof SkillPackageTamperedError ? ` (${error.file})` : "";
    return verdict("tampered", `Installed package failed integrity verification.${file}`);
  }
  if (!isSamePackage(manifest.identity, identity)) return verdict("tampered", "Installed identity differs.");
  if (entry.status !== "enabled") return verdict("disabled");
  const { runtimeRequirements } = manifest;
  // Without a runtime check on offer, only a package with no requirements can run: zero gives
  // true, one gives false. A false from the check itself is kept, since ?? replaces only null and
  // undefined.
  const canRun = (await options.runtimeReady?.(runtimeRequirements)) ?? runtimeRequirements.length === 0;
  if (!canRun) return verdict("unsupported", "Runtime preparation is required.");

  // Hashes the markdown that the registry holds, not the file, so the evidence speaks of what was
  // loaded.
  const markdownSha256 = skillDigest(entry.skillMarkdown ?? "");
  const loadEvidence = { skillId: entry.id, digest: identity.digest, markdownSha256, loadedAt: nowIso() };
  return { ...verdict("ready"), runtimeRequirements, loadEvidence };
}
