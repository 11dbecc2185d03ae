/*
 * Works out what an install would do, for the user to judge before anything is written. The source
 * package is read, compared with whatever is at the target and in the registry, and the result
 * becomes a preview with warnings and conflicts. Conflicts are listed in the preview, not thrown;
 * a root that isn't trusted does throw. The plan also keeps the source and the target's digest,
 * which applyOnce uses to notice changes made since.
 */
import { randomUUID } from "node:crypto";
import { join, resolve } from "node:path";
import { type InstallNotice, installNotice } from "../../../shared/skills/install-notices.ts";
import type { SkillInstallPreview } from "../../../shared/skills/skill-install.ts";
import { isSamePackage } from "../../../shared/skills/skill-package.ts";
import type { SkillRegistry, SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { readInstalledManifest } from "../library/manifest.ts";
import { MARKDOWN_FILE } from "../packages/package-content.ts";
import { exists } from "../packages/package-paths.ts";
import { readSkillPackage, type SkillPackage, type SkillPackageSource } from "../packages/read-package.ts";
import { findSkill } from "../registry/skill-entries.ts";
import { expiryFromNow } from "./expiring-map.ts";
import { isTrustedRoot, type SkillServiceOptions, type SkillTarget } from "./service-options.ts";

export interface SkillInstallPlan {
  preview: SkillInstallPreview;
  source: SkillPackageSource;
  /** Of what was at the target when the plan was made. */
  beforeDigest: string | null;
}

export interface PlanRequest {
  source: SkillPackageSource;
  target: SkillTarget;
  replaceSkillId?: string | null;
  enable: boolean;
}

/** Changes nothing on disk. */
export async function planInstall(options: SkillServiceOptions, request: PlanRequest): Promise<SkillInstallPlan> {
  const { source, target, enable } = request;
  const skillPackage = await readSkillPackage(source);
  const { slug, identity, name, description, files, warnings, runtimeRequirements } = skillPackage;
  const targetRoot = resolve(target.root);
  if (!isTrustedRoot(options, targetRoot)) throw new Error("SKILL_TARGET_ROOT_UNTRUSTED");

  const targetPath = join(targetRoot, slug);
  // Scope "personal" and slug "report" give "personal-skill:report".
  const skillId = `${target.scope}-skill:${slug}`;
  const registry = options.refresh();
  const entry = findSkill(registry, skillId);
  // Either sign is enough. An entry whose folder is gone still occupies the name: it can't be
  // read, so the operation is "install" and the preview carries the "unverified" conflict.
  const isOccupied = entry !== undefined || (await exists(targetPath));
  // Why the folder can't be read doesn't matter: it is a conflict.
  const installed = isOccupied ? await readInstalled(targetPath).catch(() => null) : null;

  const preview: SkillInstallPreview = {
    planId: randomUUID(),
    expiresAt: new Date(expiryFromNow()).toISOString(),
    identity,
    skillId,
    name,
    description,
    scope: target.scope,
    targetRoot,
    targetPath,
    operation: installed ? "update" : "install",
    fileCount: files.length,
    totalBytes: files.reduce((sum, { bytes }) => sum + bytes, 0),
    files,
    warnings: installed?.isEdited ? [...warnings, installNotice("edited")] : warnings,
    conflicts: conflictsOf(request, skillPackage, { skillId, registry, isOccupied, installed }),
    needsEnable: enable && entry?.status === "disabled",
    runtimeRequirements,
  };
  // The source is cloned, so that a caller who changes its object later doesn't change the plan.
  // The digest is that of the files as they are now, edits included, because applyOnce compares it
  // with a fresh reading of the same folder.
  return { preview, source: structuredClone(source), beforeDigest: installed?.identity.digest ?? null };
}

/** What the folder holds now, which the user may have edited since it was installed. */
async function readInstalled(path: string): Promise<SkillPackage & { isEdited: boolean }> {
  // The manifest gives the identity at install time, and reading the folder again gives the
  // present one. If they differ, the files were edited, which is only a warning in the preview.
  const { identity } = await readInstalledManifest(path);
  const found = await readSkillPackage({ kind: "directory", path });
  return { ...found, isEdited: !isSamePackage(found.identity, identity) };
}

interface Destination {
  skillId: string;
  registry: SkillRegistry;
  isOccupied: boolean;
  installed: SkillPackage | null;
}

function conflictsOf(
  { source, replaceSkillId }: PlanRequest,
  { slug, identity }: SkillPackage,
  { skillId, registry, isOccupied, installed }: Destination,
): string[] {
  // Drops one leading "$" or "/", so the hints "/report" and "$report" both answer to the slug
  // "report".
  const answersToSlug = ({ commandHint }: SkillRegistryEntry) => commandHint?.replace(/^[$/]/, "") === slug;
  const isSystemName = registry.skills.some((one) => one.scope === "system" && (one.id === slug || answersToSlug(one)));
  // A draft that replaces a package with further files, or one with another package id, would lose
  // what the draft doesn't hold. It is null if nothing readable is installed.
  const isMoreThanDraft =
    installed &&
    (installed.files.some(({ path }) => path !== MARKDOWN_FILE) || installed.identity.packageId !== identity.packageId);

  // Several rules can apply at once. An unreadable folder without a registry entry, planned with
  // no replaceSkillId, gives "exists", "external" and "unverified". Naming the skill in
  // replaceSkillId lifts only "exists".
  const rules: [applies: unknown, notice: InstallNotice][] = [
    [isSystemName, "systemName"],
    [isOccupied && replaceSkillId !== skillId, "exists"],
    [isOccupied && findSkill(registry, skillId)?.management !== "managed", "external"],
    [source.kind === "draft" && isMoreThanDraft, "wholePackage"],
    [isOccupied && !installed, "unverified"],
    [replaceSkillId && replaceSkillId !== skillId, "renamed"],
  ];
  // Each other skill with the same command adds its own notice, so two namesakes give two. A
  // system skill with that command counts here as well as under "systemName".
  const namesakes = registry.skills.filter((one) => one.id !== skillId && answersToSlug(one));
  return [
    ...rules.filter(([applies]) => applies).map(([, notice]) => installNotice(notice)),
    ...namesakes.map(() => installNotice("namesake")),
  ];
}
