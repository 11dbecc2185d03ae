// A bundle is one folder with all files of one manifest. The active one is named by a record that is replaced whole.
import { readdirSync, readFileSync, rmSync } from "node:fs";
import { lstat, readFile } from "node:fs/promises";
import { join } from "node:path";
import { isRecord, isText } from "../../../../shared/rules.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { hashFile } from "../../../core/storage/file-digest.ts";
import { type TutorialManifest, validateManifest } from "./manifest.ts";

/** From each name to the absolute path of its verified file. */
export interface TutorialMedia {
  files: Record<string, string>;
}

export interface TutorialBundle {
  schemaVersion: 1;
  directory: string;
  manifest: TutorialManifest;
}

/** Where earlier releases kept the files. */
export const LEGACY_DIRECTORY = "tutorial-media";
const ACTIVE = "active.json";

const isDirectoryName = (name: unknown): name is string =>
  isText(name) && (name === LEGACY_DIRECTORY || /^bundle-[0-9a-f-]{36}$/.test(name));

/** The files of a bundle that is whole; null for any other. */
export async function readBundle(root: string, bundle: unknown): Promise<TutorialMedia | null> {
  try {
    if (!isRecord(bundle) || bundle.schemaVersion !== 1 || !isDirectoryName(bundle.directory)) return null;
    const { hashes } = validateManifest(bundle.manifest);
    const folder = join(root, bundle.directory);
    if (!(await lstat(folder)).isDirectory()) return null;
    const files: Record<string, string> = {};
    for (const [name, hash] of Object.entries(hashes)) {
      files[name] = join(folder, name);
      if (!(await isFileOf(files[name], hash))) return null;
    }
    return { files };
  } catch {
    return null;
  }
}

export const isFileOf = (path: string, hash: string): Promise<boolean> =>
  hashFile(path).then(
    ({ sha256 }) => sha256 === hash,
    () => false,
  );

export async function readActiveBundle(root: string): Promise<TutorialBundle | null> {
  try {
    return JSON.parse(await readFile(join(root, ACTIVE), "utf8"));
  } catch {
    return null;
  }
}

export const activateBundle = (root: string, bundle: TutorialBundle): Promise<void> =>
  writeFileAtomic(join(root, ACTIVE), JSON.stringify(bundle));

/** Only while no page can show their files: at the start. */
export function removeSupersededBundles(root: string): void {
  try {
    const { directory } = JSON.parse(readFileSync(join(root, ACTIVE), "utf8"));
    const superseded = readdirSync(root).filter((name) => isDirectoryName(name) && name !== directory);
    for (const name of superseded) rmSync(join(root, name), { recursive: true, force: true });
  } catch {
    // Nothing was ever kept there, or a file is in use; the next start tries again.
  }
}
