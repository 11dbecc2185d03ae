/*
 * Turns a removal authority into a receipt. A receipt already stored under the request id is
 * answered first. Otherwise the package is looked up in a fresh registry, checked against the
 * authority and handed to the directory transaction with no files to put in its place. Errors
 * before the transaction reject, while a failure inside it becomes a stored receipt, so a repeat
 * of the request id gets the same outcome.
 */
import { randomUUID } from "node:crypto";
import { dirname, resolve } from "node:path";
import type { SkillRemoveReceipt } from "../../../shared/skills/skill-receipts.ts";
import { readInstalledManifest } from "../library/manifest.ts";
import { readSkillReceipt, writeSkillReceipt } from "../library/receipts.ts";
import { mutateSkillDirectory } from "../library/transaction.ts";
import { assertSkillTree } from "../packages/package-paths.ts";
import { findSkill, packageFolderOf } from "../registry/skill-entries.ts";
import { describeFailure } from "./failure.ts";
import {
  isTrustedRoot,
  restoreSkillOverlay,
  type SkillRemovalAuthority,
  type SkillServiceOptions,
} from "./service-options.ts";

/** Removes the package that the authority names, or replays the receipt that the request id holds. */
export async function removeOnce(
  options: SkillServiceOptions,
  requestId: string,
  authority: SkillRemovalAuthority,
  signal?: AbortSignal,
): Promise<SkillRemoveReceipt> {
  const { skillId, digest } = authority;
  const prior = await priorRemoval(options, requestId, authority);
  // The outcome is replayed, but the snapshot is taken anew, because the registry may have changed
  // since the receipt was written.
  if (prior) return { ...prior, snapshot: options.refresh() };

  const beforeRegistry = options.refresh();
  const entry = findSkill(beforeRegistry, skillId);
  const targetPath = entry?.management === "managed" && packageFolderOf(entry);
  if (!targetPath) throw new Error("SKILL_NOT_MANAGED");
  const root = dirname(targetPath);
  if (!isTrustedRoot(options, root)) throw new Error("SKILL_TARGET_ROOT_UNTRUSTED");
  // Comes before the manifest is read, which could otherwise be read through a link that leads out
  // of the root.
  await assertSkillTree(root, targetPath);
  const { slug, identity } = await readInstalledManifest(targetPath);
  // The authority covers one folder with one content. If the package was updated after the user
  // confirmed, its digest differs and the removal is refused.
  const isCovered = resolve(authority.targetPath) === targetPath && identity.digest === digest;
  if (!isCovered || !options.validateRemoval(authority)) throw new Error("SKILL_AUTHORITY_MISMATCH");

  const operationId = randomUUID();
  return mutateSkillDirectory({
    root,
    slug,
    skillId,
    operationId,
    requestId,
    files: null,
    beforeRegistry,
    signal,
    // The digest is read again, because the package may have changed since the check above.
    async validateCurrent() {
      if ((await readInstalledManifest(targetPath)).identity.digest !== digest) throw new Error("SKILL_TARGET_CHANGED");
    },
    async commit(): Promise<SkillRemoveReceipt> {
      // The registry is composed from the disk again. If the skill's id still turns up there, the
      // throw makes this a failure instead of a receipt that says "removed".
      const snapshot = options.refresh();
      await options.persist(snapshot);
      if (findSkill(snapshot, skillId)) throw new Error("SKILL_UNINSTALL_GHOST");
      return { requestId, operationId, skillId, status: "removed", targetPath, stage: "registry-removed", snapshot };
    },
    restoreRegistry: (before, id) => restoreSkillOverlay(options, before, id),
  }).catch((error) => failedRemoval(options, { skillId, requestId, targetPath }, error));
}

async function priorRemoval(
  options: SkillServiceOptions,
  requestId: string,
  { skillId, targetPath }: SkillRemovalAuthority,
): Promise<SkillRemoveReceipt | null> {
  // Receipts are kept per root, so each root is searched for the request id, not just the one that
  // holds the package.
  for (const root of options.roots()) {
    const prior = await readSkillReceipt(root, requestId);
    if (!prior) continue;
    // A request id stands for one operation. A receipt with an identity, another skill or another
    // folder belongs to a different one.
    if ("identity" in prior || prior.skillId !== skillId || resolve(prior.targetPath) !== resolve(targetPath)) {
      throw new Error("SKILL_REQUEST_ID_CONFLICT");
    }
    return prior;
  }
  return null;
}

async function failedRemoval(
  options: SkillServiceOptions,
  { skillId, requestId, targetPath }: Pick<SkillRemoveReceipt, "skillId" | "requestId" | "targetPath">,
  cause: unknown,
): Promise<SkillRemoveReceipt> {
  const { operationId, status, stage, error } = describeFailure(cause, "remove");
  const root = dirname(targetPath);
  const snapshot = options.refresh();
  // What fails after the commit doesn't bring the package back. A receipt that can't be read proves nothing.
  const stored = await readSkillReceipt(root, requestId).catch(() => null);
  if (stored?.status === "removed") return { ...stored, snapshot };

  // Stored so that priorRemoval finds the failure too: another attempt at the removal needs a new
  // request id.
  const receipt = { requestId, operationId, skillId, status, targetPath, stage, error, snapshot };
  await writeSkillReceipt(root, requestId, receipt);
  return receipt;
}
