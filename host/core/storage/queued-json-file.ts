import { readFile } from "node:fs/promises";
import { createSerialQueue, type SerialQueue } from "../../../shared/serial-queue.ts";
import { type AtomicFileOptions, writeFileAtomic } from "./atomic-file.ts";
import { keepFirst, keepPrevious, type RecoveryOptions, recoverFile } from "./damaged-files.ts";

export interface QueuedJsonFile<Value> {
  /** A damaged file is never overwritten: it is kept aside where the options say what it holds, and else this fails. */
  read(): Promise<Value>;
  /** Reads, changes and writes in one turn. `change` returns null to leave the file alone. */
  update(change: (present: Value) => Value | null | Promise<Value | null>): Promise<Value>;
}

export interface QueuedJsonOptions<Value> extends AtomicFileOptions {
  /** The value of a file that doesn't exist yet. */
  empty(): Value;
  /** Checks what was stored; a schema's `parse` fits. */
  parse?(stored: unknown): Value;
  /** For what the user would miss: each change keeps the file before it, which comes back should the file be damaged. */
  recovery?: Omit<RecoveryOptions<Value>, "parse">;
}

const queueByPath = new Map<string, SerialQueue>();

/** A JSON file whose writers take turns, however many of these objects name its path, so that no change is lost. */
export function queuedJsonFile<Value>(path: string, options: QueuedJsonOptions<Value>): QueuedJsonFile<Value> {
  const { empty, parse = (stored) => stored as Value, mode, recovery } = options;
  const parseText = (text: string) => parse(JSON.parse(text));
  const inTurn = queueByPath.get(path) ?? createSerialQueue();
  queueByPath.set(path, inTurn);

  async function read(): Promise<Value> {
    try {
      return parseText(await readFile(path, "utf8"));
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      const isMissing = code === "ENOENT";
      if (isMissing && !recovery) return empty();
      if (!recovery || (code !== undefined && !isMissing)) throw error;
      return recoverFile(path, { ...recovery, parse: parseText }) ?? empty();
    }
  }

  return {
    read,
    update: (change) =>
      inTurn(async () => {
        const present = await read();
        const changed = await change(present);
        if (changed === null) return present;
        if (recovery) keepPrevious(path);
        await writeFileAtomic(path, `${JSON.stringify(changed, null, 2)}\n`, { mode });
        if (recovery) keepFirst(path);
        return changed;
      }),
  };
}
