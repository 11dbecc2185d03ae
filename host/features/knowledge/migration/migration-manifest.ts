import { createHash } from "node:crypto";
import { closeSync, openSync, readdirSync, readSync } from "node:fs";
import { join } from "node:path";
import { errorMessage } from "../../../actions/results/run-record.ts";
import type { ManifestFile } from "./migration-journal.ts";
import { pathEntry } from "./migration-paths.ts";

/** An entry of the source can't be listed or hashed. */
export class VaultMigrationManifestError extends Error {
  readonly path: string;

  constructor(path: string, message: string) {
    super(message);
    this.path = path;
  }
}

/** Appends everything below the folder to the two lists, hidden entries included. */
export function collectManifest(
  directory: string,
  pathPrefix: string,
  directories: string[],
  files: ManifestFile[],
): void {
  const entries = readdirSync(directory, { withFileTypes: true }).sort((one, other) =>
    one.name.localeCompare(other.name),
  );
  for (const entry of entries) {
    const path = pathPrefix ? `${pathPrefix}/${entry.name}` : entry.name;
    if (entry.isFile()) {
      files.push({ path, ...hashFile(join(directory, entry.name)) });
      continue;
    }
    if (!entry.isDirectory()) throw new VaultMigrationManifestError(path, `unsupported source entry: ${path}`);
    directories.push(path);
    try {
      collectManifest(join(directory, entry.name), path, directories, files);
    } catch (error) {
      throw error instanceof VaultMigrationManifestError
        ? error
        : new VaultMigrationManifestError(path, errorMessage(error));
    }
  }
}

export function verifyFile(path: string, expected: ManifestFile): boolean {
  if (!pathEntry(path)?.isFile()) return false;
  const { size, sha256 } = hashFile(path);
  return size === expected.size && sha256 === expected.sha256;
}

function hashFile(path: string): { size: number; sha256: string } {
  const digest = createHash("sha256");
  const buffer = Buffer.allocUnsafe(65_536);
  const file = openSync(path, "r");
  try {
    let size = 0;
    for (let read = readSync(file, buffer); read > 0; read = readSync(file, buffer)) {
      digest.update(buffer.subarray(0, read));
      size += read;
    }
    return { size, sha256: digest.digest("hex") };
  } finally {
    closeSync(file);
  }
}
