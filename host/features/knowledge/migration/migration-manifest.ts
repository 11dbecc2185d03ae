/*
 * Lists the source with a size and hash for each file, and later checks files against those
 * entries. The listing recurses into folders and appends to arrays that the caller owns, so after
 * an error they hold what was found until then.
 */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { hashFileSync } from "../../../core/storage/file-digest.ts";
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
    // Joined with "/" on every platform: "a.md" at the top, "notes/a.md" one folder down.
    const path = pathPrefix ? `${pathPrefix}/${entry.name}` : entry.name;
    if (entry.isFile()) {
      files.push({ path, ...hashFileSync(join(directory, entry.name)) });
      continue;
    }
    // Entries aren't followed, so a link is neither file nor directory and ends up here, whatever
    // it points to.
    if (!entry.isDirectory()) throw new VaultMigrationManifestError(path, `unsupported source entry: ${path}`);
    // Added before its contents, so parents come before their children when the folders are
    // created.
    directories.push(path);
    try {
      collectManifest(join(directory, entry.name), path, directories, files);
    } catch (error) {
      // The innermost folder names the error and those above pass it on: a file in "x/y" that
      // can't be read is reported under "x/y".
      throw error instanceof VaultMigrationManifestError
        ? error
        : new VaultMigrationManifestError(path, errorMessage(error));
    }
  }
}

export function verifyFile(path: string, expected: ManifestFile): boolean {
  if (!pathEntry(path)?.isFile()) return false;
  const { size, sha256 } = hashFileSync(path);
  return size === expected.size && sha256 === expected.sha256;
}
