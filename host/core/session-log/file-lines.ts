// Reads files of any size line by line, holding one piece of them at a time.
import { closeSync, fstatSync, openSync, readSync } from "node:fs";

const pieceLength = 256 * 1024;
/** A start reads the last line of every log there is. */
const endLength = 8 * 1024;
const lineFeed = 10;

export interface FileLine {
  /** Without the line feed; the memory serves again for the next line. */
  bytes: Buffer;
  /** Where the line begins in the file. */
  start: number;
}

export function* linesOf(path: string): Generator<FileLine> {
  const file = openSync(path, "r");
  try {
    let buffer = Buffer.allocUnsafe(pieceLength);
    let filled = 0;
    let position = 0;
    for (;;) {
      const read = readSync(file, buffer, filled, buffer.length - filled, null);
      if (read === 0) break;
      filled += read;
      const held = buffer.subarray(0, filled);
      let start = 0;
      for (let end = held.indexOf(lineFeed); end >= 0; end = held.indexOf(lineFeed, start)) {
        yield { bytes: held.subarray(start, end), start: position + start };
        start = end + 1;
      }
      position += start;
      filled -= start;
      const roomier = filled === buffer.length ? Buffer.allocUnsafe(buffer.length * 2) : buffer;
      held.copy(roomier, 0, start);
      buffer = roomier;
    }
    if (filled > 0) yield { bytes: buffer.subarray(0, filled), start: position };
  } finally {
    closeSync(file);
  }
}

/** The lines from the last to the first. */
export function* linesFromEnd(path: string): Generator<Buffer> {
  const file = openSync(path, "r");
  try {
    let unread = fstatSync(file).size;
    let held = Buffer.alloc(0);
    for (let step = endLength; unread > 0; step = Math.min(step * 4, pieceLength)) {
      // The pieces grow with a long line, so that it is not copied once for each of them.
      const length = Math.min(unread, Math.max(step, held.length));
      unread -= length;
      const buffer = Buffer.allocUnsafe(length + held.length);
      readSync(file, buffer, 0, length, unread);
      held.copy(buffer, length);
      let end = buffer.length;
      while (end > 0) {
        const before = buffer.lastIndexOf(lineFeed, end - 1);
        if (before < 0) break;
        yield buffer.subarray(before + 1, end);
        end = before;
      }
      held = buffer.subarray(0, end);
    }
    yield held;
  } finally {
    closeSync(file);
  }
}

export function readPart(path: string, start: number, length: number): Buffer {
  const file = openSync(path, "r");
  try {
    const bytes = Buffer.allocUnsafe(length);
    return bytes.subarray(0, readSync(file, bytes, 0, length, start));
  } finally {
    closeSync(file);
  }
}
