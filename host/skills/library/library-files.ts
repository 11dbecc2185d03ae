// The bookkeeping that lies beside the packages of a skill root: owner-only folders of compact JSON files.
import { link, mkdir } from "node:fs/promises";
import { join } from "node:path";
import { writeFileAtomic, writeFileBeside } from "../../core/storage/atomic-file.ts";
import { readBounded, SKILL_LIMITS } from "../packages/package-content.ts";
import { assertSkillTree, succeeds } from "../packages/package-paths.ts";

/**
 * These folders lie directly under the skill root, next to the packages. The names are on disk, so
 * after a change to one of them the existing locks, journals or receipts would not be found.
 */
const folderNames = {
  locks: ".corvanta-locks",
  transactions: ".corvanta-transactions",
  staging: ".corvanta-staging",
  trash: ".corvanta-trash",
  requests: ".corvanta-requests",
  receipts: ".corvanta-receipts",
};
export type LibraryFolder = keyof typeof folderNames;

export function libraryPath(root: string, folder: LibraryFolder, entry = ""): string {
  return join(root, folderNames[folder], entry);
}

export async function ensureLibraryFolder(root: string, folder: LibraryFolder): Promise<void> {
  const path = libraryPath(root, folder);
  // The mode applies to a folder created here. One that exists already is accepted and keeps its
  // permissions.
  await mkdir(path, { recursive: true, mode: 0o700 });
  await assertSkillTree(root, path);
}

export async function readLibraryText(root: string, path: string): Promise<string> {
  await assertSkillTree(root, path);
  return (await readBounded(path, SKILL_LIMITS.total, "SKILL_LIBRARY_FILE_INVALID")).toString();
}

/**
 * Text that is not JSON throws here. The shape is left to the caller, which is why the result is
 * `unknown`.
 */
export async function readLibraryJson(root: string, path: string): Promise<unknown> {
  return JSON.parse(await readLibraryText(root, path));
}

export function atomicJson(path: string, value: unknown): Promise<void> {
  return writeFileAtomic(path, JSON.stringify(value), { mode: 0o600 });
}

/** The first value published at a path is final: a hard link never replaces a file. */
export function publishOnce(path: string, value: unknown): Promise<void> {
  // EEXIST counts as done: of two publishers, the second leaves the first one's content in place
  // and still resolves. A caller that needs the final value has to read it back.
  const publish = async (temporary: string) => void (await succeeds(link(temporary, path), "EEXIST"));
  return writeFileBeside(path, JSON.stringify(value), publish, { mode: 0o600 });
}
