// What the user keeps in Corvanta outlives a damaged or missing file: the damaged one is kept aside, what it held comes
// back as far as possible, and the user hears of it.
import { constants, copyFileSync, existsSync, linkSync, readFileSync, renameSync, rmSync, statSync } from "node:fs";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import { isRecord } from "../../../shared/rules.ts";
import { createSignal } from "../../../shared/signal.ts";
import { uniqueMoment } from "../clock.ts";
import { temporaryName, writeFileAtomicSync } from "./atomic-file.ts";

/** What a file holds, as a heading names it. */
export type HeldContent = Readonly<Record<Language, string>>;

export interface DamagedFile {
  holds: HeldContent;
  /** Where the damaged file lies now; null for one that was missing. */
  keptAt: string | null;
  /** What has come back of its content. */
  restored: "all" | "part" | "nothing";
}

export interface RecoveryOptions<Value> {
  /** Fails on damaged content. */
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

/** Keeps the file as it is beside its successor. To be called before it is replaced. */
export function keepPrevious(path: string): void {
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
  const isSound = readWhole(path, parse) || readWhole(path, requireLaterRelease);
  if (!isSound && readWhole(previousFile(path), parse)) recoverFile(path, { parse, holds });
  return readFileSync(path, "utf8");
}

/** Fails unless a later release wrote the text, for a file of version 1. That release can read it again. */
export function requireLaterRelease(text: string): void {
  const stored: unknown = JSON.parse(text);
  if (!isRecord(stored) || !(Number(stored.version) > 1)) throw new Error("No later release wrote this.");
}

export function removeWithCopy(path: string): void {
  for (const file of [previousFile(path), path]) rmSync(file, { force: true });
}

/** For a file that is missing or could not be parsed. Returns what it held before the last change, or null. */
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
  if (isMissing && replacement !== undefined) writeFileAtomicSync(path, replacement, { mode: modeOf(damaged) });
  const keptAt = isMissing && previous ? null : setAside(damaged, isMissing ? undefined : replacement);
  reportDamaged({ holds, keptAt, restored: part ? "part" : restored ? "all" : "nothing" });
  return restored?.value ?? null;
}

/** Keeps a damaged file from the next write, and returns where it lies now. */
export function setAside(path: string, replacement?: string): string {
  const keptAt = `${path}.corrupt-${uniqueMoment()}`;
  if (replacement === undefined) renameSync(path, keptAt);
  else {
    // Moved away first, it would count as never written after a kill.
    copyFileSync(path, keptAt);
    writeFileAtomicSync(path, replacement, { mode: modeOf(path) });
  }
  console.warn(`A damaged file is kept as ${keptAt}.`);
  return keptAt;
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
