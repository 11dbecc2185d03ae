/*
 * Judges from the disk whether a component is installed, and keeps its receipt. Each version lives
 * in root/id/version, with the receipt beside a payload folder that holds the runtime. Reading
 * compares the receipt with the catalog's definition and then looks at the payload, and a failure
 * on the way counts as not installed. Pruning works on the same layout and removes older version
 * folders.
 */
import { lstatSync, readFileSync, statSync } from "node:fs";
import { readdir, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { isNonBlank } from "../../../../shared/rules.ts";
import { type FileDigest, hashFileSync, sameDigest } from "../../../core/storage/file-digest.ts";
import type { ComponentResourceDefinition, PinnedFile } from "../catalog/definition.ts";

const receiptFile = "component-receipt.json";

export interface ComponentInstallation {
  id: string;
  version: string;
  installationPath: string;
  runtimePath: string;
  runtimeDescriptor?: PinnedFile;
  installedAt: string;
}

export const versionFolder = (root: string, { id, version }: ComponentResourceDefinition): string =>
  join(root, id, version);

const runtimeFolder = (folder: string, { runtimeRoot }: ComponentResourceDefinition) =>
  join(folder, "payload", runtimeRoot);

/**
 * Both the writer and the reader build on these members. Changing one here makes the receipts
 * already on disk stop matching, and their components count as not installed.
 */
function receiptOf({ id, version, archive, runtimeRoot }: ComponentResourceDefinition) {
  return { schemaVersion: 1, id, version, sha256: archive.sha256, size: archive.size, runtimeRoot };
}

/** Returns null unless the component is there as the catalog describes it. */
export function readComponentInstallation(
  root: string,
  definition: ComponentResourceDefinition,
): ComponentInstallation | null {
  const { id, version, runtimeRoot, runtimeDescriptor } = definition;
  const installationPath = versionFolder(root, definition);
  try {
    // The definition's runtimeRoot comes first and is only a default: a receipt without that
    // member still matches, while one that names another root overrides it and fails.
    const receipt = { runtimeRoot, ...JSON.parse(readFileSync(join(installationPath, receiptFile), "utf8")) };
    // Strict equality suffices because the values are plain strings and numbers. Further members
    // of the receipt are ignored here. A new archive hash under the same version is enough to make
    // the old installation invalid.
    const matches = Object.entries(receiptOf(definition)).every(([key, value]) => receipt[key] === value);
    if (!matches || !isNonBlank(receipt.installedAt)) return null;
    requireCompletePayload(installationPath, definition);
    const runtimePath = runtimeFolder(installationPath, definition);
    // The descriptor's pin is taken from the definition and not from the receipt, so later checks
    // measure the files against the catalog.
    return { id, version, installationPath, runtimePath, runtimeDescriptor, installedAt: receipt.installedAt };
  } catch {
    // Whatever is missing or damaged is installed again.
    return null;
  }
}

/**
 * Throws at the first thing that is absent. Required files need only exist as files; the content
 * is compared for the pinned descriptor alone, which keeps this quick enough to run at each
 * lookup.
 */
export function requireCompletePayload(folder: string, definition: ComponentResourceDefinition): void {
  const { id, requiredFiles = [], runtimeDescriptor: pin } = definition;
  const runtimePath = runtimeFolder(folder, definition);
  // A missing entry gives undefined instead of an exception, so the caller can word its own error.
  // Links are followed here, unlike in matchesPin.
  const find = (relativePath: string) => statSync(join(runtimePath, relativePath), { throwIfNoEntry: false });
  if (!find(".")?.isDirectory()) throw new Error(`Component resource ${id} lacks its runtime root.`);
  const missing = requiredFiles.find((file) => !find(file)?.isFile());
  if (missing) throw new Error(`Component resource ${id} lacks a required file: ${missing}`);
  if (pin && !matchesPin(join(runtimePath, pin.relativePath), pin)) {
    throw new Error(`Component resource ${id} does not match its pinned runtime descriptor.`);
  }
}

/** A link never matches. The size comes first, so the catalog bounds how much is read. */
export function matchesPin(path: string, pin: FileDigest): boolean {
  const entry = lstatSync(path, { throwIfNoEntry: false });
  return entry?.isFile() === true && entry.size === pin.size && sameDigest(hashFileSync(path), pin);
}

/**
 * The receipt marks a folder as complete: without it the reader fails to open the file and returns
 * null.
 */
export function writeComponentInstallationReceipt(
  staging: string,
  definition: ComponentResourceDefinition,
  installedAt: string,
): Promise<void> {
  const receipt = { ...receiptOf(definition), installedAt };
  return writeFile(join(staging, receiptFile), `${JSON.stringify(receipt, null, 2)}\n`);
}

/** Keeps the current version and the most recently changed of the others. */
export async function pruneComponentVersions(
  root: string,
  { id, version }: ComponentResourceDefinition,
  previousKept = 1,
): Promise<void> {
  const entries = await readdir(join(root, id), { withFileTypes: true });
  // Only real directories are candidates; files and links beside them are left alone.
  const paths = entries
    .filter((one) => one.isDirectory() && one.name !== version)
    .map(({ name }) => join(root, id, name));
  const previous = await Promise.all(paths.map(async (path) => ({ path, changedAt: (await stat(path)).mtimeMs })));
  previous.sort((one, other) => other.changedAt - one.changedAt);
  // The newest come first, so the slice holds those to remove. With one kept and folders changed
  // at 300, 200 and 100, the one of 300 stays and the other two go.
  for (const { path } of previous.slice(previousKept)) await rm(path, { recursive: true, force: true });
}
