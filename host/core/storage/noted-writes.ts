// What a kill leaves of a write would stay for good in the folders that no start looks through, such as the user's own. So a
// write there leaves a note in the data folder first.
import { existsSync, lstatSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { rm, utimes, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { getEnvironmentData, setEnvironmentData } from "node:worker_threads";

interface WriteNotes {
  folder?: string;
  /** The folders that each start clears, and in which most is written. */
  readonly cleared: Set<string>;
}

/** Each thread takes over those of the host as it starts. */
const writeNotes = (getEnvironmentData("writeNotes") as WriteNotes | undefined) ?? { cleared: new Set() };

const nameLength = "00000000-0000-0000-0000-000000000000.tmp".length;

/** While it writes, a process renews what tells of it this often. */
const beatMs = 500;
/** What was changed so long after that is not the process's own work: some disks count time in steps of two seconds. */
const toleranceMs = 2_000;

/** Removes what a killed process was writing to the folder's files; only for a start, before the first write. */
export function removeAbandonedWrites(folder: string): void {
  writeNotes.cleared.add(folder);
  if (!existsSync(folder)) return;
  for (const name of namesIn(folder)) {
    if (!/\.[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}\.tmp$/.test(name)) continue;
    orNextTime(() => rmSync(join(folder, name), { force: true }));
  }
}

/** For a start, before the first write: removes what killed writes have left, and keeps the notes of the next ones. */
export function keepWriteNotes(notesFolder: string): void {
  writeNotes.folder = notesFolder;
  setEnvironmentData("writeNotes", writeNotes);
  try {
    mkdirSync(notesFolder, { recursive: true });
  } catch {
    // A full disk must not keep the workbench from opening.
  }
  for (const name of namesIn(notesFolder)) orNextTime(() => settle(join(notesFolder, name)));
}

function settle(note: string): void {
  const temporary = readFileSync(note, "utf8");
  // A note that is damaged must not name another file.
  if (basename(temporary).endsWith(basename(note)) && !isWorkedOnSince(note, temporary)) {
    rmSync(temporary, { recursive: true, force: true });
  }
  rmSync(note);
}

/** True for what the user has worked on since its writer renewed the note for the last time: it is theirs now. */
const isWorkedOnSince = (note: string, path: string): boolean =>
  isChangedAfter(path, statSync(note).mtimeMs + toleranceMs);

function isChangedAfter(path: string, time: number): boolean {
  const stats = lstatSync(path, { throwIfNoEntry: false });
  if (!stats) return false;
  if (stats.mtimeMs > time) return true;
  return stats.isDirectory() && readdirSync(path).some((name) => isChangedAfter(join(path, name), time));
}

/** No leftover may keep the workbench from opening, whatever the disk says to it. */
function orNextTime(clear: () => void): void {
  try {
    clear();
  } catch (error) {
    console.warn("A leftover of a write stays until the next start:", (error as Error).message);
  }
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}

/** Notes a temporary file or folder, whose name should end in a random id and ".tmp", until `write` has ended. */
export async function noted<Result>(temporary: string, write: () => Promise<Result>): Promise<Result> {
  const note = noteOf(temporary);
  if (!note) return write();
  // The user's file counts for more than a tidy folder.
  await writeFile(note, temporary).catch(() => {});
  try {
    return await whileRenewed(note, write);
  } finally {
    await rm(note, { force: true }).catch(() => {});
  }
}

/** Keeps the file that tells of a write as young as the write's last moment. */
async function whileRenewed<Result>(note: string, write: () => Promise<Result>): Promise<Result> {
  const beat = setInterval(() => void utimes(note, new Date(), new Date()).catch(() => {}), beatMs);
  try {
    return await write();
  } finally {
    clearInterval(beat);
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
    if (note) orNextTime(() => rmSync(note, { force: true }));
  }
}

function noteOf(temporary: string): string | undefined {
  const { folder, cleared } = writeNotes;
  return folder && !cleared.has(dirname(temporary)) ? join(folder, basename(temporary).slice(-nameLength)) : undefined;
}
