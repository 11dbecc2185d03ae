import * as nodeFiles from "node:fs";
import { readFile } from "node:fs/promises";
import { isAbsolute, relative, resolve } from "node:path";
import {
  keepFirst,
  keepPrevious,
  previousFile,
  type RecoveryOptions,
  recoverFile,
  setAside,
} from "../../../core/storage/damaged-files.ts";
import { untilFreeSync } from "../../../core/storage/until-free.ts";

/** What the records need of a file system. */
export type SyncFiles = Pick<
  typeof nodeFiles,
  "existsSync" | "mkdirSync" | "readFileSync" | "renameSync" | "rmSync" | "writeFileSync"
>;

export interface RecordFilesOptions {
  fs?: SyncFiles | undefined;
  /** What a name that leads out of the folder fails with. */
  outsideMessage: string;
}

export type RecordFiles = ReturnType<typeof createRecordFiles>;

/** Reads and writes the JSON files of one folder. */
export function createRecordFiles(root: string, { fs = nodeFiles, outsideMessage }: RecordFilesOptions) {
  function pathOf(name: string): string {
    const path = resolve(root, name);
    const below = relative(resolve(root), path);
    if (below === "" || /^\.\.($|[\\/])/.test(below) || isAbsolute(below)) throw new Error(outsideMessage);
    return path;
  }
  const temporary = (name: string) => `${pathOf(name)}.tmp`;

  /** Makes the new content ready beside the file, so that a full disk is met before anything is replaced. */
  function prepare(name: string, value: unknown, indent = 2): void {
    fs.mkdirSync(root, { recursive: true });
    try {
      fs.writeFileSync(temporary(name), JSON.stringify(value, null, indent), { flush: true });
    } catch (error) {
      fs.rmSync(temporary(name), { force: true });
      throw error;
    }
  }
  const putInPlace = (name: string) => untilFreeSync(() => fs.renameSync(temporary(name), pathOf(name)));

  /** Null if the file is missing. */
  function readBytes(name: string): Buffer | null {
    try {
      return fs.readFileSync(pathOf(name));
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "ENOENT") return null;
      throw error;
    }
  }

  return {
    prepare,
    putInPlace,
    discardPrepared: (name: string) => fs.rmSync(temporary(name), { force: true }),
    versionOf(name: string): string {
      const stats = nodeFiles.statSync(pathOf(name), { throwIfNoEntry: false });
      return stats ? [stats.ino, stats.size, stats.mtimeMs].join() : "missing";
    },
    has: (name: string) => fs.existsSync(pathOf(name)),
    readInBackground: (name: string): Promise<Buffer | null> => readFile(pathOf(name)).catch(() => null),
    readText: (name: string) => readBytes(name)?.toString() ?? null,
    write(name: string, value: unknown, indent?: number): void {
      prepare(name, value, indent);
      putInPlace(name);
    },
    remove: (name: string) => fs.rmSync(pathOf(name), { force: true }),
    keepPrevious: (name: string) => keepPrevious(pathOf(name)),
    keepFirst: (name: string) => keepFirst(pathOf(name)),
    forgetPrevious: (name: string) => fs.rmSync(previousFile(pathOf(name)), { force: true }),
    recover: <Value>(name: string, options: RecoveryOptions<Value>): Value | null => recoverFile(pathOf(name), options),
    /** Keeps a file that can't be read from being written over. */
    moveAside(name: string): void {
      setAside(pathOf(name));
    },
  };
}
