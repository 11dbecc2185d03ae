import { letOthersRun } from "../time-slices.ts";
import { linesOf } from "./file-lines.ts";
import type { LogFileIndex } from "./log-file-index.ts";
import { parseSessionEvent, type SessionEvent } from "./session-event.ts";

const pieceLength = 256 * 1024;
const lineFeed = Buffer.from("\n");

/** A line that has become shorter, by its old place. */
export interface Cut {
  start: number;
  bytes: number;
}

/** The file up to `end`, with the events of the type as `shorten` returns them. Notes each cut. */
export async function* withShorterEvents(
  path: string,
  end: number,
  type: string,
  shorten: (event: SessionEvent) => SessionEvent,
  cuts: Cut[],
): AsyncGenerator<Uint8Array> {
  let pieces: Buffer[] = [];
  let length = 0;
  for (const { bytes, start } of linesOf(path)) {
    if (start >= end) break;
    const event = bytes.includes(type) ? parseSessionEvent(bytes.toString()) : undefined;
    const line = Buffer.from(event?.type === type ? JSON.stringify(shorten(event)) : bytes);
    if (line.length !== bytes.length) cuts.push({ start, bytes: bytes.length - line.length });
    pieces.push(line);
    // A crash can have torn the last one.
    if (start + bytes.length < end) pieces.push(lineFeed);
    length += line.length;
    if (length < pieceLength) continue;
    yield Buffer.concat(pieces);
    pieces = [];
    length = 0;
    await letOthersRun();
  }
  yield Buffer.concat(pieces);
}

/** Moves the places that the index knows to where the cuts have left them. */
export function moveIndex({ places }: LogFileIndex, cuts: readonly Cut[]): void {
  let passed = 0;
  let moved = 0;
  // In the order of the file.
  for (const place of places.values()) {
    for (; passed < cuts.length && cuts[passed]!.start < place.start; passed++) moved += cuts[passed]!.bytes;
    if (cuts[passed]?.start === place.start) place.length -= cuts[passed]!.bytes;
    place.start -= moved;
  }
}
