// A lock is a folder, whose creation succeeds for one contender only, also across processes. Nobody waits for one.
import { randomUUID } from "node:crypto";
import { lstat, rename, rm } from "node:fs/promises";
import { uptime } from "node:os";
import { join } from "node:path";
import { z } from "zod";
import { nonEmptyText } from "../../../shared/schemas.ts";
import { isProcessRunning } from "../../core/programs/process-tree.ts";
import { assertSkillTree, createFolderOnce, succeeds } from "../packages/package-paths.ts";
import { atomicJson, ensureLibraryFolder, libraryPath, readLibraryJson } from "./library-files.ts";

const SkillLockOwner = z.object({ pid: z.int().positive(), nonce: nonEmptyText });
type SkillLockOwner = z.infer<typeof SkillLockOwner>;

/** A holder writes its name at once, so a lock that has none for this long was left by a crash. */
const OWNERLESS_GRACE_MS = 60_000;

/** The clock may have been set right since the machine started. */
const CLOCK_TOLERANCE_MS = 60_000;

const busy = "SKILL_LOCK_BUSY";
const recoveryRequired = "SKILL_LOCK_RECOVERY_REQUIRED";

export const isLockRefusal = (error: unknown): boolean =>
  error instanceof Error && [busy, recoveryRequired].includes(error.message);

type Recover = () => Promise<void>;

/** Returns the function that releases the lock. `recover` runs first if the last holder died. */
export async function lock(root: string, name: string, recover: Recover): Promise<() => Promise<void>> {
  await ensureLibraryFolder(root, "locks");
  const folder = libraryPath(root, "locks", name);
  const nonce = await acquire(root, folder, recover);
  return async () => {
    const owner = SkillLockOwner.safeParse(await readLibraryJson(root, ownerFile(folder))).data;
    if (owner?.nonce !== nonce) throw new Error("SKILL_LOCK_OWNER_CHANGED");
    await removeFolder(folder);
  };
}

export async function withLock<Result>(
  root: string,
  name: string,
  recover: Recover,
  work: () => Promise<Result>,
): Promise<Result> {
  const release = await lock(root, name, recover);
  try {
    return await work();
  } finally {
    await release();
  }
}

async function acquire(root: string, folder: string, recover: Recover): Promise<string> {
  while (!(await createFolderOnce(folder))) await takeOver(root, folder, recover);
  const owner: SkillLockOwner = { pid: process.pid, nonce: randomUUID() };
  await atomicJson(ownerFile(folder), owner);
  return owner.nonce;
}

/** Clears away the lock of a dead holder. */
async function takeOver(root: string, folder: string, recover: Recover): Promise<void> {
  if (!(await succeeds(assertSkillTree(root, folder), "ENOENT"))) throw new Error(busy);
  const holder = await holderOf(root, folder);
  if (holder.refusal) throw new Error(holder.refusal);

  // The claim is a lock itself, so a recovery that was killed can be taken over in its turn.
  const claim = join(folder, "recovery");
  await acquire(root, claim, async () => {}).catch((cause) => {
    throw new Error(recoveryRequired, { cause });
  });
  // Another contender may have recovered the lock and acquired it afresh since its holder was read.
  if ((await holderOf(root, folder)).acquisition !== holder.acquisition) {
    await removeFolder(claim);
    throw new Error(busy);
  }
  await recover();
  await removeFolder(folder);
}

/** Which acquisition the folder stands for, and why it can't be taken over if its holder may live. */
async function holderOf(root: string, folder: string): Promise<{ acquisition: unknown; refusal: string | null }> {
  // Missing, unreadable and malformed all mean that the lock has no owner.
  const owner = SkillLockOwner.safeParse(await readLibraryJson(root, ownerFile(folder)).catch(() => null)).data;
  if (owner) {
    const isHeld = isProcessRunning(owner.pid) && !(await isFromBeforeStart(ownerFile(folder)));
    return { acquisition: owner.nonce, refusal: isHeld ? busy : null };
  }
  const { birthtimeMs, mtimeMs } = await lstat(folder).catch((cause) => {
    throw new Error(busy, { cause });
  });
  return { acquisition: birthtimeMs, refusal: Date.now() - mtimeMs < OWNERLESS_GRACE_MS ? recoveryRequired : null };
}

/** No holder outlives a restart of the machine, after which its process id may be a stranger's. */
async function isFromBeforeStart(path: string): Promise<boolean> {
  const startedAt = Date.now() - uptime() * 1_000;
  const written = await lstat(path).catch(() => null);
  return written !== null && written.mtimeMs < startedAt - CLOCK_TOLERANCE_MS;
}

const ownerFile = (folder: string) => join(folder, "owner.json");

/** Moves the folder away first: emptied in place, it could get a contender's claim and stay behind without an owner. */
async function removeFolder(folder: string): Promise<void> {
  const removed = `${folder}.${randomUUID()}`;
  if (await succeeds(rename(folder, removed), "ENOENT"))
    await rm(removed, { recursive: true, force: true, maxRetries: 3 });
}
