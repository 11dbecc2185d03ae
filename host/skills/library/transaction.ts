// Every change of a package's folder: a failure or a crash at any point leaves the old package or the new one, whole.
import { mkdir, rename, rm, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { SkillReceipt } from "../../../shared/skills/skill-receipts.ts";
import type { SkillRegistry } from "../../../shared/skills/skill-registry.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { untilFree } from "../../core/storage/until-free.ts";
import { skillSha256 } from "../packages/package-content.ts";
import { assertSkillTree, exists, safeRoot, safeSkillPath } from "../packages/package-paths.ts";
import { type SkillTransactionJournal, TransactionIds, transactionPaths } from "./journal.ts";
import { atomicJson, ensureLibraryFolder } from "./library-files.ts";
import { withLock } from "./library-lock.ts";
import { committedReceipt } from "./receipts.ts";
import { type RestoreRegistry, recoverSkillTransactions } from "./recovery.ts";

type PackageFiles = ReadonlyMap<string, Uint8Array>;

export interface SkillTransaction<Receipt> {
  root: string;
  slug: string;
  skillId: string;
  operationId: string;
  requestId: string;
  /** Null removes the package. */
  files: PackageFiles | null;
  beforeRegistry: SkillRegistry;
  signal?: AbortSignal;
  /** Runs under the lock, before any change; throws if the folder is no longer what the caller saw. */
  validateCurrent(): Promise<void>;
  /** Runs once the new state is in place, and makes the registry reflect it. */
  commit(): Promise<Receipt>;
  restoreRegistry: RestoreRegistry;
}

/** A failure inside a transaction, thrown after the transaction was settled. It keeps the message of its cause. */
export class SkillTransactionError extends Error {
  readonly skillOperationId: string;
  readonly skillStage = "transaction";

  constructor(cause: unknown, operationId: string) {
    super(errorMessage(cause), { cause });
    this.skillOperationId = operationId;
  }
}

/**
 * Runs one change of a package under the package's lock, starting from a settled folder. A refusal
 * by the lock itself is thrown outside the inner try, so it reaches the caller unwrapped and
 * describeFailure can tell it from a failed transaction.
 */
export async function mutateSkillDirectory<Receipt extends SkillReceipt>(
  transaction: SkillTransaction<Receipt>,
): Promise<Receipt> {
  const { slug, operationId, signal, restoreRegistry } = transaction;
  throwIfCancelled(signal);
  // The ids become names of folders and of the journal file, so they are checked before a path is
  // built from them.
  if (!TransactionIds.safeParse(transaction).success) throw new Error("SKILL_TRANSACTION_ID_INVALID");
  const root = await safeRoot(transaction.root);
  const recover = () => recoverSkillTransactions(root, slug, restoreRegistry);
  return withLock(root, slug, recover, async () => {
    try {
      // An earlier crash may have left a journal for this slug. It has to be settled first, or
      // validateCurrent would judge a half-changed folder.
      await recover();
      await transaction.validateCurrent();
      return await runPhases({ ...transaction, root });
    } catch (error) {
      // Rolls back if the journal had not reached "committed", and otherwise completes the change.
      // The error is thrown either way, so a caller can get an error although the new state
      // stands; failedInstall looks for that case. If recovery fails as well, its own error is
      // thrown instead.
      await recover();
      throw new SkillTransactionError(error, operationId);
    }
  });
}

async function runPhases<Receipt extends SkillReceipt>(transaction: SkillTransaction<Receipt>): Promise<Receipt> {
  const { root, slug, skillId, operationId, requestId, files, beforeRegistry, signal } = transaction;
  const paths = transactionPaths(root, transaction);
  for (const folder of ["staging", "trash", "transactions", "receipts"] as const) {
    await ensureLibraryFolder(root, folder);
  }
  const hadTarget = await exists(paths.target);
  if (hadTarget) await assertSkillTree(root, paths.target);

  // Recovery compares a promoted folder with these hashes before it moves it away. A removal
  // promotes nothing, so it has none, and recovery then refuses to touch a folder found at the
  // target.
  const promotedFiles = files ? hashesOf(files) : undefined;
  const enter = (phase: SkillTransactionJournal["phase"], receipt?: Receipt) => {
    const ids = { schemaVersion: 1 as const, root, slug, skillId, operationId, requestId };
    const journal: SkillTransactionJournal = { ...ids, phase, hadTarget, beforeRegistry, promotedFiles, receipt };
    return atomicJson(paths.journal, journal);
  };

  // The journal precedes the first change, so that a crash from here on is found by recovery.
  // While it says "prepared" and no backup exists, rollBack leaves the target alone.
  await enter("prepared");
  if (files) await stage(paths.staging, files, signal);
  throwIfCancelled(signal);
  if (hadTarget) await untilFree(() => rename(paths.target, paths.trash));
  // Written before the new folder moves in. For a first install there is no backup to go by, so
  // this phase is what tells rollBack that a folder at the target may come from this transaction.
  await enter("backed-up");
  if (files) await untilFree(() => rename(paths.staging, paths.target));
  await enter("promoted");

  throwIfCancelled(signal);
  const receipt = await transaction.commit();
  throwIfCancelled(signal);
  // The point of no return: before it recovery rolls back, after it recovery finishes the change.
  // Cancellation is therefore not looked at any more.
  await enter("committed", receipt);
  // The receipt goes out before the journal is deleted. After a crash between the two, recovery
  // publishes the same receipt again, which changes nothing.
  await committedReceipt(root, requestId, receipt);
  await rm(paths.journal);
  return receipt;
}

async function stage(folder: string, files: PackageFiles, signal?: AbortSignal): Promise<void> {
  await mkdir(folder, { mode: 0o700 });
  for (const [path, content] of files) {
    throwIfCancelled(signal);
    const file = join(folder, safeSkillPath(path));
    await mkdir(dirname(file), { recursive: true, mode: 0o700 });
    // The "wx" flag makes a path that is already there an error instead of overwriting it, and the
    // flush puts the content on disk before the folder is renamed into place.
    await writeFile(file, content, { flag: "wx", mode: 0o600, flush: true });
  }
}

function hashesOf(files: PackageFiles): Record<string, string> {
  return Object.fromEntries([...files].map(([path, content]) => [path, skillSha256(content)]));
}

function throwIfCancelled(signal?: AbortSignal): void {
  if (signal?.aborted) throw new Error("SKILL_CANCELLED");
}
