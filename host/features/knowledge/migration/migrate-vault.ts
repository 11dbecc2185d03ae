// Copies a vault to a new folder under a journal from which an interrupted run resumes. It is synchronous, so that
// nothing can write to the vault meanwhile.
import { constants, copyFileSync, mkdirSync, renameSync, rmSync } from "node:fs";
import { dirname, join } from "node:path";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { isInside } from "../../../core/path-identity.ts";
import { untilFreeSync } from "../../../core/storage/until-free.ts";
import {
  createJournal,
  type ManifestFile,
  readJournal,
  type VaultMigrationJournal,
  writeJournal,
} from "./migration-journal.ts";
import { collectManifest, VaultMigrationManifestError, verifyFile } from "./migration-manifest.ts";
import {
  assertSafePath,
  type MigrationPaths,
  pathEntry,
  VaultMigrationPathError,
  validateMigrationPaths,
} from "./migration-paths.ts";

/**
 * "skipped" means that nothing was written. The journal's path is given in that case too, though
 * there may be no file at it.
 */
export interface VaultMigrationResult {
  status: "completed" | "skipped" | "failed";
  reason?: string;
  journalPath: string;
}

type Outcome = Omit<VaultMigrationResult, "journalPath">;

/** Never changes the source and never overwrites a file. Throws only for invalid paths. */
export function executeKnowledgeBaseVaultMigration(
  sourceInput: string,
  targetInput: string,
  options: { journalPath?: string } = {},
): VaultMigrationResult {
  // Stays outside the `try`: invalid paths throw, while later errors become a "failed" result.
  const paths = validateMigrationPaths(sourceInput, targetInput, options.journalPath);
  const { journalPath } = paths;
  try {
    return { ...(obstacleOf(paths) ?? migrate(paths)), journalPath };
  } catch (error) {
    return { status: "failed", reason: errorMessage(error), journalPath };
  }
}

function obstacleOf({ source, target, journalPath }: MigrationPaths): Outcome | null {
  // Validation has refused folders of which just one contains the other, so a source inside the
  // target can only be the same folder.
  if (isInside(source, target)) return { status: "skipped", reason: "same-path" };
  const entry = pathEntry(source);
  if (!entry) return { status: "skipped", reason: "source-missing" };
  // Must come before the folder test. The entry describes the link itself, which is no directory,
  // and would otherwise be reported as "source-not-directory".
  if (entry.isSymbolicLink()) return { status: "failed", reason: "source symlink or junction is not allowed" };
  if (!entry.isDirectory()) return { status: "skipped", reason: "source-not-directory" };
  for (const path of [source, dirname(target), target, journalPath]) assertSafePath(path);
  // A target that exists is accepted only with a journal beside it, the sign of an earlier run.
  // Whether that run had the same source is checked when the journal is read.
  return pathEntry(target) && !pathEntry(journalPath) ? { status: "skipped", reason: "target-exists" } : null;
}

function migrate({ source, target, journalPath }: MigrationPaths): Outcome {
  const earlier = pathEntry(journalPath) ? readJournal(journalPath, source, target) : null;
  // A complete manifest is reused, so a resumed run copies the files as they were first listed. An
  // incomplete one is dropped in favour of empty lists, as the listing only appends and would
  // otherwise repeat entries.
  const journal = earlier?.manifestComplete ? earlier : createJournal(source, target);
  let inHand: string | undefined;
  try {
    if (!journal.manifestComplete) {
      takeManifest(journal, earlier);
      // Written before the target is created. A run that broke off between the two in the other
      // order would leave a target without a journal, which the next run skips.
      writeJournal(journalPath, journal);
    }
    mkdirSync(target, { recursive: true });
    for (const directory of journal.directories) {
      inHand = directory;
      assertSafePath(join(target, directory));
      mkdirSync(join(target, directory), { recursive: true });
    }
    journal.status = "copying";
    writeJournal(journalPath, journal);
    for (const file of journal.files) {
      inHand = file.path;
      copyVerified(join(source, file.path), join(target, file.path), file);
      // This list is a record and not a reason to skip: a resumed run goes through all files again
      // and hashes those already at the target.
      if (!journal.copied.includes(file.path)) journal.copied.push(file.path);
      journal.failed = journal.failed.filter(({ path }) => path !== file.path);
      writeJournal(journalPath, journal);
    }
    journal.status = "completed";
    writeJournal(journalPath, journal);
    return { status: "completed" };
  } catch (error) {
    const hasPath = error instanceof VaultMigrationPathError || error instanceof VaultMigrationManifestError;
    // The entry in hand comes first because it is relative to the vault, while a path error
    // carries a full path. While the manifest is taken nothing is in hand, so a link in the source
    // is recorded under the error's own path, and an error without one under ".".
    recordFailure(journalPath, journal, inHand ?? (hasPath ? error.path : "."), errorMessage(error));
    throw error;
  }
}

/**
 * Fills the lists of the new journal in place and carries over earlier notes on files that are
 * still in the source. The flag is set last, so a listing that throws leaves it false.
 */
function takeManifest(journal: VaultMigrationJournal, earlier: VaultMigrationJournal | null): void {
  collectManifest(journal.source, "", journal.directories, journal.files);
  const paths = journal.files.map(({ path }) => path);
  journal.copied = paths.filter((path) => earlier?.copied.includes(path));
  journal.failed = paths.flatMap((path) => earlier?.failed.find((failure) => failure.path === path) ?? []);
  journal.manifestComplete = true;
}

/** The copy gets its name only when it is whole: half a file under that name would fail every later run. */
function copyVerified(from: string, to: string, file: ManifestFile): void {
  assertSafePath(to);
  const partial = `${to}.migrating`;
  if (pathEntry(to)) {
    if (!verifyFile(to, file)) throw new Error(`target file differs: ${file.path}`);
    return;
  }
  assertSafePath(from);
  mkdirSync(dirname(to), { recursive: true });
  // Left by a run that broke off, it would make the exclusive copy below fail.
  rmSync(partial, { force: true });
  try {
    copyFileSync(from, partial, constants.COPYFILE_EXCL);
    // Compares with the manifest and not with the source, so a file that changed after it was
    // listed fails here.
    if (!verifyFile(partial, file)) throw new Error(`copy verification failed: ${file.path}`);
    // Looked up again after the copy, since a rename can replace a file that has appeared
    // meanwhile.
    if (pathEntry(to)) throw new Error(`target file differs: ${file.path}`);
    untilFreeSync(() => renameSync(partial, to));
  } finally {
    // After the rename there is nothing left to remove, which `force` allows; after a failure this
    // clears the partial copy.
    rmSync(partial, { force: true });
  }
}

/**
 * Writes a changed copy of the journal, in which a path has one failure, the latest. The manifest
 * flag is kept as it stands, so the next run can resume.
 */
function recordFailure(journalPath: string, journal: VaultMigrationJournal, path: string, message: string): void {
  const failed = [...journal.failed.filter((failure) => failure.path !== path), { path, message }];
  try {
    assertSafePath(journalPath);
    writeJournal(journalPath, { ...journal, status: "failed", failed });
  } catch {
    // The caller needs the first failure, not this one.
  }
}
