import { readFile } from "node:fs/promises";
import { createSerialQueue, type SerialQueue } from "../../../shared/serial-queue.ts";
import { type AtomicFileOptions, writeFileAtomic } from "./atomic-file.ts";

export interface QueuedJsonFile<Value> {
  /** Fails on a damaged file, which is therefore never overwritten. */
  read(): Promise<Value>;
  /** Reads, changes and writes in one turn. `change` returns null to leave the file alone. */
  update(change: (present: Value) => Value | null | Promise<Value | null>): Promise<Value>;
}

export interface QueuedJsonOptions<Value> extends AtomicFileOptions {
  /** The value of a file that doesn't exist yet. */
  empty(): Value;
  /** Checks what was stored; a schema's `parse` fits. */
  parse?(stored: unknown): Value;
}

const queueByPath = new Map<string, SerialQueue>();

/** A JSON file whose writers take turns, however many of these objects name its path, so that no change is lost. */
export function queuedJsonFile<Value>(path: string, options: QueuedJsonOptions<Value>): QueuedJsonFile<Value> {
  const { empty, parse = (stored) => stored as Value, mode } = options;
  const inTurn = queueByPath.get(path) ?? createSerialQueue();
  queueByPath.set(path, inTurn);

  async function read(): Promise<Value> {
    try {
      return parse(JSON.parse(await readFile(path, "utf8")));
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "ENOENT") return empty();
      throw error;
    }
  }

  return {
    read,
    update: (change) =>
      inTurn(async () => {
        const present = await read();
        const changed = await change(present);
        if (changed === null) return present;
        await writeFileAtomic(path, `${JSON.stringify(changed, null, 2)}\n`, { mode });
        return changed;
      }),
  };
}
