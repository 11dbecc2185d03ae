// Moves a verified artifact from the private staging folder into the workspace. Nothing there is ever overwritten.
import { randomUUID } from "node:crypto";
import { constants, copyFile, lstat, mkdir, readdir, readFile, rm, rmdir, writeFile } from "node:fs/promises";
import { basename, dirname, join, resolve } from "node:path";
import { takeFreeName, temporaryName } from "../../../core/storage/atomic-file.ts";
import { isWorkedOnSince, noted, whileRenewed } from "../../../core/storage/noted-writes.ts";
import { isWithin } from "../files/link-free-path.ts";
import { isSamePath, safeAncestors, safeExisting, safeRoots, UNSAFE_PATH } from "./safe-paths.ts";

export interface PromotionPort {
  /** Awaited while the lock is held, before the destination is written. */
  beforeClaim?(): Promise<void>;
  /** Awaited while a new folder is claimed and still empty. */
  afterClaim?(): Promise<void>;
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

async function publishDirectory(source: string, destination: string, outputRoot: string, port: PromotionPort) {
  const token = randomUUID();
  const claim = join(destination, ".video-corvanta-claim");
  await throughCopy(join(outputRoot, basename(destination)), async (copy) => {
    await mkdir(copy, PRIVATE_FOLDER);
    await copyTree(source, copy);
    await whileLocked(destination, port, async () => {
      await safeAncestors(outputRoot, destination);
      // Where the user has worked since, it is the user's folder.
      if ((await isOfEarlierRun(claim)) && !isWorkedOnSince(claim, destination)) await tryToRemove(destination);
      await mkdir(destination, PRIVATE_FOLDER);
      await writeFile(claim, token, PRIVATE_FILE);
      const steps: Undo[] = [() => rmdir(destination), () => rm(claim)];
      try {
        await port.afterClaim?.();
        await whileRenewed(claim, () => copyTree(copy, destination, steps));
      } catch (error) {
        // Only our token proves that the folder is still the one we made. What somebody else has put into it stays.
        const isOurs = (await readFile(claim, "utf8").catch(() => null)) === token;
        if (isOurs) for (const undo of steps.reverse()) await undo().catch(() => {});
        throw error;
      }
      // A folder that keeps it counts as half done.
      await rm(claim);
    });
  });
}

type Undo = () => Promise<void>;

/** Adds to `steps` what takes back each file and folder that it makes. */
async function copyTree(source: string, destination: string, steps: Undo[] = []): Promise<void> {
  for (const entry of await readdir(source, { withFileTypes: true })) {
    const from = join(source, entry.name);
    const to = join(destination, entry.name);
    if (entry.isDirectory()) {
      await mkdir(to, PRIVATE_FOLDER);
      steps.push(() => rmdir(to));
      await copyTree(from, to, steps);
    } else if (entry.isFile()) {
      await copyExclusively(from, to);
      steps.push(() => rm(to));
    } else throw new Error(UNSAFE_SOURCE);
  }
}
