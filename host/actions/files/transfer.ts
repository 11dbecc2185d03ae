// Copies and moves. None replaces what is there, and none leaves half a destination behind.
import { copyFile, cp, lstat, mkdir, readlink, rename, rm, stat, utimes } from "node:fs/promises";
import { basename, dirname, isAbsolute, join } from "node:path";
import type { ExecutionArtifact } from "../../../shared/agent/execution-record.ts";
import type { FileTransferPlan } from "../../agent/side-effects/filesystem-action-plan.ts";
import { isInside, realPathOf } from "../../core/path-identity.ts";
import { temporaryName } from "../../core/storage/atomic-file.ts";
import { hashFile, hashStream } from "../../core/storage/file-digest.ts";
import { noted } from "../../core/storage/noted-writes.ts";
import { openRealFile } from "../../core/storage/real-file.ts";
import { untilFree } from "../../core/storage/until-free.ts";
import { uncounted } from "./changed-lines.ts";
import { assertDirectorySnapshotsEqual, directorySnapshot } from "./folder-snapshot.ts";
import { verifiedArtifact } from "./verified-artifact.ts";

export interface FileOperations {
  copyFile(source: string, destination: string): Promise<void>;
  copyDirectory(source: string, destination: string): Promise<void>;
  rename(source: string, destination: string): Promise<void>;
}

export const fileOperations: FileOperations = {
  copyFile,
  copyDirectory: (source, destination) =>
    cp(source, destination, { recursive: true, verbatimSymlinks: true, preserveTimestamps: true }),
  rename,
};

export interface TransferContext {
  operations: FileOperations;
  /** Throws when the right to touch the files has ended. */
  checkAuthority(): Promise<void>;
}

export async function transfer(plan: FileTransferPlan, context: TransferContext): Promise<ExecutionArtifact> {
  const { kind, sourcePath, destinationPath } = plan;
  const isFolder = kind.endsWith("_directory");
  const isMove = kind.startsWith("move_");
  const isExpected = isFolder ? (await lstat(sourcePath)).isDirectory() : (await stat(sourcePath)).isFile();
  if (!isExpected) throw new Error(`Expected a ${isFolder ? "directory" : "file"}: ${sourcePath}`);
  const takeSnapshot = async () => (isFolder ? directorySnapshot(sourcePath) : undefined);
  let snapshot = isMove ? undefined : await takeSnapshot();
  await assertAbsent(destinationPath);
  if (isInside(destinationPath, sourcePath)) throw new Error(`Destination lies inside the source: ${destinationPath}`);

  await context.checkAuthority();
  if (plan.createParentDirectories) await mkdir(dirname(destinationPath), { recursive: true });
  // It changes nothing inside a folder, so a large one need not be read for it.
  if (isMove && (await renameOnSameVolume(plan, context))) {
    return verifiedArtifact(destinationPath, "moved", uncounted, isFolder ? {} : undefined);
  }
  snapshot ??= await takeSnapshot();
  await throughStaging(destinationPath, context, async (staging) => {
    if (!snapshot) return stageFile(sourcePath, staging, context);
    const staged = join(staging, basename(destinationPath));
    await context.operations.copyDirectory(sourcePath, staged);
    assertDirectorySnapshotsEqual(snapshot, await directorySnapshot(staged), staging);
    // A move deletes the source, which may have been worked on while it was copied.
    if (isMove) assertDirectorySnapshotsEqual(snapshot, await directorySnapshot(sourcePath), sourcePath);
    return staged;
  });
  if (isMove) await rm(sourcePath, { recursive: true });
  return verifiedArtifact(destinationPath, isMove ? "moved" : "copied", uncounted, snapshot);
}

async function assertAbsent(path: string): Promise<void> {
  if (await lstat(path).catch(() => null)) throw new Error(`Destination already exists: ${path}`);
}

/** False where a move is a copy and a deletion: to another volume, and for a link that would lead nowhere from there. */
async function renameOnSameVolume(plan: FileTransferPlan, context: TransferContext): Promise<boolean> {
  const isLink = (await lstat(plan.sourcePath)).isSymbolicLink();
  if (isLink && !isAbsolute(await readlink(plan.sourcePath))) return false;
  try {
    await putInPlace(plan.sourcePath, plan.destinationPath, context);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "EXDEV") return false;
    throw error;
  }
}

/** Checks before each try, since a wait may lie between them. */
function putInPlace(source: string, destination: string, context: TransferContext): Promise<void> {
  return untilFree(async () => {
    await assertAbsent(destination);
    await context.checkAuthority();
    await context.operations.rename(source, destination);
  });
}

/** `stage` puts a verified copy into a folder beside the destination, from where it takes its place in one step. */
async function throughStaging(
  destination: string,
  context: TransferContext,
  stage: (staging: string) => Promise<string>,
): Promise<void> {
  const staging = temporaryName(destination);
  await noted(staging, async () => {
    await mkdir(staging, { mode: 0o700 });
    try {
      await context.checkAuthority();
      await putInPlace(await stage(staging), destination, context);
    } finally {
      await rm(staging, { recursive: true, force: true });
    }
  });
}

async function stageFile(source: string, staging: string, { operations }: TransferContext): Promise<string> {
  const staged = join(staging, basename(source));
  // Nothing is awaited since the source was checked. Whatever takes its place while it is copied has another content.
  const checked = realPathOf(source) ?? source;
  await operations.copyFile(checked, staged);
  await using file = await openRealFile(checked);
  const [original, copy] = await Promise.all([
    hashStream(file.createReadStream({ autoClose: false })),
    hashFile(staged),
  ]);
  if (original.sha256 !== copy.sha256) throw new Error(`File verification failed for the copy of ${source}.`);
  const { atime, mtime } = await stat(source);
  await utimes(staged, atime, mtime);
  return staged;
}
