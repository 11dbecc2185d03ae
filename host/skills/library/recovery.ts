import { readdir, rename, rm } from "node:fs/promises";
import { basename, join, resolve } from "node:path";
import { isRecord } from "../../../shared/rules.ts";
import { isSkillSlug } from "../../../shared/skills/skill-package.ts";
import type { SkillReceipt } from "../../../shared/skills/skill-receipts.ts";
import type { SkillRegistry } from "../../../shared/skills/skill-registry.ts";
import { untilFree } from "../../core/storage/until-free.ts";
import { isFileManagerFile, readBounded, SKILL_LIMITS, skillSha256 } from "../packages/package-content.ts";
import { assertSkillTree, exists, safeRoot } from "../packages/package-paths.ts";
import { SkillTransactionJournal, transactionPaths } from "./journal.ts";
import { libraryPath, readLibraryJson } from "./library-files.ts";
import { withLock } from "./library-lock.ts";
import { committedReceipt, isSkillReceipt, matchesDisk } from "./receipts.ts";

/** Gives a skill back the choices that it had before a transaction that is rolled back. */
export type RestoreRegistry = (before: SkillRegistry, skillId: string) => Promise<void>;

const targetChanged = "SKILL_RECOVERY_TARGET_CHANGED";

/** Settles what a crash left in the root. A package that can't be recovered keeps its journal and is reported. */
export async function recoverSkillRoot(root: string, restoreRegistry: RestoreRegistry): Promise<void> {
  for (const path of await journalFiles(root)) {
    try {
      // Another journal of the same package has settled this one too.
      if (!(await exists(path))) continue;
      const slug = slugOf(await readLibraryJson(await safeRoot(root), path));
      if (!isSkillSlug(slug)) throw new Error("SKILL_JOURNAL_INVALID");
      const recover = () => recoverSkillTransactions(root, slug, restoreRegistry);
      await withLock(root, slug, recover, recover);
    } catch (error) {
      console.warn(`[skills] The transaction ${path} could not be recovered.`, error);
    }
  }
}

/** Completes or rolls back every transaction of the package. The caller holds its lock. */
export async function recoverSkillTransactions(
  root: string,
  slug: string,
  restoreRegistry: RestoreRegistry,
): Promise<void> {
  for (const path of await journalFiles(root)) {
    const stored = await readLibraryJson(root, path).catch(async (error) => {
      // The transaction of another package may end at any moment.
      if (await exists(path)) throw error;
    });
    if (slugOf(stored) !== slug) continue;
    const journal = validJournal(stored, root, path);
    const { target, trash, staging } = transactionPaths(root, journal);
    for (const folder of [target, trash, staging]) if (await exists(folder)) await assertSkillTree(root, folder);

    if (journal.phase === "committed") {
      await committedReceipt(root, journal.requestId, await verifyCommitted(journal));
    } else {
      await rollBack(root, journal);
      await restoreRegistry(journal.beforeRegistry, journal.skillId);
    }
    await rm(staging, { recursive: true, force: true });
    await rm(path);
  }
}

async function journalFiles(root: string): Promise<string[]> {
  const folder = libraryPath(root, "transactions");
  if (!(await exists(folder))) return [];
  await assertSkillTree(root, folder);
  return (await readdir(folder)).filter((name) => name.endsWith(".json")).map((name) => join(folder, name));
}

const slugOf = (stored: unknown) => isRecord(stored) && stored.slug;

function validJournal(stored: unknown, root: string, path: string): SkillTransactionJournal {
  const journal = SkillTransactionJournal.safeParse(stored).data;
  const isOwn = journal && resolve(journal.root) === resolve(root) && basename(path) === `${journal.operationId}.json`;
  if (!isOwn) throw new Error("SKILL_JOURNAL_INVALID");
  return journal;
}

/** Returns the journal's receipt if it belongs to the transaction and is true of the disk. */
async function verifyCommitted(journal: SkillTransactionJournal): Promise<SkillReceipt> {
  const { receipt, operationId, requestId, skillId, root, slug } = journal;
  const isOwn =
    isSkillReceipt(receipt) &&
    receipt.operationId === operationId &&
    receipt.requestId === requestId &&
    receipt.skillId === skillId &&
    resolve(receipt.targetPath) === resolve(root, slug);
  if (!isOwn || !(await matchesDisk(receipt))) throw new Error("SKILL_RECOVERY_INTEGRITY_FAILED");
  return receipt;
}

async function rollBack(root: string, journal: SkillTransactionJournal): Promise<void> {
  const { target, trash, staging } = transactionPaths(root, journal);
  const hasBackup = await exists(trash);
  const mayBePromoted = hasBackup || (!journal.hadTarget && journal.phase !== "prepared");
  if (mayBePromoted && (await exists(target))) {
    await assertPromotedTarget(root, target, journal);
    // Moved away in one step: half a package, left by a crash during its removal, would never pass that check again.
    await rm(staging, { recursive: true, force: true });
    await untilFree(() => rename(target, staging));
  }
  if (hasBackup) await untilFree(() => rename(trash, target));
}

/** Recovery removes a folder only when it is, file for file, what the transaction put there. */
async function assertPromotedTarget(root: string, target: string, journal: SkillTransactionJournal): Promise<void> {
  const expected = new Map(Object.entries(journal.promotedFiles ?? {}));
  const paths = [...expected.keys()];

  async function countFiles(prefix: string): Promise<number> {
    let count = 0;
    for (const entry of await readdir(join(target, prefix), { withFileTypes: true })) {
      const path = prefix + entry.name;
      await assertSkillTree(root, join(target, path));
      if (entry.isFile() && isFileManagerFile(path)) continue;
      if (entry.isDirectory() && paths.some((promoted) => promoted.startsWith(`${path}/`))) {
        count += await countFiles(`${path}/`);
        continue;
      }
      const bytes = entry.isFile() && (await readBounded(join(target, path), SKILL_LIMITS.file, targetChanged));
      if (!bytes || skillSha256(bytes) !== expected.get(path)) throw new Error(targetChanged);
      count++;
    }
    return count;
  }

  if (expected.size === 0 || (await countFiles("")) !== expected.size) throw new Error(targetChanged);
}
