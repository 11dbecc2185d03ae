/*
 * Carries out an install plan and turns its outcome into a receipt. A request id with a receipt is
 * answered from that receipt; otherwise the source is read again, checked against the preview and
 * handed to mutateSkillDirectory, whose callbacks check the target before the change and load the
 * skill after it. An error from such an attempt goes to failedInstall, which records it under the
 * same request id. Snapshots in the returned receipts are taken anew, since the registry may have
 * moved on.
 */
import { randomUUID } from "node:crypto";
import { resolve } from "node:path";
import { isSuccessfulReceipt } from "../../../shared/skills/receipt-status.ts";
import type { SkillInstallPreview } from "../../../shared/skills/skill-install.ts";
import { isSamePackage } from "../../../shared/skills/skill-package.ts";
import type { SkillInstallReceipt, SkillReceipt } from "../../../shared/skills/skill-receipts.ts";
import type { SkillRegistry } from "../../../shared/skills/skill-registry.ts";
import { nowIso } from "../../core/clock.ts";
import { readManifest, type SkillInstallManifest } from "../library/manifest.ts";
import { readSkillReceipt, writeSkillReceipt } from "../library/receipts.ts";
import { mutateSkillDirectory } from "../library/transaction.ts";
import { MANIFEST_FILE, skillDigest } from "../packages/package-content.ts";
import { exists } from "../packages/package-paths.ts";
import { readSkillPackage } from "../packages/read-package.ts";
import { findSkill, withSkill } from "../registry/skill-entries.ts";
import { describeFailure } from "./failure.ts";
import type { SkillInstallPlan } from "./install-plan.ts";
import { refreshWithChoices, restoreSkillOverlay, type SkillServiceOptions } from "./service-options.ts";

/** Installs the plan's package, or replays the receipt that the request id holds. */
export async function applyOnce(
  options: SkillServiceOptions,
  { preview, source, beforeDigest }: SkillInstallPlan,
  requestId: string,
  signal?: AbortSignal,
): Promise<SkillInstallReceipt> {
  const { identity, skillId, scope, targetRoot, targetPath } = preview;
  const prior = await readSkillReceipt(targetRoot, requestId);
  // A stored failure is replayed too, so trying again after a recorded failure takes a new request
  // id.
  if (prior) return replay(prior, preview, options.refresh());

  const { slug, markdown, files, bytes, runtimeRequirements, ...fresh } = await readSkillPackage(source);
  // The source may have changed since the preview. Only the package that was previewed may be
  // installed.
  if (!isSamePackage(fresh.identity, identity)) throw new Error("SKILL_SOURCE_CHANGED");
  const operationId = randomUUID();
  // Taken before the folder moves. Both the commit and a rollback take the user's choices for this
  // skill from it.
  const beforeRegistry = options.registry();
  const manifest: SkillInstallManifest = {
    schemaVersion: 1,
    identity,
    scope,
    slug,
    sourceKind: source.kind,
    files,
    runtimeRequirements,
    installedAt: nowIso(),
    operationId,
    requestId,
  };

  // The manifest is added to a copy of the package's files, so it is staged, hashed and promoted
  // together with them.
  const receipt = await mutateSkillDirectory({
    root: targetRoot,
    slug,
    skillId,
    operationId,
    requestId,
    files: new Map(bytes).set(MANIFEST_FILE, Buffer.from(JSON.stringify(manifest))),
    beforeRegistry,
    signal,
    async validateCurrent() {
      const found = (await exists(targetPath)) && (await readSkillPackage({ kind: "directory", path: targetPath }));
      // An absent folder counts as null. If the plan saw nothing and a folder has appeared since,
      // its digest differs from null and the install stops before any change.
      if ((found ? found.identity.digest : null) !== beforeDigest) throw new Error("SKILL_TARGET_CHANGED");
    },
    async commit() {
      // Reads the promoted folder back from disk. A failure here, or in the steps below, is thrown
      // into the transaction, which then restores the old package.
      await readManifest(targetPath);
      const snapshot = await loadIntoRegistry(options, preview, beforeRegistry);
      // The registry must hold exactly the markdown of the source. Otherwise it loaded something
      // else, or nothing, and the receipt would claim a load that didn't happen.
      if (findSkill(snapshot, skillId)?.skillMarkdown !== markdown) throw new Error("SKILL_REGISTRY_LOAD_FAILED");
      return successReceipt(preview, manifest, markdown, snapshot);
    },
    restoreRegistry: (before, id) => restoreSkillOverlay(options, before, id),
  });
  // Only the published receipt makes the skill count as managed.
  return { ...receipt, snapshot: options.refresh() };
}

async function loadIntoRegistry(
  options: SkillServiceOptions,
  { skillId, needsEnable }: SkillInstallPreview,
  before: SkillRegistry,
): Promise<SkillRegistry> {
  // A composition made while the folder was away has dropped the skill, and the user's choices with it.
  const found = refreshWithChoices(options, before, skillId);
  // Enables the skill only if the plan asked for it and found it disabled. Otherwise the status
  // stays as refreshWithChoices returned it.
  const registry = needsEnable ? withSkill(found, skillId, (skill) => ({ ...skill, status: "enabled" })) : found;
  await options.persist(registry);
  return registry;
}

function successReceipt(
  { operation, skillId, targetPath }: SkillInstallPreview,
  { requestId, operationId, identity, runtimeRequirements }: SkillInstallManifest,
  markdown: string,
  snapshot: SkillRegistry,
): SkillInstallReceipt {
  return {
    requestId,
    operationId,
    status: operation === "update" ? "updated" : "installed",
    identity,
    skillId,
    targetPath,
    stage: "loaded",
    filesVerified: true,
    registryVerified: true,
    loaded: true,
    runtimeRequirements,
    loadEvidence: { skillId, digest: identity.digest, markdownSha256: skillDigest(markdown), loadedAt: nowIso() },
    snapshot,
  };
}

/**
 * Answers a repeated request from its receipt, without touching the folder. The receipt must be of
 * an install, for the same package and the same path; a removal has no identity and so conflicts.
 */
function replay(prior: SkillReceipt, preview: SkillInstallPreview, snapshot: SkillRegistry): SkillInstallReceipt {
  const isSameRequest =
    "identity" in prior &&
    isSamePackage(prior.identity, preview.identity) &&
    resolve(prior.targetPath) === preview.targetPath;
  if (!isSameRequest) throw new Error("SKILL_REQUEST_ID_CONFLICT");
  if (!isSuccessfulReceipt(prior)) return { ...prior, snapshot };

  const markdown = findSkill(snapshot, prior.skillId)?.skillMarkdown;
  // A success is repeated only while the registry still holds the markdown whose hash was recorded
  // at install time. The evidence then gets a new load time but keeps its hash.
  if (!markdown || prior.loadEvidence?.markdownSha256 !== skillDigest(markdown)) {
    throw new Error("SKILL_REGISTRY_LOAD_FAILED");
  }
  return { ...prior, loadEvidence: { ...prior.loadEvidence, loadedAt: nowIso() }, snapshot };
}

/**
 * Records a failed attempt, so that the request id has an outcome to replay.
 */
export async function failedInstall(
  options: SkillServiceOptions,
  { identity, skillId, targetRoot, targetPath, runtimeRequirements }: SkillInstallPreview,
  requestId: string,
  cause: unknown,
): Promise<SkillInstallReceipt> {
  // Comes first because it throws a busy lock again. No receipt is written then, and the same id
  // can still succeed later.
  const { operationId, status, stage, error } = describeFailure(cause, "revalidate-source");
  // A receipt that can't be read proves no success.
  const stored = await readSkillReceipt(targetRoot, requestId).catch(() => null);
  // The change may have been committed before the error came, and recovery has then published its
  // success. A failure receipt would contradict that, so the caller gets an error of its own with
  // the cause attached.
  if (stored && "identity" in stored && isSuccessfulReceipt(stored)) {
    throw new Error("SKILL_POST_COMMIT_PROJECTION_FAILED", { cause });
  }
  const receipt: SkillInstallReceipt = {
    requestId,
    operationId,
    status,
    identity,
    skillId,
    targetPath,
    stage,
    error,
    filesVerified: false,
    registryVerified: false,
    loaded: false,
    loadEvidence: null,
    runtimeRequirements,
    snapshot: options.refresh(),
  };
  // If the id already holds a receipt, that one stays on disk, and the new one is only returned.
  await writeSkillReceipt(targetRoot, requestId, receipt);
  return receipt;
}
