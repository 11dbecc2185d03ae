/*
 * Turns the inputs of a migration into absolute paths, refuses combinations that can't work, and
 * provides the link checks used before files are touched.
 */
import { lstatSync } from "node:fs";
import { basename, dirname, isAbsolute, join, resolve } from "node:path";
import { isInside } from "../../../core/path-identity.ts";

export interface MigrationPaths {
  source: string;
  target: string;
  journalPath: string;
}

/** A path runs through a symbolic link or junction. */
export class VaultMigrationPathError extends Error {
  readonly path: string;

  constructor(path: string) {
    super(`refusing symlink or junction path: ${path}`);
    this.path = path;
  }
}

export function validateMigrationPaths(
  sourceInput: string,
  targetInput: string,
  journalInput?: string,
): MigrationPaths {
  const source = validateAbsolutePath(sourceInput, "source");
  const target = validateAbsolutePath(targetInput, "target");
  const parent = dirname(target);
  // By default beside the target: for "/data/new" it is "/data/.new.vault-migration.json".
  const journalPath = validateAbsolutePath(
    journalInput ?? join(parent, `.${basename(target)}.vault-migration.json`),
    "journal",
  );
  if (!isInside(journalPath, parent)) throw new Error("journal path must be contained by the target parent directory");
  // For one and the same folder both sides are true and it passes, to be reported later as
  // skipped. With nested folders just one side is true.
  if (isInside(source, target) !== isInside(target, source))
    throw new Error("source and target must not contain each other");
  return { source, target, journalPath };
}

function validateAbsolutePath(path: string, label: string): string {
  // Tested before `resolve`, which would quietly join a relative path to the working directory.
  if (!isAbsolute(path) || path.includes("\0")) throw new Error(`${label} must be an absolute path`);
  return resolve(path);
}

/** Doesn't follow links, so a dangling one counts as an entry. */
export const pathEntry = (path: string) => lstatSync(path, { throwIfNoEntry: false });

/**
 * Climbs from the path to the root, where `dirname` returns its own argument. Steps that don't
 * exist are passed over, so a target can be checked before it is created.
 */
export function assertSafePath(path: string): void {
  for (let step = resolve(path); step !== dirname(step); step = dirname(step)) {
    if (pathEntry(step)?.isSymbolicLink()) throw new VaultMigrationPathError(path);
  }
}
