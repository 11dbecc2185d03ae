// What the user keeps in Corvanta outlives a damaged or missing file: the damaged one is kept aside, what it held comes
// back as far as possible, and the user hears of it.
import {
  constants,
  copyFileSync,
  existsSync,
  linkSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
} from "node:fs";
import { join } from "node:path";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import { isRecord } from "../../../shared/rules.ts";
import { createSignal } from "../../../shared/signal.ts";
import { uniqueMoment } from "../clock.ts";
import { temporaryName, writeFileAtomicSync, writeFileBesideSync } from "./atomic-file.ts";
import { isRefusedWrite, warnUnwritten } from "./storage-failure.ts";
import { untilFreeSync } from "./until-free.ts";

/** What a file holds, as a heading names it. */
export type HeldContent = Readonly<Record<Language, string>>;

export interface DamagedFile {
  holds: HeldContent;
  /** Where the damaged file lies now; null for one that was missing. */
  keptAt: string | null;
  /** What has come back of its content. What may be the user's own work stays "untouched". */
  restored: "all" | "part" | "nothing" | "untouched";
}

export interface RecoveryOptions<Value> {
  /** Fails on damaged content. Null is for a file that says that it holds nothing, which the user need not hear of. */
  parse(text: string): Value;
  holds: HeldContent;
  /** Reads what is still whole in the damaged text, where there is no copy of it; null if there is nothing. */
  salvage?(text: string): Value | null;
  /** Makes the content anew from what lies around the file, where there is no copy of it; null if that can't be done. */
  rebuild?(): Value | null;
  /** What is written in its place when nothing comes back. There is no file then, unless this is given. */
  otherwise?: string;
}

const untold: DamagedFile[] = [];
const found = createSignal();

/** Tells that there is another one to take. */
export const damagedFileFound = { on: found.on };

/** The damaged files of which the user has not been told. */
export const takeDamagedFiles = (): DamagedFile[] => untold.splice(0);

/** For a store that has kept a damaged file aside by itself. */
export function reportDamaged(file: DamagedFile): void {
  untold.push(file);
  found.emit();
}

export const previousFile = (path: string): string => `${path}.previous`;

/** Files whose content has come back while the disk takes nothing. The function puts it in place, or fails. */
const unwritten = new Map<string, () => void>();

/** Keeps the file as it is beside its successor. To be called before it is replaced. */
export function keepPrevious(path: string): void {
  // A damaged file must not take the place of the copy that it came back from.
  unwritten.get(path)?.();
  const copy = temporaryName(path);
  try {
    linkSync(path, copy);
    renameSync(copy, previousFile(path));
  } catch {
    // There is no file yet, or the disk knows no second names.
    rmSync(copy, { force: true });
  }
}

/** For a file that is seldom written: without an earlier one it keeps a copy of itself. */
export function keepFirst(path: string): void {
  if (!existsSync(previousFile(path))) keepCopy(path);
}

/** For what can't be made again: keeps a copy of the file as it is now. */
export function keepCopy(path: string): void {
  const copy = temporaryName(path);
  try {
    copyFileSync(path, copy, constants.COPYFILE_FICLONE);
    renameSync(copy, previousFile(path));
  } catch {
    // The file itself is saved all the same, and an older copy would bring back what was replaced.
    for (const file of [copy, previousFile(path)]) rmSync(file, { force: true });
  }
}

/**
 * The text of a JSON file that was written with `keepCopy`. A damaged or missing one comes back from the copy; without one
 * it stays as it is.
 */
export function readWithCopy(path: string, holds: HeldContent, parse: (text: string) => unknown): string {
  const sound = readWhole(path, parse) ?? readWhole(path, requireLaterRelease);
  const copy = sound ? null : readWhole(previousFile(path), parse);
  if (copy) recoverFile(path, { parse, holds });
  return (sound ?? copy)?.text ?? readFileSync(path, "utf8");
}

/** Fails unless a later release wrote the text, for a file of version 1. That release can read it again. */
export function requireLaterRelease(text: string): void {
  const stored: unknown = JSON.parse(text);
  if (!isRecord(stored) || !(Number(stored.version) > 1)) throw new Error("No later release wrote this.");
}

export function removeWithCopy(path: string): void {
  for (const file of [previousFile(path), path]) rmSync(file, { force: true });
}

/**
 * For a file that is missing or could not be parsed. Returns what it held before the last change, or null: also while the
 * disk doesn't take it, and the damaged file stays in its place.
 */
export function recoverFile<Value>(path: string, options: RecoveryOptions<Value>): Value | null {
  const { parse, holds, salvage, rebuild, otherwise } = options;
  // Somebody else may have recovered it since.
  const present = readWhole(path, parse);
  if (present) return present.value;
  const damaged = existsSync(path) ? path : previousFile(path);
  // It was never written.
  if (!existsSync(damaged)) return null;
  const textOf = (value: Value) => ({ text: JSON.stringify(value, null, 2), value });
  const previous = readWhole(previousFile(path), parse);
  const part = previous || !salvage ? null : salvage(readFileSync(damaged, "utf8"));
  const rebuilt = previous || part ? null : rebuild?.();
  const restored = previous ?? (part ? textOf(part) : rebuilt ? textOf(rebuilt) : null);
  const replacement = restored?.text ?? otherwise;
  const isMissing = damaged !== path;
  const putInPlace = (): string | null => {
    if (isMissing && replacement !== undefined) writeFileAtomicSync(path, replacement, { mode: modeOf(damaged) });
    const keptAt = isMissing && previous ? null : replaceDamaged(damaged, isMissing ? undefined : replacement);
    // With nothing in the file's place, a copy that is damaged too would be found as another loss.
    if (replacement === undefined && existsSync(previousFile(path))) replaceDamaged(previousFile(path));
    return keptAt;
  };
  const isTold = unwritten.has(path);
  let keptAt = isMissing ? null : path;
  try {
    keptAt = putInPlace();
    unwritten.delete(path);
  } catch (error) {
    if (!isRefusedWrite(error)) throw error;
    warnUnwritten(`What ${path} held has come back, but could not be written.`, error);
    unwritten.set(path, () => {
      // Somebody else may have written it since.
      if (!readWhole(path, parse)) putInPlace();
      unwritten.delete(path);
    });
  }
  const holdsNothing = restored?.value === null;
  if (!isTold && !holdsNothing)
    reportDamaged({ holds, keptAt, restored: part ? "part" : restored ? "all" : "nothing" });
  return restored?.value ?? null;
}

/** Keeps a damaged file from the next write. On a disk that takes nothing it stays where it is. */
export function setAside(path: string): void {
  try {
    replaceDamaged(path);
  } catch (error) {
    if (!isRefusedWrite(error)) throw error;
    warnUnwritten(`The damaged file ${path} could not be set aside.`, error);
  }
}

/** A botched copy can leave folders where files were. Out of their way, the files come back as missing ones do. */
export function setFoldersAside(folder: string): void {
  if (!existsSync(folder)) return;
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    if (entry.isDirectory() && /\.json(?:\.previous)?$/.test(entry.name)) setAside(join(folder, entry.name));
  }
}

/** Returns where the damaged file lies now. */
function replaceDamaged(path: string, replacement?: string): string {
  const keptAt = `${path}.corrupt-${uniqueMoment()}`;
  if (replacement === undefined) renameSync(path, keptAt);
  else {
    const settle = (temporary: string) => {
      // Moved away, it would count as never written after a kill.
      keepAs(path, keptAt);
      untilFreeSync(() => renameSync(temporary, path));
    };
    writeFileBesideSync(path, replacement, settle, { mode: modeOf(path) });
  }
  console.warn(`A damaged file is kept as ${keptAt}.`);
  return keptAt;
}

/** Keeps the file under a second name too, which takes no room on most disks. */
export function keepAs(path: string, name: string): void {
  try {
    linkSync(path, name);
  } catch {
    // Some disks know no second names.
    copyFileSync(path, name);
  }
}

const modeOf = (path: string) => statSync(path).mode & 0o777;

function readWhole<Value>(path: string, parse: (text: string) => Value): { text: string; value: Value } | null {
  try {
    const text = readFileSync(path, "utf8");
    return { text, value: parse(text) };
  } catch (error) {
    // A failing disk says nothing about the file.
    const { code, syscall } = error as NodeJS.ErrnoException;
    if (syscall !== undefined && code !== "ENOENT") throw error;
    return null;
  }
}
