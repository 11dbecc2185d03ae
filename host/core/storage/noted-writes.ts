// What a kill leaves of a write would stay for good in the folders that no start looks through, such as the user's own. So a
// write there leaves a note in the data folder first.
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { rm, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";

let folder: string | undefined;
/** The folders that each start clears, and in which most is written. */
const cleared = new Set<string>();

const nameLength = "00000000-0000-0000-0000-000000000000.tmp".length;

/** Removes what a killed process was writing to the folder's files; only for a start, before the first write. */
export function removeAbandonedWrites(folder: string): void {
  cleared.add(folder);
  if (!existsSync(folder)) return;
  for (const name of readdirSync(folder)) {
    if (/\.[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}\.tmp$/.test(name)) rmSync(join(folder, name), { force: true });
  }
}

/** For a start, before the first write: removes what killed writes have left, and keeps the notes of the next ones. */
export function keepWriteNotes(notesFolder: string): void {
  try {
    mkdirSync(notesFolder, { recursive: true });
  } catch {
    // A full disk must not keep the workbench from opening.
    return;
  }
  for (const name of readdirSync(notesFolder)) {
    const note = join(notesFolder, name);
    const temporary = readFileSync(note, "utf8");
    // A note that is damaged must not name another file.
    if (basename(temporary).endsWith(name)) rmSync(temporary, { recursive: true, force: true });
    rmSync(note);
  }
  folder = notesFolder;
}

/** Notes a temporary file or folder, whose name ends in a random id and ".tmp", until `write` has ended. */
export async function noted<Result>(temporary: string, write: () => Promise<Result>): Promise<Result> {
  const note = noteOf(temporary);
  // The user's file counts for more than a tidy folder.
  if (note) await writeFile(note, temporary).catch(() => {});
  try {
    return await write();
  } finally {
    if (note) await rm(note, { force: true }).catch(() => {});
  }
}

export function notedSync(temporary: string, write: () => void): void {
  const note = noteOf(temporary);
  try {
    if (note) writeFileSync(note, temporary);
  } catch {
    // As above.
  }
  try {
    write();
  } finally {
    if (note) rmSync(note, { force: true });
  }
}

function noteOf(temporary: string): string | undefined {
  return folder && !cleared.has(dirname(temporary)) ? join(folder, basename(temporary).slice(-nameLength)) : undefined;
}
