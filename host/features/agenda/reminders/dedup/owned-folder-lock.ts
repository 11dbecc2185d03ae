// A lock between processes that outlasts a crashed owner. Making a folder is the atomic step; the file in it says whose
// the folder is. A second such folder makes sure that only one process at a time clears away an abandoned lock.
import { randomUUID } from "node:crypto";
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import { count } from "../../../../../shared/schemas.ts";
import { ownerLiveness, ownerProcessStartedAt } from "./process-start.ts";

const MOST_ATTEMPTS = 20;
const STALE_AFTER_MS = 30_000;
/** The system tells a start to the second. */
const START_TOLERANCE_MS = 2000;

const FileLockOwner = z.object({
  version: z.literal(1),
  pid: z.int().min(1),
  token: z.uuid(),
  createdAt: count,
  processStartedAt: count.optional(),
});
type FileLockOwner = z.infer<typeof FileLockOwner>;

export interface FileLock {
  ownerToken: string;
  release(): void;
}

const fileLockDependencies = {
  now: () => Date.now(),
  pid: process.pid,
  createToken: (): string => randomUUID(),
  ownerLiveness,
  ownerProcessStartedAt,
  wait: (milliseconds: number): void => void Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, milliseconds),
  maxAttempts: MOST_ATTEMPTS,
};
type Dependencies = typeof fileLockDependencies;

/** Blocks while it waits. Returns null when the lock stays taken or the disk refuses it. */
export function acquireReminderDedupFileLock(filePath: string, overrides: Partial<Dependencies> = {}): FileLock | null {
  const system = { ...fileLockDependencies, ...overrides };
  try {
    mkdirSync(dirname(filePath), { recursive: true });
    for (let attempt = 0; attempt < Math.min(system.maxAttempts, MOST_ATTEMPTS); attempt++) {
      const outcome = tryLock(`${filePath}.lock`, system);
      if (typeof outcome === "object") return outcome;
      if (outcome === "taken") system.wait(Math.min(5 * (attempt + 1), 25));
    }
  } catch {
    // The caller has a fallback for every operation.
  }
  return null;
}

function tryLock(folder: string, system: Dependencies): FileLock | "taken" | "cleared" {
  const recoveryFolder = `${folder}.recovery`;
  if (!recoverOwnedDirectory(recoveryFolder, system)) return "taken";
  const lock = createOwnedDirectory(folder, system);
  if (lock && !existsSync(recoveryFolder)) return lock;
  // Someone who is clearing away the last owner's folder could take ours for it.
  lock?.release();
  const recovery = lock ? null : createOwnedDirectory(recoveryFolder, system);
  try {
    return recovery && recoverOwnedDirectory(folder, system) ? "cleared" : "taken";
  } finally {
    recovery?.release();
  }
}

const ownerFileName = ({ token }: FileLockOwner) => `owner-${token}.json`;

/** Null when the folder exists. */
function createOwnedDirectory(
  folder: string,
  { pid, now, createToken, ownerProcessStartedAt }: Dependencies,
): FileLock | null {
  const owner = FileLockOwner.parse({
    version: 1,
    pid,
    token: createToken(),
    createdAt: now(),
    processStartedAt: ownerProcessStartedAt(pid),
  });
  const ownerFile = join(folder, ownerFileName(owner));
  const remove = () =>
    succeeds(() => {
      rmSync(ownerFile, { force: true });
      rmdirSync(folder);
    });
  try {
    mkdirSync(folder);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "EEXIST") return null;
    throw error;
  }
  try {
    writeFileSync(ownerFile, `${JSON.stringify(owner)}\n`, { flag: "wx" });
  } catch (error) {
    remove();
    throw error;
  }
  return { ownerToken: owner.token, release: () => void (isDeepStrictEqual(readOwner(folder), owner) && remove()) };
}

/** Returns true when the folder is gone afterwards. */
function recoverOwnedDirectory(folder: string, system: Dependencies): boolean {
  const stats = statSync(folder, { throwIfNoEntry: false });
  if (!stats) return true;
  const owner = readOwner(folder);
  if (owner ? !hasAbandoned(owner, system) : system.now() - stats.mtimeMs <= STALE_AFTER_MS) return false;
  const quarantine = `${folder}.quarantine.${system.pid}.${system.createToken()}`;
  if (!succeeds(() => renameSync(folder, quarantine))) return false;
  const moved = readOwner(quarantine);
  const wasReplaced = owner ? !isDeepStrictEqual(moved, owner) : moved && system.ownerLiveness(moved.pid) !== "dead";
  if (!wasReplaced) return succeeds(() => rmSync(quarantine, { recursive: true }));
  succeeds(() => renameSync(quarantine, folder));
  return false;
}

/** The process is gone, or another one runs under its id. */
function hasAbandoned({ pid, createdAt, processStartedAt }: FileLockOwner, system: Dependencies): boolean {
  const liveness = system.ownerLiveness(pid);
  if (liveness !== "alive") return liveness === "dead";
  if (processStartedAt === undefined || system.now() - createdAt < STALE_AFTER_MS) return false;
  return Math.abs((system.ownerProcessStartedAt(pid) ?? processStartedAt) - processStartedAt) > START_TOLERANCE_MS;
}

/** Null unless the folder holds exactly one valid owner file. */
function readOwner(folder: string): FileLockOwner | null {
  try {
    const [name = "", ...others] = readdirSync(folder).filter((entry) => entry.startsWith("owner-"));
    const owner = FileLockOwner.parse(JSON.parse(readFileSync(join(folder, name), "utf8")));
    return others.length === 0 && name === ownerFileName(owner) ? owner : null;
  } catch {
    return null;
  }
}

function succeeds(step: () => void): boolean {
  try {
    step();
    return true;
  } catch {
    return false;
  }
}
