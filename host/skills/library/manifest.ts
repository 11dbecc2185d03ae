/*
 * Describes what was installed into a package's folder and checks the folder against that record.
 * `readInstalledManifest` proves only that the record is well formed and belongs to the folder,
 * which is enough where edits by the user are allowed. `readManifest` builds on it, reads the
 * package again and throws an error that names a differing file.
 */
import { basename, join } from "node:path";
import { z } from "zod";
import { timestamp } from "../../../shared/schemas.ts";
import { SkillInstallScope } from "../../../shared/skills/skill-install.ts";
import {
  isSamePackage,
  SkillPackageFile,
  SkillPackageIdentity,
  SkillRuntimeRequirement,
  SkillSlug,
} from "../../../shared/skills/skill-package.ts";
import { SkillRequestId } from "../../../shared/skills/skill-receipts.ts";
import { MANIFEST_FILE } from "../packages/package-content.ts";
import { readSkillPackage } from "../packages/read-package.ts";
import { readLibraryJson } from "./library-files.ts";

/** What the host installed into a package's folder. */
export const SkillInstallManifest = z.object({
  schemaVersion: z.literal(1),
  identity: SkillPackageIdentity,
  scope: SkillInstallScope,
  slug: SkillSlug,
  sourceKind: z.enum(["directory", "zip", "draft", "curated"]),
  files: z.array(SkillPackageFile),
  runtimeRequirements: z.array(SkillRuntimeRequirement),
  installedAt: timestamp,
  operationId: SkillRequestId,
  requestId: SkillRequestId,
});
export type SkillInstallManifest = z.infer<typeof SkillInstallManifest>;

export const isSkillInstallManifest = (value: unknown): value is SkillInstallManifest =>
  SkillInstallManifest.safeParse(value).success;

/** Names the file, since a single stray one is enough and only the user can remove it. */
export class SkillPackageTamperedError extends Error {
  readonly file: string;

  constructor(file: string) {
    super(`SKILL_PACKAGE_TAMPERED: ${file}`);
    this.file = file;
  }
}

/** What was installed into the folder. The user may have edited it since. */
export async function readInstalledManifest(folder: string): Promise<SkillInstallManifest> {
  const manifest = await readLibraryJson(folder, join(folder, MANIFEST_FILE));
  // The slug must equal the folder's name, so a package copied from `report` to `report-2` is
  // refused although its manifest is well formed.
  if (isSkillInstallManifest(manifest) && manifest.slug === basename(folder)) return manifest;
  throw new Error("SKILL_MANIFEST_INVALID");
}

/** Returns the manifest of an installed package after reading the whole folder again to prove it untouched. */
export async function readManifest(folder: string): Promise<SkillInstallManifest> {
  const manifest = await readInstalledManifest(folder);
  const { identity, files, runtimeRequirements } = await readSkillPackage({ kind: "directory", path: folder });
  // The joined file lists and the JSON text depend on order, so the package reader and the
  // manifest must list files and requirements in the same order.
  const isIntact =
    isSamePackage(identity, manifest.identity) &&
    files.map(describeFile).join() === manifest.files.map(describeFile).join() &&
    JSON.stringify(runtimeRequirements) === JSON.stringify(manifest.runtimeRequirements);
  if (isIntact) return manifest;
  // Files on disk come first, which finds an added or edited one: if `notes.md` grew from 10 to 12
  // bytes, its new description is not in the manifest. The second search finds a deleted file.
  // When neither finds any, the difference lies in the identity, the order or the requirements,
  // and the manifest itself is named.
  const differing = firstUnlisted(files, manifest.files) ?? firstUnlisted(manifest.files, files);
  throw new SkillPackageTamperedError(differing ?? MANIFEST_FILE);
}

/**
 * A string, because a `Set` compares objects by reference. JSON quoting keeps a comma in a path
 * from running into the next value.
 */
const describeFile = ({ path, bytes, sha256 }: SkillPackageFile) => JSON.stringify([path, bytes, sha256]);

function firstUnlisted(files: SkillPackageFile[], list: SkillPackageFile[]): string | undefined {
  const listed = new Set(list.map(describeFile));
  return files.find((file) => !listed.has(describeFile(file)))?.path;
}
