import { once } from "node:events";
import { setImmediate as nextTurn } from "node:timers/promises";
import type { Parser } from "tar";

/** The reader unpacks all that it is given at once: small slices bound its memory, and the time that it holds the host. */
const SLICE_BYTES = 64 * 1024;

/** Gives an archive in memory to its reader, and resolves when the reader has come to its last event. */
export async function feedArchive(reader: Parser, archive: Uint8Array, lastEvent: string): Promise<void> {
  const failures: unknown[] = [];
  reader.on("error", (error) => failures.push(error));
  const ended = once(reader, lastEvent).catch(() => {});
  const bytes = Buffer.from(archive.buffer, archive.byteOffset, archive.byteLength);
  for (let at = 0; at < bytes.length && failures.length === 0; at += SLICE_BYTES) {
    const hasRoom = reader.write(bytes.subarray(at, at + SLICE_BYTES));
    await (hasRoom ? nextTurn() : Promise.race([new Promise((resolve) => reader.once("drain", resolve)), ended]));
  }
  if (failures.length === 0) reader.end();
  await ended;
  if (failures.length > 0) throw failures[0];
}
