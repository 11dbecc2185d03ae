// The packages that an expert pins, and how they get from the application's library into the personal one.
import { createHash } from "node:crypto";
import type { SkillInstallPreview } from "../../../../shared/skills/skill-install.ts";
import {
  isSamePackage,
  isSkillPackageIdentity,
  type SkillPackageIdentity,
} from "../../../../shared/skills/skill-package.ts";
import type { SkillInstallReceipt } from "../../../../shared/skills/skill-receipts.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { SkillInspection } from "../../management/inspection.ts";
import type { SkillPackageSource } from "../../packages/read-package.ts";
import { skillTarget } from "../../registry/skill-roots.ts";
import { getBundledExpertSkillPackages } from "../expert-catalog.ts";

/** One copy for each package, sorted by package id. */
export function canonicalRequirements(identities: readonly unknown[]): SkillPackageIdentity[] {
  const byId = new Map<string, SkillPackageIdentity>();
  for (const identity of identities) {
    if (!isSkillPackageIdentity(identity)) throw new Error("EXPERT_REQUIREMENT_INVALID");
    if (!isSamePackage(byId.get(identity.packageId) ?? identity, identity))
      throw new Error("EXPERT_REQUIREMENT_CONFLICT");
    byId.set(identity.packageId, { ...identity });
  }
  return [...byId.values()].sort((left, right) => (left.packageId < right.packageId ? -1 : 1));
}

export function inspectRequiredPackage(
  host: CorvantaBackendHost,
  identity: SkillPackageIdentity,
): Promise<SkillInspection> {
  return host.skillManagement.inspect(identity, skillTarget(host, "personal"));
}

export function isLoaded({ status, identity, loadEvidence }: SkillInspection): boolean {
  return status === "ready" && loadEvidence?.digest === identity.digest;
}

/** The plan that installs a missing package, or enables a disabled one. */
export function planRequiredPackage(
  host: CorvantaBackendHost,
  { identity, skillId }: SkillInspection,
): Promise<SkillInstallPreview> {
  const source = resolveCuratedSkillSource(host, identity);
  return host.skillManagement.prepare(source, skillTarget(host, "personal"), skillId, true);
}

function resolveCuratedSkillSource(host: CorvantaBackendHost, identity: SkillPackageIdentity): SkillPackageSource {
  const packages = host.options.curatedSkillPackages ?? getBundledExpertSkillPackages();
  const curated = packages.find((one) => isSamePackage(one.identity, identity));
  if (!curated) throw new Error("CURATED_PACKAGE_UNAVAILABLE");
  return { kind: "curated", ...curated };
}

/** The same within an attempt, so that a repeat replays its receipt; another in a retry, so that a failure isn't. */
export function expertInstallRequestId(preparationId: string, identity: SkillPackageIdentity, attempt = 1): string {
  if (!Number.isSafeInteger(attempt) || attempt < 1) throw new Error("EXPERT_PREPARATION_ATTEMPT_INVALID");
  const name = JSON.stringify([preparationId, identity.packageId, identity.version, identity.digest, attempt]);
  const bytes = createHash("sha256").update(name).digest().subarray(0, 16);
  // The version and variant bits of a name-based UUID.
  bytes[6] = (bytes[6]! & 0x0f) | 0x50;
  bytes[8] = (bytes[8]! & 0x3f) | 0x80;
  return bytes.toString("hex").replace(/^(.{8})(.{4})(.{4})(.{4})/, "$1-$2-$3-$4-");
}

export function hasLoadedInstallation(identity: SkillPackageIdentity, receipt: SkillInstallReceipt): boolean {
  const { filesVerified, registryVerified, loaded, loadEvidence } = receipt;
  const isVerified = filesVerified && registryVerified && loaded;
  return isVerified && isSamePackage(receipt.identity, identity) && loadEvidence?.digest === identity.digest;
}
