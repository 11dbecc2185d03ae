import { letOthersRun } from "../time-slices.ts";
import { linesOf } from "./file-lines.ts";
import type { LinePlace, LogFileIndex } from "./log-file-index.ts";
import { parseSessionEvent, type SessionEvent } from "./session-event.ts";
import { changedLine, digestOfPiece, referencesIn } from "./shared-texts.ts";

const pieceLength = 256 * 1024;
const lineFeed = Buffer.from("\n");

/** A line that has become shorter or is gone, by its old place. */
export interface Cut {
  start: number;
  bytes: number;
}

export interface LogPart {
  path: string;
  end: number;
  /** The index of the file, which others go on with. */
  index: LogFileIndex;
}

type Shorten = (event: SessionEvent) => SessionEvent;

/** The part with the events of a type as `shorten` returns them, and without the texts that none refers to any more. */
export async function* withShorterEvents(
  part: LogPart,
  type: string,
  shorten: Shorten,
  /** Gets what has been cut. */
  cuts: Cut[],
): AsyncGenerator<Uint8Array> {
  const needed = new Set<string>();
  for await (const { line } of inSlices(shorterLines(part, type, shorten))) {
    for (const digest of referencesIn(line)) needed.add(digest);
  }

  let pieces: Buffer[] = [];
  let length = 0;
  for await (const { line, start, bytes } of inSlices(shorterLines(part, type, shorten))) {
    // A crash can have torn the last one.
    const ending = start + bytes < part.end ? lineFeed : Buffer.alloc(0);
    const piece = digestOfPiece(line);
    // One that was written again later is found there.
    const isKept = piece === undefined || (needed.has(piece) && part.index.pieces.get(piece)?.start === start);
    if (!isKept) {
      cuts.push({ start, bytes: bytes + ending.length });
      continue;
    }
    if (line.length !== bytes) cuts.push({ start, bytes: bytes - line.length });
    // The memory of a line serves again for the next one.
    pieces.push(Buffer.from(line), ending);
    length += line.length;
    if (length < pieceLength) continue;
    yield Buffer.concat(pieces);
    pieces = [];
    length = 0;
  }
  yield Buffer.concat(pieces);
}

interface ShorterLine {
  line: Buffer;
  /** Where the old line begins, and how long it is. */
  start: number;
  bytes: number;
}

function* shorterLines({ path, end }: LogPart, type: string, shorten: Shorten): Generator<ShorterLine> {
  for (const { bytes, start } of linesOf(path)) {
    if (start >= end) return;
    const event = bytes.includes(type) ? parseSessionEvent(bytes.toString()) : undefined;
    const line = event?.type === type ? changedLine(bytes, shorten(event)) : bytes;
    yield { line, start, bytes: bytes.length };
  }
}

/** Lets others run after each piece of the file. */
async function* inSlices(lines: Iterable<ShorterLine>): AsyncGenerator<ShorterLine> {
  let length = 0;
  for (const line of lines) {
    yield line;
    length += line.bytes;
    if (length < pieceLength) continue;
    length = 0;
    await letOthersRun();
  }
}

/** Moves the places that the index knows to where the cuts have left them. */
export function moveIndex({ places, pieces }: LogFileIndex, cuts: readonly Cut[]): void {
  movePlaces(places, cuts);
  movePlaces(pieces, cuts);
}

function movePlaces(places: Map<string, LinePlace>, cuts: readonly Cut[]): void {
  let passed = 0;
  let moved = 0;
  // In the order of the file.
  for (const [name, place] of places) {
    for (; passed < cuts.length && cuts[passed]!.start < place.start; passed++) moved += cuts[passed]!.bytes;
    if (cuts[passed]?.start === place.start) place.length -= cuts[passed]!.bytes;
    place.start -= moved;
    // The whole line was cut.
    if (place.length <= 0) places.delete(name);
  }
}
