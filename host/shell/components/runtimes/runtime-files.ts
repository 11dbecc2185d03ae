// The files of an image-to-UI runtime: nothing is started from a folder that holds a link or an undeclared file.
import { lstat, readdir } from "node:fs/promises";
import { dirname, join, resolve, sep } from "node:path";
import { isCount, isText } from "../../../../shared/rules.ts";
import { hashFile, isSha256, sameDigest } from "../../../core/storage/file-digest.ts";

export const DESCRIPTOR_FILE = "image-to-ui-runtime.json";
const MAX_HASHED_FILE_BYTES = 2 * 1024 ** 3;
const MAX_CONCURRENT_FILE_VALIDATIONS = 8;

/** Unlike the catalog's paths these are never part of an address, so nothing is decoded. */
export function safeRelativePath(value: unknown, label: string): string {
  // Each segment between slashes must be a real name: an empty one, "." or "..", or one with a
  // backslash or a colon is refused. So "bin/tool" and "a/..b" pass, while "/bin", "a//b", "bin/"
  // and "C:/tool" do not.
  if (isText(value) && value.split("/").every((segment) => !/^\.{0,2}$|[\\:]/.test(segment))) return value;
  throw new Error(`Invalid screenshot-codegen descriptor ${label}.`);
}

export function safePath(root: string, relativePath: string): string {
  const path = join(root, relativePath);
  // The separator at the end keeps a neighbour out: with the root "/rt", the path "/rt-old/x" does
  // not begin with "/rt/". The root itself is refused too.
  if (resolve(path).startsWith(resolve(root) + sep)) return path;
  throw new Error("Screenshot-codegen descriptor path escaped runtime root.");
}

/** Refuses a link anywhere between the path and the root of the file system. */
export async function checkRuntimePath(path: string, examinedFolders = new Set<string>()): Promise<void> {
  const folders: string[] = [];
  // Climbs from the path to its topmost folder, and stops early at a folder in the set, whose
  // whole way up has already been checked.
  for (let current = resolve(path); !examinedFolders.has(current); current = dirname(current)) {
    const entry = await lstat(current);
    if (entry.isSymbolicLink()) throw new Error("Screenshot-codegen runtime path must not be a symlink.");
    if (entry.isDirectory()) folders.push(current);
    if (dirname(current) === current) break;
  }
  // Folders are added only after the climb has succeeded. Added earlier, a folder could make
  // another worker stop at it before its parents were checked.
  for (const folder of folders) examinedFolders.add(folder);
}

export async function verifyDeclaredFiles(root: string, files: Record<string, unknown>): Promise<void> {
  const examinedFolders = new Set<string>();
  // One iterator serves all the workers, so each entry is taken by just one of them.
  const queue = Object.entries(files).values();
  const failures: unknown[] = [];
  async function work(): Promise<void> {
    for (const [relativePath, evidence] of queue) {
      if (failures.length > 0) return;
      // Failures are collected, not thrown, so that Promise.all waits for the files still being
      // hashed. The other workers stop at their next entry, and the failure that came first is
      // thrown.
      await verifyFile(root, relativePath, evidence, examinedFolders).catch((error) => failures.push(error));
    }
  }
  await Promise.all(Array.from({ length: MAX_CONCURRENT_FILE_VALIDATIONS }, work));
  if (failures.length > 0) throw failures[0];
}

async function verifyFile(root: string, relativePath: string, evidence: unknown, examinedFolders: Set<string>) {
  safeRelativePath(relativePath, "file path");
  // Object() turns null or undefined into an empty object, so missing evidence ends in the error
  // below and not in a failed destructuring.
  const { sha256, size } = Object(evidence);
  if (!isSha256(sha256) || !isCount(size) || size > MAX_HASHED_FILE_BYTES) {
    throw new Error("Screenshot-codegen descriptor file evidence is invalid.");
  }
  const path = safePath(root, relativePath);
  await checkRuntimePath(path, examinedFolders);
  const entry = await lstat(path);
  if (!entry.isFile() || entry.size > MAX_HASHED_FILE_BYTES) {
    throw new Error(`Screenshot-codegen runtime file is invalid or too large: ${path}`);
  }
  // A file of the wrong size is not hashed at all; null leads to the mismatch error.
  const found = entry.size === size ? await hashFile(path, MAX_HASHED_FILE_BYTES) : null;
  // The file may have grown between lstat and the hashing, so the limit is checked again on what
  // was read.
  if (found && found.size > MAX_HASHED_FILE_BYTES) {
    throw new Error("Screenshot-codegen runtime file grew beyond its limit.");
  }
  if (!found || !sameDigest(found, { sha256: sha256.toLowerCase(), size })) {
    throw new Error(`Screenshot-codegen runtime file evidence mismatch: ${relativePath}`);
  }
}

export async function refuseUndeclaredFiles(root: string, files: Record<string, unknown>, folder = ""): Promise<void> {
  for (const entry of await readdir(join(root, folder), { withFileTypes: true })) {
    const relativePath = folder + entry.name;
    // Object.hasOwn keeps inherited names such as "constructor" from counting as declared. The
    // descriptor needs no entry of its own.
    const isDeclared = relativePath === DESCRIPTOR_FILE || Object.hasOwn(files, relativePath);
    // A link is refused even if its path is declared.
    if (entry.isSymbolicLink() || (entry.isFile() && !isDeclared)) {
      throw new Error(`Screenshot-codegen runtime contains an undeclared file: ${relativePath}`);
    }
    // The slash at the end makes the next level's names match the declared keys on each platform:
    // "bin/" and "tool" give "bin/tool".
    if (entry.isDirectory()) await refuseUndeclaredFiles(root, files, `${relativePath}/`);
  }
}
