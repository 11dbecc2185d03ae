// Moves a verified artifact from the private staging folder into the workspace. Nothing there is ever overwritten.
import { randomBytes } from "node:crypto";
import { constants, copyFile, link, lstat, mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { isWithin } from "../files/link-free-path.ts";
import { isSamePath, safeAncestors, safeExisting, safeRoots, UNSAFE_PATH } from "./safe-paths.ts";

export interface PromotionPort {
  /** Awaited while the lock is held, before the destination is written. */
  beforeClaim?(): Promise<void>;
}

const UNSAFE_SOURCE = "promotion source is unsafe";
const PRIVATE_FILE = { flag: "wx", mode: 0o600 };
const PRIVATE_FOLDER = { mode: 0o700 };

const newToken = () => `${process.pid}-${Date.now()}-${randomBytes(6).toString("hex")}`;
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
  await writeFile(lock, "", PRIVATE_FILE);
  try {
    await port.beforeClaim?.();
    await publish();
  } finally {
    await tryToRemove(lock);
  }
}

async function publishFile(source: string, destination: string, port: PromotionPort): Promise<void> {
  const copy = join(dirname(destination), `.video-corvanta-${newToken()}.tmp`);
  await mkdir(dirname(destination), { ...PRIVATE_FOLDER, recursive: true });
  try {
    await copyExclusively(source, copy);
    await whileLocked(destination, port, () =>
      // A rename would replace an existing file. Memory sticks and network shares often have no hard links.
      link(copy, destination).catch((error: NodeJS.ErrnoException) => {
        if (error.code === "EEXIST") throw error;
        return copyExclusively(copy, destination);
      }),
    );
  } finally {
    await tryToRemove(copy);
  }
}

async function publishDirectory(source: string, destination: string, outputRoot: string, port: PromotionPort) {
  const token = newToken();
  const copy = join(outputRoot, `.video-corvanta-${token}`);
  const claim = join(destination, ".video-corvanta-claim");
  try {
    await mkdir(copy, PRIVATE_FOLDER);
    await copyTree(source, copy);
    await whileLocked(destination, port, async () => {
      await safeAncestors(outputRoot, destination);
      await mkdir(destination, PRIVATE_FOLDER);
      await writeFile(claim, token, PRIVATE_FILE);
      try {
        await copyTree(copy, destination);
      } catch (error) {
        // Only our token proves that the folder is still the one we made.
        if ((await readFile(claim, "utf8").catch(() => null)) === token) await tryToRemove(destination);
        throw error;
      }
      await tryToRemove(claim);
    });
  } finally {
    await tryToRemove(copy);
  }
}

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
