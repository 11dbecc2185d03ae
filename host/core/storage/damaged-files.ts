// What the user keeps in Corvanta outlives a damaged file: the file is kept aside, what it held comes back as far as
// possible, and the user hears of it.
import { copyFileSync, linkSync, readFileSync, renameSync, rmSync } from "node:fs";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import { createSignal } from "../../../shared/signal.ts";
import { uniqueMoment } from "../clock.ts";
import { temporaryName, writeFileAtomicSync } from "./atomic-file.ts";

/** What a file holds, as a heading names it. */
export type HeldContent = Readonly<Record<Language, string>>;

export interface DamagedFile {
  holds: HeldContent;
  /** Where the damaged file lies now. */
  keptAt: string;
  isRestored: boolean;
}

export interface RecoveryOptions<Value> {
  /** Fails on damaged content. */
  parse(text: string): Value;
  holds: HeldContent;
  /** Makes the content anew from what lies around the file, where there is no copy of it; null if that can't be done. */
  rebuild?(): Value | null;
}

const untold: DamagedFile[] = [];
const found = createSignal();

/** Tells that there is another one to take. */
export const damagedFileFound = { on: found.on };

/** The damaged files of which the user has not been told. */
export const takeDamagedFiles = (): DamagedFile[] => untold.splice(0);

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

/** For a file that could not be parsed. Returns what it held before the last change, or null. */
export function recoverFile<Value>(path: string, { parse, holds, rebuild }: RecoveryOptions<Value>): Value | null {
  // Somebody else may have recovered it since.
  const present = readWhole(path, parse);
  if (present) return present.value;
  const previous = readWhole(previousFile(path), parse);
  const rebuilt = previous ? null : rebuild?.();
  const restored = previous ?? (rebuilt ? { text: JSON.stringify(rebuilt, null, 2), value: rebuilt } : null);
  const keptAt = setAside(path, restored?.text);
  untold.push({ holds, keptAt, isRestored: restored !== null });
  found.emit();
  return restored?.value ?? null;
}

/** Keeps a damaged file from the next write, and returns where it lies now. */
export function setAside(path: string, replacement?: string): string {
  const keptAt = `${path}.corrupt-${uniqueMoment()}`;
  if (replacement === undefined) renameSync(path, keptAt);
  else {
    // Moved away first, it would count as never written after a kill.
    copyFileSync(path, keptAt);
    writeFileAtomicSync(path, replacement);
  }
  console.warn(`A damaged file is kept as ${keptAt}.`);
  return keptAt;
}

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
