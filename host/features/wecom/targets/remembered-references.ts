// What the reads of one thread have shown under one login. Only these, and what the user types, can be written to.
import { mkdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { digestOf, parseJson } from "../json.ts";
import { labelOf, type WecomResourceReference } from "./references.ts";

export const WECOM_REFERENCE_TTL_MS = 24 * 60 * 60_000;
const MAX_REFERENCES = 5000;

export const referenceKey = ({ kind, id }: Pick<WecomResourceReference, "kind" | "id">): string => `${kind}:${id}`;

export function isRecent({ capturedAt }: WecomResourceReference): boolean {
  // A negative age means that the clock has gone back since the capture, and such an entry does
  // not count as recent. At exactly 24 hours an entry has expired.
  const age = Date.now() - capturedAt;
  return age >= 0 && age < WECOM_REFERENCE_TTL_MS;
}

export type ReferenceStore = ReturnType<typeof createReferenceStore>;

export function createReferenceStore(folder: string) {
  // An add reads the file, merges and writes it back whole. Without the queue, two adds at once
  // could start from the same list and the later write would lose the other's entries.
  const serial = createSerialQueue();
  // Each pair of binding and session has its own file, and a call without a session uses a
  // separate one for the binding.
  const pathOf = (binding: string, sessionId?: string) =>
    join(folder, `${digestOf(sessionId ? `${binding}:${sessionId}` : binding)}.json`);

  /** A missing or damaged file is an empty list, which allows nothing. */
  async function read(binding: string, sessionId?: string): Promise<WecomResourceReference[]> {
    const stored = parseJson(await readFile(pathOf(binding, sessionId), "utf8").catch(() => ""));
    return Array.isArray(stored) ? stored : [];
  }

  async function add(binding: string, sessionId: string | undefined, seen: WecomResourceReference[]): Promise<void> {
    const known = new Map((await read(binding, sessionId)).map((entry) => [referenceKey(entry), entry]));
    for (const entry of seen) {
      const key = referenceKey(entry);
      const label = labelOf(entry, known.get(key)?.label);
      // Setting an existing key in a Map keeps its old position. Deleting it first moves the entry
      // to the end, so the slice below drops the references that have gone unseen the longest.
      known.delete(key);
      known.set(key, { ...entry, label });
    }
    const newest = [...known.values()].slice(-MAX_REFERENCES);
    await mkdir(folder, { recursive: true, mode: 0o700 });
    await writeFileAtomic(pathOf(binding, sessionId), JSON.stringify(newest), { mode: 0o600 });
  }

  return {
    read,
    async remember(binding: string, sessionId: string | undefined, seen: WecomResourceReference[]): Promise<void> {
      if (seen.length === 0) return;
      // A failed write is reported to the caller, not swallowed, and the original error stays
      // available as the cause.
      await serial(() => add(binding, sessionId, seen)).catch((cause) => {
        throw new Error("WECOM_STORAGE_FAILED", { cause });
      });
    },
  };
}
