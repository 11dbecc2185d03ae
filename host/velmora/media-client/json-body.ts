// Encodes a request in slices: a film of the largest size would hold the host for half a second.
import { randomUUID } from "node:crypto";
import { mapInSlices, piecesOf } from "../../core/time-slices.ts";

/** Divisible by three, so that no piece but the last ends in padding. */
const PIECE_BYTES = 96 * 1024;

/** Becomes a text: `start`, and then the bytes in base64. */
export class Base64Text {
  readonly bytes: Buffer;
  readonly start: string;

  constructor(bytes: Buffer, start = "") {
    this.bytes = bytes;
    this.start = start;
  }
}

/** The JSON of a body that may hold `Base64Text`. */
export async function jsonBody(body: object): Promise<Blob> {
  const files: Buffer[] = [];
  const gap = randomUUID();
  const text = JSON.stringify(body, (_, value) => {
    if (!(value instanceof Base64Text)) return value;
    files.push(value.bytes);
    return value.start + gap;
  });
  const [head = "", ...rest] = text.split(gap);
  const parts: BlobPart[] = [head];
  for (const [index, bytes] of files.entries()) {
    const pieces = piecesOf(bytes, PIECE_BYTES);
    parts.push(...(await mapInSlices(pieces, (piece) => new Blob([piece.toString("base64")]))), rest[index]!);
  }
  return new Blob(parts);
}
