// Whether a skill's folder is one that the host installed. Runs in every composition, so it reads SKILL.md alone.
import { readFileSync, statSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { isSuccessfulReceipt } from "../../../shared/skills/receipt-status.ts";
import { isSamePackage } from "../../../shared/skills/skill-package.ts";
import { SkillInstallReceipt } from "../../../shared/skills/skill-receipts.ts";
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { SkillInstallManifest } from "../library/manifest.ts";
import { receiptPath } from "../library/receipts.ts";
import { MANIFEST_FILE, MARKDOWN_FILE, SKILL_LIMITS, skillSha256 } from "../packages/package-content.ts";

type InstallMetadata = Pick<SkillRegistryEntry, "management" | "removable" | "runtimeRequirements" | "packageIdentity">;
type LoadedInstall = Pick<SkillInstallReceipt, "identity" | "operationId" | "targetPath">;

const external: InstallMetadata = { management: "external", removable: false, runtimeRequirements: [] };

/** Many times what the most files of a package need. A project can bring any number of these. */
const MAX_MANIFEST_BYTES = 1024 * 1024;

/** Each receipt holds a whole registry and never changes, so it is parsed once. */
const verdicts = new Map<string, { stamp: string; install: LoadedInstall | null }>();

export function inspectInstalledSkillMetadata(path: string, markdownBytes: Uint8Array): InstallMetadata {
  const folder = dirname(resolve(path));
  try {
    const manifest = SkillInstallManifest.parse(readJson(join(folder, MANIFEST_FILE), MAX_MANIFEST_BYTES));
    const install = loadedInstallOf(receiptPath(dirname(folder), manifest.requestId));
    const isManaged =
      install?.operationId === manifest.operationId &&
      resolve(install.targetPath) === folder &&
      isSamePackage(install.identity, manifest.identity);
    if (!isManaged) return external;
    const { identity: packageIdentity, runtimeRequirements } = manifest;
    // What the user has edited is no longer the package, but still a skill that they can use, update and remove.
    const isEdited = !manifest.files.some(
      (file) => file.path === MARKDOWN_FILE && file.sha256 === skillSha256(markdownBytes),
    );
    return {
      management: "managed",
      removable: true,
      runtimeRequirements,
      ...(!isEdited && { packageIdentity }),
    };
  } catch {
    // Without a readable manifest and receipt the folder is somebody else's.
    return external;
  }
}

function loadedInstallOf(path: string): LoadedInstall | null {
  const { mtimeMs, size } = statSync(path);
  const stamp = `${mtimeMs}:${size}`;
  const known = verdicts.get(path);
  if (known?.stamp === stamp) return known.install;

  // A broken one isn't read again either.
  verdicts.set(path, { stamp, install: null });
  const receipt = SkillInstallReceipt.parse(readJson(path, SKILL_LIMITS.total));
  const { identity, operationId, targetPath, filesVerified, registryVerified, loaded } = receipt;
  const isLoaded = isSuccessfulReceipt(receipt) && filesVerified && registryVerified && loaded;
  const install = isLoaded ? { identity, operationId, targetPath } : null;
  verdicts.set(path, { stamp, install });
  return install;
}

const readJson = (path: string, mostBytes: number): unknown => JSON.parse(readRegularFile(path, mostBytes).toString());

/** In an opened project any name may be a link to a device or to a huge file. */
export function readRegularFile(path: string, limit: number): Buffer {
  const facts = statSync(path);
  if (!facts.isFile() || facts.size > limit) throw new Error(`${path} is no regular file of at most ${limit} bytes.`);
  return readFileSync(path);
}
