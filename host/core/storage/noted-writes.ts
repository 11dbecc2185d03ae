// What a kill leaves of a write in a folder of the user would stay there for good: no start looks through those folders.
// So such a write leaves a note in the data folder first.
import { mkdirSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { rm, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";

let folder: string | undefined;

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
    if (basename(temporary).endsWith(name)) rmSync(temporary, { force: true });
    rmSync(note);
  }
  folder = notesFolder;
}

/** Notes a temporary file, whose name ends in a random id and ".tmp", until `write` has ended. */
export async function noted<Result>(temporary: string, write: () => Promise<Result>): Promise<Result> {
  const note = folder && join(folder, basename(temporary).slice(-"00000000-0000-0000-0000-000000000000.tmp".length));
  // The user's file counts for more than a tidy folder.
  if (note) await writeFile(note, temporary).catch(() => {});
  try {
    return await write();
  } finally {
    if (note) await rm(note, { force: true }).catch(() => {});
  }
}
