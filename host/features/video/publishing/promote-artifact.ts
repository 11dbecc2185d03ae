// Moves a verified artifact from the private staging folder into the workspace. Nothing there is ever overwritten.
import { constants, copyFile, lstat, mkdir, readdir, rename, rm, writeFile } from "node:fs/promises";
import { basename, dirname, join, resolve } from "node:path";
import { takeFreeName, temporaryName } from "../../../core/storage/atomic-file.ts";
import { noted } from "../../../core/storage/noted-writes.ts";
import { untilFree } from "../../../core/storage/until-free.ts";
import { isWithin, lstatIfPresent } from "../files/link-free-path.ts";
import { isSamePath, safeAncestors, safeExisting, safeRoots, UNSAFE_PATH } from "./safe-paths.ts";

export interface PromotionPort {
  /** Awaited while the lock is held, before the destination is written. */
  beforeClaim?(): Promise<void>;
}

const UNSAFE_SOURCE = "promotion source is unsafe";
const PRIVATE_FILE = { flag: "wx", mode: 0o600 };
const PRIVATE_FOLDER = { mode: 0o700 };

const copyExclusively = (source: string, destination: string) => copyFile(source, destination, constants.COPYFILE_EXCL);
/** A leftover is no reason to fail a promotion, or to hide why it failed. */
const tryToRemove = (path: string) => rm(path, { recursive: true, force: true }).catch(() => {});

export async function promoteVideoCorvantaArtifact(
  givenSource: string,
  givenDestination: string,
  stagingRoot: string,
  outputRoot: string,
  port: PromotionPort = {},
): Promise<void> {
  const source = resolve(givenSource);
  const destination = resolve(givenDestination);
  await safeRoots(stagingRoot, outputRoot);
  if (!isWithin(stagingRoot, source) || !isWithin(outputRoot, destination) || isSamePath(outputRoot, destination)) {
    throw new Error(UNSAFE_PATH);
  }
  await safeExisting(stagingRoot, source);
  await safeAncestors(outputRoot, destination);

  const stats = await lstat(source);
  if (stats.isDirectory()) await publishDirectory(source, destination, outputRoot, port);
  else if (stats.isFile()) await publishFile(source, destination, port);
  else throw new Error(UNSAFE_SOURCE);
  await tryToRemove(source);
}

async function whileLocked(destination: string, port: PromotionPort, publish: () => Promise<void>): Promise<void> {
  const lock = `${destination}.video-corvanta-lock`;
  if (await isOfEarlierRun(lock)) await tryToRemove(lock);
  await noted(lock, async () => {
    await writeFile(lock, "", PRIVATE_FILE);
    try {
      await port.beforeClaim?.();
      await publish();
    } finally {
      await tryToRemove(lock);
    }
  });
}

/** The application runs once on its data, so nobody holds any more what a killed run has left. */
const isOfEarlierRun = (path: string): Promise<boolean> =>
  lstat(path).then(
    ({ mtimeMs }) => mtimeMs < performance.timeOrigin,
    () => false,
  );

/** Hands a name beside the destination to `publish`. What is there is removed at the end, after a kill by the next start. */
async function throughCopy(destination: string, publish: (copy: string) => Promise<void>): Promise<void> {
  const copy = temporaryName(destination);
  await noted(copy, () => publish(copy).finally(() => tryToRemove(copy)));
}

async function publishFile(source: string, destination: string, port: PromotionPort): Promise<void> {
  await mkdir(dirname(destination), { ...PRIVATE_FOLDER, recursive: true });
  await throughCopy(destination, async (copy) => {
    await copyExclusively(source, copy);
    await whileLocked(destination, port, () => takeFreeName(copy, destination));
  });
}

/** The folder takes its name in one step: a kill leaves no half of it there, in which the user could begin to work. */
async function publishDirectory(source: string, destination: string, outputRoot: string, port: PromotionPort) {
  await throughCopy(join(outputRoot, basename(destination)), async (copy) => {
    await mkdir(copy, PRIVATE_FOLDER);
    await copyTree(source, copy);
    await whileLocked(destination, port, async () => {
      await safeAncestors(outputRoot, destination);
      await untilFree(async () => {
        // A rename would replace an empty folder.
        if (await lstatIfPresent(destination)) throw alreadyThere(destination);
        await rename(copy, destination);
      });
    });
  });
}

const alreadyThere = (path: string) =>
  Object.assign(new Error(`EEXIST: file already exists, rename '${path}'`), { code: "EEXIST" });

async function copyTree(source: string, destination: string): Promise<void> {
  for (const entry of await readdir(source, { withFileTypes: true })) {
    const from = join(source, entry.name);
    const to = join(destination, entry.name);
    if (entry.isDirectory()) {
      await mkdir(to, PRIVATE_FOLDER);
      await copyTree(from, to);
    } else if (entry.isFile()) await copyExclusively(from, to);
    else throw new Error(UNSAFE_SOURCE);
  }
}
